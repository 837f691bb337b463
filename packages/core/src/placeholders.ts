import { cellName, parseCell } from './cells';
import { defaultTime } from './moments';
import { MAX_LABEL, type TemplateField, type TemplateFieldInput } from './template-fields';

const MARK = /\{\{([^{}\n]+)\}\}/g;
const ACCENTS = /[\u0300-\u036f]/g;
/** A tone mark before the last vowel of its syllable: some write "hóa", others "hoá". */
const EARLY_TONE = /([\u0300\u0301\u0303\u0309\u0323])((?:[aeiouy]|[\u0302\u0306\u031b])+)/g;
const WORD_START = /(?<=[\p{Ll}\p{Nd}])(?=\p{Lu})/gu;
const PLAIN_TEXT = /^[ -~]*$/;
/** What is left of a label before a counter is put behind it. */
const COUNTED_LABEL_LENGTH = 75;

/** A mark "{{token}}" in a template file. */
export interface PlaceholderPlace {
  sheet: string;
  cell: string;
  token: string;
  /** Of a table's row that was copied down in a letter, or of an item of several rows: it has values of its own. */
  line?: number;
  /** Whether it is the first line of a list, which holds for the copies too. */
  isRepeated?: boolean;
}

/** What a token tells about its field. */
type Description = Pick<TemplateField, 'label'> & Partial<Pick<TemplateField, 'type' | 'source'>>;

const withLateTones = (text: string) => text.normalize('NFD').replace(EARLY_TONE, '$2$1').normalize('NFC');

const withoutAccents = (text: string) => text.normalize('NFD').replace(ACCENTS, '').replace(/đ/g, 'd');

/** Folds a token, so that HoTen and ho_ten are one mark. Accents tell marks apart: "Nam", "Năm". */
export function markName(token: string): string {
  return withLateTones(token.toLowerCase()).replace(/[\s_.-]/g, '');
}

/** A test of folded tokens. The words of one without any accents may be those with accents. */
function words(pattern: string): (name: string) => boolean {
  const accented = new RegExp(withLateTones(pattern), 'u');
  const plain = new RegExp(withoutAccents(pattern), 'u');
  return (name) => (name === withoutAccents(name) ? plain : accented).test(name);
}

/** The usual tokens in English and Vietnamese. */
const KNOWN: readonly (readonly [is: (name: string) => boolean, description: Description])[] = [
  [
    words('^(name|employeename|fullname|displayname|họtên|họtênnhânviên)$'),
    { label: 'Họ và tên', source: 'displayName' },
  ],
  [words('^(department|phòngban)$'), { label: 'Phòng ban', source: 'department' }],
  [words('^(title|jobtitle|position|chứcdanh|chứcvụ)$'), { label: 'Chức danh', source: 'jobTitle' }],
  [
    words('^(company|organization|companyname|organizationname|côngty)$'),
    { label: 'Công ty', source: 'organization' },
  ],
  [words('^email$'), { label: 'Email', source: 'email' }],
  [words('^(phone|phonenumber|điệnthoại)$'), { label: 'Điện thoại', source: 'phone' }],
  [
    words('^(documentnumber|number|số|sốvănbản|sốtờtrình)$'),
    { label: 'Số / ký hiệu', source: 'documentNumber' },
  ],
  [
    words('^(date|createddate|documentdate|ngàylập)$'),
    { label: 'Ngày lập', type: 'dateTime', source: 'documentDate' },
  ],
  [words('^(reason|lýdo)$'), { label: 'Lý do', type: 'multiline' }],
  [words('^(amount|sốtiền)$'), { label: 'Số tiền', type: 'money' }],
];

/** What is counted in days, and "Ngày" before a clause. */
const COUNTED_DAYS =
  'công|phép|nghỉ|lễ|thường|trong|đêm|làmviệc|làmthêm|thựclàm|đilàm$|tăngca|trực|điềutrị|giường|nằmviện|ăn|ở|ốm|vắng|lưu(trú|kho|bãi)';

/**
 * What gives away the kind of any other token: how it begins, or how it ends in English. The kinds for amounts and days
 * refuse all else that one may want to write, and text takes figures as well, so a doubtful token is a text.
 */
const KINDS: readonly (readonly [is: (name: string) => boolean, type: TemplateField['type']])[] = [
  [words('ghichú'), 'multiline'],
  [words('(chữ|inwords)\\P{L}*$'), 'text'],
  [words('^((số|tổng|tổngsố|thành)tiền|đơngiá|giáthuê)|(amount|price|cost)$'), 'money'],
  [words('^sốlượng$|quantity$'), 'number'],
  [words(`^ngày(?!$|\\d|${COUNTED_DAYS})(?!.*(ngày|giờ|nơi))`), 'dateTime'],
  [words('^(từ|đến)ngày(?!.*(ngày|đến|giờ))|^thờigian$|^dateof|(?<!up|candi)date$'), 'dateTime'],
  [words('lýdo|nộidung|môtả|reason|content|note|description'), 'multiline'],
];

/** A mark in a text. `end` is exclusive. */
interface Mark {
  /** Exactly as written. */
  token: string;
  start: number;
  end: number;
}

/** All marks in a text, also those that are too long for the token of a field. */
export function placeholdersIn(text: string): Mark[] {
  return [...text.matchAll(MARK)].map(({ 0: { length }, 1: token, index }) => ({
    token: token!,
    start: index,
    end: index + length,
  }));
}

/** A label made of the words of a token: "employeeCode" gives "Employee code". */
function readable(token: string): string {
  const words = token
    .replace(WORD_START, ' ')
    .replace(/[\s_.-]+/g, ' ')
    .trim();
  const label = PLAIN_TEXT.test(words) ? words.toLowerCase() : words;
  const [first = ''] = label;
  return (first.toUpperCase() + label.slice(first.length)).slice(0, MAX_LABEL);
}

export function describe(token: string): Description {
  const name = markName(token);
  const known = KNOWN.find(([is]) => is(name));
  if (known) return known[1];
  return { label: readable(token), type: KINDS.find(([is]) => is(name))?.[1] ?? 'text' };
}

/** Puts a counter behind a label that is taken. `taken` holds labels in lower case and gets the new one. */
export function uniqueLabel(label: string, taken: Set<string>): string {
  let unique = label;
  for (let count = 2; taken.has(unique.toLowerCase()); count += 1) {
    const counter = ` (${count})`;
    unique = label.slice(0, Math.min(COUNTED_LABEL_LENGTH, MAX_LABEL - counter.length)) + counter;
  }
  taken.add(unique.toLowerCase());
  return unique;
}

/**
 * Makes fields of marks of a template file. A token met again on a sheet is asked once: its further marks are patterns
 * that repeat the first, also when that belongs to one of the fields that the template has already. The lines of a list
 * say nothing that was asked above it.
 */
export function fieldsFromPlaceholders(
  places: readonly PlaceholderPlace[],
  createId: () => string,
  fields: readonly TemplateField[] = [],
): TemplateFieldInput[] {
  const takenOn = new Map<string, Set<string>>();
  for (const { sheet, label } of fields)
    takenOn.set(sheet, (takenOn.get(sheet) ?? new Set()).add(label.toLowerCase()));
  const labels = new Map<string, string>();
  const keysOf = ({ sheet, cell, token, line }: PlaceholderPlace) => {
    const key = `${markName(token)}/${sheet}`;
    return [`${line ? `line ${line}` : parseCell(cell)?.row}/${key}`, key] as const;
  };
  /** A token of dots alone names nothing that another mark could repeat. */
  const remember = (place: PlaceholderPlace, label: string) => {
    if (markName(place.token) === '' || label === '') return;
    for (const key of keysOf(place)) if (!labels.has(key)) labels.set(key, label);
  };
  for (const field of fields)
    if (field.placement === 'placeholder' && field.source !== 'pattern') remember(field, field.label);

  const tokensIn = new Map<string, string[]>();
  const firstCells = new Map<string, string>();
  for (const { sheet, cell, token } of places) {
    const place = `${cell}/${sheet}`;
    const name = `${markName(token)}/${sheet}`;
    tokensIn.set(place, [...(tokensIn.get(place) ?? []), name]);
    if (!firstCells.has(name)) firstCells.set(name, place);
  }
  /** The cells with marks that stand beside each other with that of the place, as those of a table's line do. */
  const lineOf = (sheet: string, cell: string, steps = [-1, 1]) => {
    const { row = 0, column = 0 } = parseCell(cell) ?? {};
    const run = [`${cell}/${sheet}`];
    for (const step of steps) {
      const at = (distance: number) => `${cellName({ row, column: column + step * distance })}/${sheet}`;
      for (let distance = 1; tokensIn.has(at(distance)); distance += 1) run.push(at(distance));
    }
    return run;
  };
  const isBesideMark = ({ sheet, cell }: PlaceholderPlace) => lineOf(sheet, cell).length > 1;
  /** "Vật tư" and "Nhân công" are two lists, each with a column {{Số lượng}}: what their lines are about stands before it. */
  const isOfOtherList = ({ sheet, cell, token }: PlaceholderPlace) => {
    const [first = ''] = (firstCells.get(`${markName(token)}/${sheet}`) ?? '').split('/');
    const [own, other] = [parseCell(cell), parseCell(first)];
    if (!own || !other || own.column !== other.column || own.row === other.row) return false;
    const isNew = (place: string) => tokensIn.get(place)!.some((name) => firstCells.get(name) === place);
    return lineOf(sheet, first).length > 1 && lineOf(sheet, cell, [-1]).some(isNew);
  };

  return places.map((place) => {
    const { sheet, cell, token, line, isRepeated = false } = place;
    const isLine = isRepeated || line !== undefined;
    const taken = takenOn.get(sheet) ?? new Set<string>();
    takenOn.set(sheet, taken);
    // Each line of a list has a name and a number of its own.
    const own = { ...describe(token), ...(isLine && ({ source: 'none' } as const)) };
    // Among the columns of a table it may be the number of each line, once the user makes a list of them.
    const isOwn = isOfOtherList(place) || (own.source === 'documentNumber' && isBesideMark(place));
    const [inLine, onSheet] = keysOf(place);
    const first = isOwn ? undefined : (labels.get(inLine) ?? (isLine ? undefined : labels.get(onSheet)));
    const described =
      first === undefined ? own : ({ label: first, source: 'pattern', pattern: `{${first}}` } as const);
    const label = uniqueLabel(described.label, taken);
    if (first === undefined) remember(place, label);
    return {
      id: createId(),
      sheet,
      cell,
      type: 'text',
      isFixed: false,
      placement: 'placeholder',
      token,
      isRepeated,
      time: defaultTime(),
      ...described,
      label,
    };
  });
}
