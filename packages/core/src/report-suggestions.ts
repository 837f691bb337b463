import { cellName, parseCell } from './cells';
import { grouped } from './item-lists';
import { DATE_PHRASE } from './placement';
import { detailKind, MAX_DETAIL, type ReportSource, reportValueKey, type TaskSource } from './report-sources';
import { normalizeSearchText } from './text';

/** A cell of a sheet as its preview shows it. */
export interface SheetText {
  row: number;
  column: number;
  rowSpan: number;
  columnSpan: number;
  text: string;
  isFormula: boolean;
}

export interface ReportSuggestion {
  cell: string;
  source: ReportSource;
  keepsText: boolean;
  detail?: string;
}

/** A column heading, with the source of the column under it. */
interface Heading {
  source: TaskSource;
  cell: SheetText;
}

const MIN_HEADINGS = 2;
const KEY_PATTERN = '{mã}|{bước}';

// Each begins where nothing like it stands before, so that long texts are read once.
const REQUIRED_MARKS = /(?<![*:])[*:]+\s*$/;
const LAST_REMARK = /(?<!\s)\s*\([^()]*\)$/;
const LABEL_END = /:\s*$/;

/** How the sum below a list begins, or the name of somebody called "Cộng". */
export const TOTAL = /^(?:tổng|cộng|(?:grand )?total)(?!\p{L})/iu;
/** How nothing but a sum does: "Tổng hợp số liệu" is a piece of work, and "Tổng công ty Sông Đà" a customer. */
export const SURE_TOTAL =
  /^(?:(?:tổng|cộng|(?:grand )?total)\s*(?:$|[:(])|tổng (?:cộng|số|tiền|lương|điểm)(?!\p{L}))/iu;

/** How the steps of a piece of work begin, which have no whole numbers of their own: "- …", "1.1", "a)". */
export const STEP = /^(?:[-–+•]|\d+[.,]\d|\p{Ll}[.)])/u;

/** "S.T.T", "Thứ tự" and "No.", but not "Nợ". */
const COUNTER = /^(?:s?tt|s[ốo]tt|(?:s[ốo])?th[ứu]t[ựu]|no|#)$/iu;

/** Whether a column only counts the lines of its list. */
export const isCounterHeading = (heading: string) =>
  COUNTER.test(heading.normalize('NFC').replace(/[\s.:*]+/g, ''));

/** That something was done, and when: "đã thực hiện trong tháng". What is still to do belongs to a plan. */
const DONE =
  '( ?(da|dang|duoc|giao|phan cong|cu the|thuc hien|trien khai|hoan thanh|lam|xu ly|trong|hang|ngay|tuan|thang|quy|nam|ky|nay))*';

/** What plainly names work; other columns and tables give way to it. */
const WORK = RegExp(
  `^((ten|noi dung|hang muc|danh muc|cac) )*(cong viec|cong tac|dau viec|viec|task)${DONE}$`,
);
const isWorkHeading = ({ text }: SheetText) => WORK.test(normalizeSearchText(withoutRemark(text)));

/** What people write over the other columns of a list of work, folded for search. The first match counts. */
const HEADINGS: readonly (readonly [TaskSource, RegExp])[] = [
  ['task.title', WORK],
  ['task.title', RegExp(`^(noi dung|hang muc|((noi dung|ten) )?nhiem vu)${DONE}$`)],
  ['task.subtasks', /^(cong viec con|cac buoc|chi tiet( cong viec)?)$/],
  ['task.code', /^ma( (giao dich|cong viec|ho so|so|viec|du an))?$/],
  ['task.parent', /^(ten )?(cong viec lon|cong viec chinh|goi cong viec)$/],
  ['task.step', /^buoc( so)?$/],
  ['task.status', RegExp(`^(trang thai|tinh trang|tinh hinh|ket qua)( cong viec| dat duoc)?${DONE}$`)],
  [
    'task.progress',
    /^(% ?|(tien do|ty le|muc do) )hoan thanh$|^hoan thanh ?\(?%\)?$|^(tien do|ty le)( thuc hien| cong viec)?$/,
  ],
  ['task.priority', /^((muc )?do )?uu tien$/],
  ['task.start', /^(ngay )?bat dau$/],
  ['task.due', /^(han|han chot|han xu ly|han hoan thanh|thoi han|deadline|ngay den han)$/],
  ['task.done', /^(ngay )?(hoan thanh|xong|ket thuc)$/],
  ['task.openDays', /^(so ngay (mo|thuc hien|xu ly)|ngay mo)$/],
  ['task.lateDays', /^(so ngay tre|tre( han)?( \(ngay\))?)$/],
  ['task.classification', /^(nha cung cap|ncc|doi tac|phu trach|nguoi phu trach|nhom)$/],
  ['task.text', /^(key|khoa)$/],
  ['task.worked', /^(thoi gian( lam| thuc hien)?|thoi luong)$/],
  ['task.workspace', /^(khong gian|du an|khach hang)$/],
  ['task.notes', /^ghi chu$/],
];

/**
 * What people call the department, without accents, for regular expressions. "Phòng" may be a room and "Đơn vị" a company
 * or what is counted: they mean it only where nothing else can be meant.
 */
export const DEPARTMENT = 'phong ?ban|bo ?phan|khoa ?phong|department';

/** What people write before a value about the whole report. */
const LABELS: readonly (readonly [ReportSource, RegExp])[] = [
  ['report.displayName', /^(nguoi (bao cao|lap|thuc hien)|ho ten|ho va ten|nhan vien)$/],
  ['report.jobTitle', /^chuc (danh|vu)$/],
  ['report.department', new RegExp(`^(${DEPARTMENT}|phong)$`)],
  ['report.organization', /^(don vi|cong ty)$/],
  ['report.period', /^(ky bao cao|thoi gian( bao cao)?|ky)$/],
  ['report.from', /^tu ngay$/],
  ['report.to', /^den ngay$/],
  ['report.createdAt', /^ngay (lap|bao cao)$/],
  ['report.scope', /^(pham vi|khong gian)$/],
];

/** What an earlier report has in the cell beside these labels gives way. */
const PERIOD: readonly ReportSource[] = ['report.period', 'report.from', 'report.to', 'report.createdAt'];
/** Above the list it stays beside these as it was typed. Beside "Đơn vị:" there may be anything, beside a signature another. */
const PERSON: readonly ReportSource[] = ['report.displayName', 'report.jobTitle', 'report.department'];

/** Nothing but room to write, "……" */
const BLANK = /^(?=.*(?:…|[._]{2}))\P{L}*$/u;
/** Of "Tháng … năm 20…" a period takes the words, too. */
const UNITS = /từ|đến|ngày|tuần|tháng|quý|năm/giu;
/** No value of the label before it: another one, the motto of the state ("CỘNG HÒA" or "HOÀ"), or the source of the form. */
const IS_APART = /:|Ban hành|Cộng h|Độc lập/iu;

/** What stands around the day of a report, as in "Huế, ngày 30 tháng 11 năm 2026". "Tính đến ngày …" is another. */
const PLACE = /^(?:[^,:;]{2,30},)?\s*$/;

/** A column of steps beside the column of the work that they belong to. */
const STEP_HEADING = /^(loai cong viec|cong viec con|ten buoc|noi dung buoc|cac buoc|giai doan)$/;

const withoutMarks = (text: string) => text.replace(REQUIRED_MARKS, '').trim();
const withoutRemark = (text: string) => withoutMarks(text).replace(LAST_REMARK, '');
const isStepHeading = ({ text }: SheetText) => STEP_HEADING.test(normalizeSearchText(withoutRemark(text)));

function matchIn<Source>(table: readonly (readonly [Source, RegExp])[], text: string): Source | null {
  const folded = normalizeSearchText(text);
  return table.find(([, pattern]) => pattern.test(folded))?.[0] ?? null;
}

/** The source of the column under a heading, or null for a text that is no heading. */
export function headingOf(text: string): TaskSource | null {
  const plain = withoutMarks(text);
  const bare = withoutRemark(text);
  if (isCounterHeading(bare)) return 'task.number';
  return matchIn(HEADINGS, plain) ?? matchIn(HEADINGS, bare);
}

const TIME_UNIT = /^(?:so )?(gio|phut|ngay)$|^so (gio|phut|ngay) |\((?:[^()]* )?(gio|h|phut|ngay)\)$/;

/** In what the times under a heading are counted: "Thời gian thực hiện (giờ)", "Số phút". */
export function timeUnitOf(heading: string): 'hours' | 'minutes' | 'days' | null {
  const unit = TIME_UNIT.exec(normalizeSearchText(withoutMarks(heading)))
    ?.slice(1)
    .find(Boolean);
  if (!unit) return null;
  return unit === 'ngay' ? 'days' : unit === 'phut' ? 'minutes' : 'hours';
}

function labelOf(text: string): ReportSource | null {
  return matchIn(LABELS, withoutMarks(text));
}

function detailOf(source: TaskSource, heading: string): string {
  switch (detailKind(source)) {
    case 'classification':
      return withoutRemark(heading).slice(0, MAX_DETAIL);
    case 'text':
      return KEY_PATTERN;
    default:
      return '';
  }
}

/** By the value that their columns take; of like headings that which plainly names work counts, else the first. */
function headingsAmong(cells: readonly SheetText[]): Map<string, Heading> {
  const headings = new Map<string, Heading>();
  for (const cell of [...cells.filter(isWorkHeading), ...cells]) {
    const source = headingOf(cell.text);
    const key = source && reportValueKey({ source, detail: detailOf(source, cell.text) });
    if (key && !headings.has(key)) headings.set(key, { source, cell });
  }
  // Where a column of steps stands beside the work, the rows are steps and the work is their parent.
  const work = headings.get('task.title');
  const steps = cells.findLast(isStepHeading);
  if (work && steps) {
    headings.delete('task.subtasks');
    headings.set('task.parent', { source: 'task.parent', cell: work.cell });
    headings.set('task.title', { source: 'task.title', cell: steps });
  }
  return headings;
}

const WORD = /\p{L}{2}/u;
/** "(1)", "A" and "5=3+4" number a column. */
const isColumnNumber = (text: string) => /[\p{L}\d]/u.test(text) && !WORD.test(text);
/** How the first of several lines or sections is numbered, and the second. */
const FIRST = /^(?:0*1|A|I)(?:[./):–-]|$)/;
const SECOND = /^(?:0*2|B|II)(?:[./):–-]|$)/;

/** Whether a table has a column for what came of the work, plainly names it, and isn't one of people and what they do. */
function rankOf(headings: ReadonlyMap<string, Heading>, cells: readonly SheetText[]): number {
  const { cell: work } = (headings.get('task.title') ?? headings.get('task.parent'))!;
  const hasState = ['task.status', 'task.progress', 'task.done'].some((source) => headings.has(source));
  const isOfPeople = cells.some(
    ({ row, column, text }) =>
      row === work.row && column < work.column && labelOf(text) === 'report.displayName',
  );
  return (hasState ? 2 : 0) + (isWorkHeading(work) ? 1 : 0) - (isOfPeople ? 2 : 0);
}

/**
 * The headings of the list, and the row of its first line. Only what has a column for the work itself is a list of work:
 * indicators, too, have a number, a target and a rate.
 */
function findHeadings(cells: readonly SheetText[]): { headings: Heading[]; row: number } | null {
  // A heading that is merged down the sheet is in each of its rows, so that it meets those under "Thời gian" beside it.
  const rows = new Map<number, SheetText[]>();
  for (const cell of cells.filter((cell) => headingOf(cell.text) || isStepHeading(cell))) {
    for (let row = cell.row; row < cell.row + cell.rowSpan; row += 1) {
      rows.set(row, [...(rows.get(row) ?? []), cell]);
    }
  }
  const [chosen] = [...rows.values()]
    .map(headingsAmong)
    .filter((headings) => headings.has('task.title') || headings.has('task.parent'))
    .filter((headings) => headings.size >= MIN_HEADINGS)
    .sort((one, other) => rankOf(other, cells) - rankOf(one, cells));
  if (!chosen) return null;

  const heads = [...chosen.values()].map(({ cell }) => cell);
  const top = Math.min(...heads.map((cell) => cell.row));
  const written = cells.filter(({ text }) => text.trim() !== '');
  const lines = new Map(grouped(written, (cell) => cell.row));
  const textsIn = (line: number) => lines.get(line) ?? [];
  // A merged heading pushes the first line of the list down, and so do further headings and the numbers of the columns.
  let row = Math.max(...heads.map((cell) => cell.row + cell.rowSpan));
  const isOfHead = () => {
    const texts = textsIn(row);
    const isNumbering = texts.length >= heads.length && texts.every(({ text }) => isColumnNumber(text));
    const isHeading = ({ text }: SheetText) => headingOf(text) !== null || /^\(.*\)$/s.test(text);
    return texts.length > 0 && (isNumbering || texts.every(isHeading));
  };
  while (isOfHead()) row += 1;

  // The lowest words over a column say what it is for.
  const isWritten = ({ text }: SheetText) => withoutRemark(text) !== '' && !isColumnNumber(text);
  const lowest = cells.filter((cell) => cell.row >= top && cell.row < row && isWritten(cell));
  // The plan for the next week may stand beside the list, with numbers of its own.
  const work = (chosen.get('task.title') ?? chosen.get('task.parent'))!.cell;
  const isNext = ({ column, text }: SheetText) => column > work.column && headingOf(text) === 'task.number';
  const end = Math.min(...lowest.filter(isNext).map(({ column }) => column));
  const own = lowest.filter(({ column }) => column < end);
  const headings = headingsAmong([...new Map(own.map((cell) => [cell.column, cell])).values()]);

  /** Whether a row says nothing but a title, behind its number if it has one. */
  const isAlone = (line: number) => {
    const [first, ...others] = textsIn(line).filter(({ isFormula }) => !isFormula);
    return first !== undefined && others.length === (WORD.test(first.text) ? 0 : 1);
  };
  const begins = (line: number, pattern: RegExp) => pattern.test(textsIn(line)[0]?.text ?? '');
  /** A title stands above the first line: "I | Việc trong tuần", or "1 | Đã xong" with lines or room above "2 | Khó khăn". */
  const isTitle = () => {
    const [first] = textsIn(row);
    // An empty row parts the headings from the lines, or is the first of them above what a superior asks.
    if (!first) return begins(row + 1, FIRST) && !isAlone(row + 1);
    const end = first.column + first.columnSpan;
    const isMerged = heads.filter(({ column }) => column >= first.column && column < end).length > 1;
    const isAboveFirst = begins(row + 1, FIRST) && (isAlone(row) || !/^\d/.test(first.text));
    const second = [...lines.keys()].find((line) => line > row && begins(line, SECOND)) ?? 0;
    const isArea = begins(row, FIRST) && isAlone(row) && second > row + 1 && isAlone(second);
    return isMerged || isAboveFirst || isArea;
  };
  while (isTitle()) row += 1;
  return { headings: [...headings.values()], row };
}

function suggestColumns(cells: readonly SheetText[]): ReportSuggestion[] {
  const found = findHeadings(cells);
  if (!found) return [];
  const { headings, row } = found;
  const formulas = new Set(
    cells.filter((cell) => cell.isFormula && cell.row === row).map(({ column }) => column),
  );
  return headings
    .filter(({ cell }) => !formulas.has(cell.column))
    .sort((one, other) => one.cell.column - other.cell.column)
    .map(({ source, cell }) => {
      const detail = detailOf(source, cell.text);
      const suggestion = { cell: cellName({ column: cell.column, row }), source, keepsText: false };
      return detail === '' ? suggestion : { ...suggestion, detail };
    });
}

/** Guesses what a report should write on a sheet from the headings and labels that it already has. */
export function suggestReportFields(cells: readonly SheetText[]): ReportSuggestion[] {
  const suggestions = suggestColumns(cells);
  const list = parseCell(suggestions[0]?.cell ?? '')?.row ?? Number.POSITIVE_INFINITY;
  for (const cell of cells) {
    const label = LABEL_END.test(cell.text) ? labelOf(cell.text) : null;
    const isDay = DATE_PHRASE.test(cell.text) && PLACE.test(cell.text.replace(DATE_PHRASE, ''));
    const source = cell.isFormula ? null : isDay ? 'report.createdAt' : label;
    if (!source || suggestions.some((suggestion) => suggestion.source === source)) continue;
    const column = cell.column + cell.columnSpan;
    const earlier = cells.find((other) => other.row === cell.row && other.column === column);
    const isValue = earlier && !earlier.isFormula && !IS_APART.test(earlier.text);
    const beside = isValue ? earlier.text.normalize('NFC').trim() : '';
    const isOfPeriod = PERIOD.includes(source);
    const isOpen = BLANK.test(isOfPeriod ? beside.replace(UNITS, '') : beside);
    if (earlier && (isOpen || (isOfPeriod && /\d/.test(beside))))
      suggestions.push({ cell: cellName(earlier), source, keepsText: false });
    else if (beside === '' || cell.row > list || !PERSON.includes(source))
      suggestions.push({ cell: cellName(cell), source, keepsText: true });
  }
  return suggestions;
}

/** Guesses the source of one cell: from the nearest heading above it, else from the cell's own text. */
export function suggestReportSource(
  cells: readonly Pick<SheetText, 'row' | 'column' | 'text'>[],
  { row, column }: { row: number; column: number },
): ReportSource | null {
  const above = cells
    .filter((cell) => cell.column === column && cell.row < row)
    .sort((one, other) => other.row - one.row);
  for (const { text } of above) {
    const source = headingOf(text);
    if (source) return source;
  }
  return labelOf(cells.find((cell) => cell.column === column && cell.row === row)?.text ?? '');
}
