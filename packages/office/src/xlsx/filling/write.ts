import { groupedFormat } from '@qor/core/cell-content';
import { insertionRange, isOpenDay } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';
import type { FontMetrics } from '../../font-metrics';
import { formatNumber } from '../../formula/format';
import { masked, showsDay, splitSections } from '../../formula/format-code';
import { steady } from '../../formula/precision';
import type { CellReaders } from '../calculation/cell-readers';
import type { CellRun } from '../cell-texts';
import type { ChangedFormats } from '../changed-formats';
import { sizeOf } from '../ranges';
import type { AlignmentChanges } from '../styles';
import { type FilledContent, type FilledMoment, GENERAL, OPEN_FORMATS, TEXT } from './content';
import { LEAST_SIZE, textWidth } from './fit-text';
import type { FieldTarget } from './target';

/** Wide and fixed spaces, with which a paragraph that comes from a Word document is indented. */
const INDENT = /^[\u2000-\u200a\u00a0]+/;

/** The parts of runs that stand between two places of their joined text. */
export function sliceRuns(runs: readonly CellRun[], start: number, end: number): CellRun[] {
  let offset = 0;
  return runs.flatMap(({ text, properties }) => {
    const part = text.slice(Math.max(start - offset, 0), Math.max(end - offset, 0));
    offset += text.length;
    return part ? { text: part, properties } : [];
  });
}

/** Puts a value among the text of a cell, in the look of the place that it takes. */
function insertText(
  runs: readonly CellRun[],
  field: Pick<TemplateField, 'placement' | 'type' | 'time' | 'token'>,
  value: string,
): CellRun[] {
  const text = runs.map((run) => run.text).join('');
  const { start, end, gap, value: written, trailer } = insertionRange(field, text, value);
  // An empty blank among other words stays, to be filled in by hand.
  const place = text.slice(start, end);
  const isBlank = field.placement === 'colon' && end < text.length && /^[\s.…_]+$/.test(place);
  if (value === '' && (isBlank || isOpenDay(place))) return [...runs];
  const isWhole = start === 0 && end === text.length;
  const leadingSpace = isWhole && value !== '' ? (INDENT.exec(text)?.[0] ?? '') : '';
  const [first = runs.at(-1)] = sliceRuns(runs, start, text.length);
  const rest = sliceRuns(runs, end, text.length);
  // A mark may stand more than once in its cell.
  const isRepeated = field.placement === 'placeholder' && text.includes(`{{${field.token}}}`, end);
  return [
    ...sliceRuns(runs, 0, start),
    { text: leadingSpace + gap + written + trailer, properties: first?.properties ?? null },
    ...(isRepeated ? insertText(rest, field, value) : rest),
  ];
}

/** The General format writes whole numbers with more digits, such as those of accounts, as 1.90367E+13. */
const GENERAL_DIGITS = 11;

/** Whether the cell already has a format for such a moment, whose look then stays. */
function keepsLook({ sheet, address }: FieldTarget, { format, isPlain }: FilledMoment): boolean {
  const { styles } = sheet.workbook;
  const index = sheet.styleIndex(address);
  return isPlain && styles.isDate(index) && showsDay(styles.formatCode(index)) === showsDay(format);
}

const UNIT = /"[^"]+"$/;

/** An amount goes without the unit that was typed behind it where both would not fit. */
function fittedAmount(
  { sheet, address }: FieldTarget,
  content: Extract<FilledContent, { kind: 'number' }>,
  metrics: FontMetrics,
): FilledContent {
  if (!content.format || !UNIT.test(content.format)) return content;
  const { styles } = sheet.workbook;
  const shown = formatNumber(content.value, content.format);
  const isFitting =
    metrics.width(shown, styles.fontOf(sheet.styleIndex(address))) <= textWidth(sheet, address);
  if (isFitting) return content;
  const format = content.format.replace(UNIT, '');
  return { ...content, format: format.endsWith(',') ? groupedFormat(content.value) : format };
}

/**
 * A date that would have to be written very small becomes text, and so does one that has a space to break at: but not
 * where a formula counts on from it, which would take the text 1/4 for the fourth of January on many computers.
 */
export function fitted(
  target: FieldTarget,
  field: Pick<TemplateField, 'wraps' | 'placement'>,
  content: FilledContent,
  { metrics, readers }: { metrics: FontMetrics; readers: CellReaders },
): FilledContent {
  if (content.kind === 'number') return fittedAmount(target, content, metrics);
  if (content.kind === 'text') return content;
  const { sheet, address } = target;
  const { workbook } = sheet;
  const index = sheet.styleIndex(address);
  const shown = keepsLook(target, content) ? workbook.formatNumber(content.value, index) : content.text;
  const size = textWidth(sheet, address) / metrics.width(shown, workbook.styles.fontOf(index));
  if (!field.wraps && size >= (shown.includes(' ') ? 1 : LEAST_SIZE)) return content;
  const reading = readers.readingOf(sheet, address);
  if (reading !== null && reading !== 'joined') return content;
  // What stood in the place of a mark may run on over empty cells.
  return { kind: 'text', value: content.text, wraps: field.wraps || field.placement === 'replace' };
}

/** More of them come from calculations, which the form rounds. */
const MOST_TYPED_DECIMALS = 4;

/** How many decimals were typed. */
export function typedDecimals(value: number): number {
  const [, { length } = ''] = /\.(\d+)$/.exec(String(steady(value))) ?? [];
  return length > MOST_TYPED_DECIMALS ? 0 : length;
}

/** The last digit before the point, and the decimals; not in fractions, exponents or thousands. */
const DECIMALS = /[0#](\.[0#?]*)?(?=[^0#?.,/e]*$)/i;

/** The number format with as many decimals as were typed: 3,5 is no 4, and 7,5% no 8%. */
export function withDecimals(code: string, value: number): string {
  const decimals = typedDecimals(masked(code).includes('%') ? value * 100 : value);
  if (decimals === 0) return code;
  const sections = splitSections(code).map((section) => {
    const found = DECIMALS.exec(masked(section));
    if (!found || (found[1]?.length ?? 0) > decimals) return section;
    const end = section.slice(found.index + found[0].length);
    return `${section.slice(0, found.index)}0.${'0'.repeat(decimals)}${end}`;
  });
  return sections.join(';');
}

/** The number format that the content brings along, unless the cell has one that suits it. */
function newNumberFormat(target: FieldTarget, content: FilledContent): string | undefined {
  if (content.kind === 'text') return undefined;
  if (content.kind === 'moment') return keepsLook(target, content) ? undefined : content.format;
  const { sheet, address } = target;
  const { styles } = sheet.workbook;
  const index = sheet.styleIndex(address);
  if (styles.isDate(index)) return content.format ?? GENERAL;
  const code = styles.formatCode(index);
  const isOwn = /[%"]$/.test(content.format ?? '') && !code.includes('%');
  if (!isOwn && ![...OPEN_FORMATS, TEXT].includes(code)) return withDecimals(code, content.value);
  const isLong = Number.isInteger(content.value) && Math.abs(content.value) >= 10 ** GENERAL_DIGITS;
  return content.format ?? (isLong ? '0' : undefined);
}

/**
 * Numbers and dates go to the right by themselves. That suits lists and the columns of a table, but a mark that no lines
 * set apart stands beside its caption, and so does what was typed into a line that runs over several columns.
 */
function strays(
  { sheet, address }: FieldTarget,
  { type, placement, isRepeated }: TemplateField,
  { kind }: FilledContent,
) {
  const isLine = type === 'text' && sizeOf(sheet.range(address)).columns > 1;
  if (kind === 'text' || isRepeated || (placement === 'replace' && !isLine)) return false;
  const { horizontal, border } = sheet.workbook.styles.describe(sheet.styleIndex(address));
  return horizontal === 'general' && !border?.left && !border?.right;
}

/** Null when the alignment of the cell stays. */
function newAlignment(
  target: FieldTarget,
  field: TemplateField,
  content: FilledContent,
): AlignmentChanges | null {
  const { align, verticalAlign, wraps } = field;
  const changes: AlignmentChanges = {};
  if (align !== 'keep') changes.horizontal = align;
  else if (strays(target, field, content)) changes.horizontal = 'left';
  if (verticalAlign !== 'keep') changes.vertical = verticalAlign;
  if (wraps) changes.wrap = true;
  return Object.keys(changes).length > 0 ? changes : null;
}

function formatFor(
  target: FieldTarget,
  field: TemplateField,
  content: FilledContent,
  formats: ChangedFormats,
): number {
  const old = target.sheet.styleIndex(target.address);
  const wraps = content.kind === 'text' && (content.wraps || content.value.includes('\n'));
  const code = newNumberFormat(target, content);
  const alignment = newAlignment(target, field, content);
  if (!wraps && !code && !alignment) return old;
  return formats.change(old, JSON.stringify([wraps, code, alignment]), (styles) => {
    let format = old;
    if (wraps) format = styles.withWrap(format);
    if (code) format = styles.withNumberFormat(format, code);
    return alignment ? styles.withAlignment(format, alignment) : format;
  });
}

export function write(
  target: FieldTarget,
  field: TemplateField,
  content: FilledContent,
  formats: ChangedFormats,
): void {
  const { sheet, address } = target;
  const format = formatFor(target, field, content, formats);
  if (content.kind === 'text') sheet.setRuns(address, insertText(sheet.runs(address), field, content.value));
  else sheet.setNumber(address, content.value);
  if (format !== sheet.styleIndex(address)) sheet.setStyle(address, format);
}
