import { defaultTime } from './moments';
import { MAX_LABEL, type TemplateField, type TemplateFieldInput } from './template-fields';

const PLACEHOLDER = /\{\{([^{}\n]{1,60})\}\}/g;
const COMBINING_MARKS = /[\u0300-\u036f]/g;
const WORD_START = /(?<=[\p{Ll}\p{Nd}])(?=\p{Lu})/gu;
const PLAIN_TEXT = /^[ -~]*$/;
/** What is left of a label before a counter is put behind it. */
const COUNTED_LABEL_LENGTH = 75;

/** A mark "{{token}}" in a template file. */
export interface PlaceholderPlace {
  sheet: string;
  cell: string;
  token: string;
}

/** What a token tells about its field. */
type Description = Pick<TemplateField, 'label'> & Partial<Pick<TemplateField, 'type' | 'source'>>;

/** The usual tokens, compacted, in English and Vietnamese. */
const KNOWN: readonly (readonly [names: RegExp, description: Description])[] = [
  [
    /^(name|employeename|fullname|displayname|hoten|hotennhanvien)$/,
    { label: 'Họ và tên', source: 'displayName' },
  ],
  [/^(department|phongban)$/, { label: 'Phòng ban', source: 'department' }],
  [/^(title|jobtitle|position|chucdanh|chucvu)$/, { label: 'Chức danh', source: 'jobTitle' }],
  [
    /^(company|organization|companyname|organizationname|congty)$/,
    { label: 'Công ty', source: 'organization' },
  ],
  [/^email$/, { label: 'Email', source: 'email' }],
  [/^(phone|phonenumber|dienthoai)$/, { label: 'Điện thoại', source: 'phone' }],
  [/^(documentnumber|number|so|sovanban|sototrinh)$/, { label: 'Số / ký hiệu', source: 'documentNumber' }],
  [
    /^(date|createddate|documentdate|ngaylap)$/,
    { label: 'Ngày lập', type: 'dateTime', source: 'documentDate' },
  ],
  [/^(reason|lydo)$/, { label: 'Lý do', type: 'multiline' }],
  [/^(amount|sotien)$/, { label: 'Số tiền', type: 'money' }],
];

/** Words that give away the kind of any other token. */
const KINDS: readonly (readonly [words: RegExp, type: TemplateField['type']])[] = [
  [/ngay|date|thoigian|time/, 'dateTime'],
  [/tien|gia|amount|price|total|cost/, 'money'],
  [/soluong|quantity|count/, 'number'],
  [/lydo|noidung|ghichu|mota|reason|content|note|description/, 'multiline'],
];

/** The tokens of all marks in a text, exactly as written. */
export function placeholdersIn(text: string): string[] {
  return [...text.matchAll(PLACEHOLDER)].map(([, token]) => token!);
}

/** Folds a token, so that HoTen, ho_ten and "họ tên" are the same. */
function compact(token: string): string {
  return token
    .normalize('NFD')
    .replace(COMBINING_MARKS, '')
    .replace(/[đĐ]/g, 'd')
    .replace(/[\s_.-]/g, '')
    .toLowerCase();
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
  const name = compact(token);
  const known = KNOWN.find(([names]) => names.test(name));
  if (known) return known[1];
  return { label: readable(token), type: KINDS.find(([words]) => words.test(name))?.[1] ?? 'text' };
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
 * Makes a field of every mark of a template file. A token met again on a sheet is asked once: its further marks
 * are patterns that repeat the first.
 */
export function fieldsFromPlaceholders(
  places: readonly PlaceholderPlace[],
  createId: () => string,
): TemplateFieldInput[] {
  const takenOn = new Map<string, Set<string>>();
  const labels = new Map<string, string>();
  return places.map(({ sheet, cell, token }) => {
    const taken = takenOn.get(sheet) ?? new Set<string>();
    takenOn.set(sheet, taken);
    const name = compact(token);
    const key = `${sheet}/${name}`;
    const first = labels.get(key);
    const described =
      first === undefined
        ? describe(token)
        : ({ label: first, source: 'pattern', pattern: `{${first}}` } as const);
    const label = uniqueLabel(described.label, taken);
    // A token of dots alone names nothing that another mark could repeat.
    if (first === undefined && name !== '') labels.set(key, label);
    return {
      id: createId(),
      sheet,
      cell,
      type: 'text',
      isFixed: false,
      placement: 'placeholder',
      token,
      time: defaultTime(),
      ...described,
      label,
    };
  });
}
