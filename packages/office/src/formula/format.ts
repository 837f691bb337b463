import { serialToDate } from './date-serials';
import { bare, colorNumber, literal, masked, splitSections } from './format-code';
import { dateWriter } from './format-date';
import { digitsWriter, spreadWriter } from './format-digits';
import { steady } from './precision';

/** The codes of the number formats that a workbook names by id alone; dates are written day first. */
export const BUILT_IN_FORMATS: ReadonlyMap<number, string> = new Map([
  [0, 'General'],
  [1, '0'],
  [2, '0.00'],
  [3, '#,##0'],
  [4, '#,##0.00'],
  [9, '0%'],
  [10, '0.00%'],
  [11, '0.00E+00'],
  [14, 'dd/mm/yyyy'],
  [15, 'd-mmm-yy'],
  [16, 'd-mmm'],
  [17, 'mmm-yy'],
  [18, 'h:mm AM/PM'],
  [19, 'h:mm:ss AM/PM'],
  [20, 'h:mm'],
  [21, 'h:mm:ss'],
  [22, 'dd/mm/yyyy h:mm'],
  [37, '#,##0'],
  [38, '#,##0;[Red]-#,##0'],
  [39, '#,##0.00'],
  [40, '#,##0.00;[Red]-#,##0.00'],
  [41, '_(* #,##0_);_(* \\(#,##0\\);_(* "-"_);_(@_)'],
  [43, '_(* #,##0.00_);_(* \\(#,##0.00\\);_(* "-"??_);_(@_)'],
  [45, 'mm:ss'],
  [46, '[h]:mm:ss'],
  [47, 'mm:ss'],
  [49, '@'],
]);

const GENERAL_DIGITS = 11;
const MAX_REMEMBERED = 1000;
const DIGIT_PATTERN = /[#0?][#0?,]*(?:\.(?:[#0?]+,*)?)?(?:e[+-]?[0#]+)?|\.[#0?]+,*/i;
const GENERAL_WORD = /general/i;
const DATE_LETTER = /[dmyh]/i;

/** Writes the size of a number; `sign` is "-" where the section itself does not say that it is negative. */
type SectionWriter = (size: number, sign: string, uses1904: boolean) => string;

interface Section {
  isDate: boolean;
  write: SectionWriter;
}

const readSections = new Map<string, Section[]>();

/** Digits before the point are never rounded away, for they may be an account number or a large sum. */
function general(value: number): string {
  const size = Math.abs(value);
  const rounded = size < 10 ** GENERAL_DIGITS ? Number(size.toPrecision(GENERAL_DIGITS)) : Math.round(size);
  return String(value < 0 ? -rounded : rounded);
}

export function isDateCode(code: string): boolean {
  return code !== 'General' && DATE_LETTER.test(bare(code));
}

function numberWriter(section: string): SectionWriter {
  const visible = masked(section);
  const digits = DIGIT_PATTERN.exec(visible);
  const place = digits ?? GENERAL_WORD.exec(visible);
  if (!place) {
    const text = literal(section);
    return (_size, sign) => sign + text;
  }
  const before = literal(section.slice(0, place.index));
  const after = literal(section.slice(place.index + place[0].length));
  if (!digits) return (size, sign) => sign + before + general(size) + after;
  const writeSpread = spreadWriter(section, visible);
  if (writeSpread) return (size, sign) => sign + writeSpread(size);

  const writeDigits = digitsWriter(digits[0]);
  const percents = visible.split('%').length - 1;
  return (size, sign) => {
    const text = writeDigits(percents ? steady(size * 100 ** percents) : size);
    return (/[1-9]/.test(text) ? sign : '') + before + text + after;
  };
}

function readSection(section: string): Section {
  if (!isDateCode(section)) return { isDate: false, write: numberWriter(section) };
  const writeDate = dateWriter(section);
  return { isDate: true, write: (size, _sign, uses1904) => writeDate(size, uses1904) };
}

function sectionsOf(code: string): Section[] {
  let sections = readSections.get(code);
  if (!sections) {
    sections = splitSections(code).slice(0, 3).map(readSection);
    if (readSections.size >= MAX_REMEMBERED) readSections.clear();
    readSections.set(code, sections);
  }
  return sections;
}

function sectionFor<Section>(value: number, sections: readonly Section[]): Section {
  const [positive, negative = positive, zero = positive] = sections;
  return (value < 0 ? negative : value === 0 ? zero : positive)!;
}

const CONDITION = /\[[<>=]/;

/** The number of the colour that a number format gives a value, 0 for none or where that depends on a condition. */
export function formatColor(value: number | string, code: string): number {
  if (!code.includes('[') || CONDITION.test(code)) return 0;
  const sections = splitSections(code);
  const forTexts = sections.findLast((section) => section.includes('@')) ?? '';
  return colorNumber(typeof value === 'number' ? sectionFor(value, sections) : forTexts);
}

/** The text that people see of a number in a cell with this number format code. */
export function formatNumber(value: number, code: string, { uses1904 = false } = {}): string {
  if (!Number.isFinite(value)) return String(value);
  if (code === 'General' || code === '@' || code === '') return general(value);

  const sections = sectionsOf(code);
  const section = sectionFor(value, sections);
  if (section.isDate && (value < 0 || Number.isNaN(serialToDate(value, uses1904).getTime()))) {
    return general(value);
  }
  return section.write(Math.abs(value), value < 0 && sections.length === 1 ? '-' : '', uses1904);
}
