import { groupedFormat, writtenText } from '@qor/core/cell-content';
import { insertionRange } from '@qor/core/insertion';
import { isOpenDay, type TextRange } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';
import type { FillItem } from '@qor/core/template-values';
import type { FontMetrics } from '../../font-metrics';
import { formatNumber } from '../../formula/format';
import { masked, showsDay, splitSections } from '../../formula/format-code';
import { steady } from '../../formula/precision';
import { type Insertion, insertAll, repetitionsOf } from '../../insertions';
import type { CellReaders } from '../calculation/cell-readers';
import type { CellRun } from '../cell-texts';
import type { ChangedFormats } from '../changed-formats';
import { sizeOf } from '../ranges';
import type { AlignmentChanges } from '../styles';
import {
  type FilledContent,
  type FilledMoment,
  GENERAL,
  OPEN_FORMATS,
  type Setting,
  TEXT,
  toContent,
} from './content';
import { LEAST_SIZE, textWidth } from './fit-text';
import type { FieldTarget } from './target';

/** Wide and fixed spaces, with which a paragraph that comes from a Word document is indented. */
const INDENT = /^[\u2000-\u200a\u00a0]+/;

export const textIn = (runs: readonly CellRun[]) => runs.map((run) => run.text).join('');

/** The parts of runs that stand between two places of their joined text. */
export function sliceRuns(runs: readonly CellRun[], start: number, end: number): CellRun[] {
  let offset = 0;
  return runs.flatMap(({ text, properties }) => {
    const part = text.slice(Math.max(start - offset, 0), Math.max(end - offset, 0));
    offset += text.length;
    return part ? { text: part, properties } : [];
  });
}

const BLANK = /^[\s.…_]*$/;

interface CellValue {
  field: TemplateField;
  value: string;
}

/** Where a value goes in the form's own text of its cell. */
function placeValue(text: string, { field, value }: CellValue, room?: TextRange): Insertion {
  const { start, end, gap, value: written, trailer } = insertionRange(field, text, value, undefined, room);
  // An empty blank among other words stays, to be filled in by hand.
  const place = text.slice(start, end);
  const isBlank = field.placement === 'colon' && end < text.length && BLANK.test(place);
  if (value === '' && (isBlank || isOpenDay(place))) return { start: end, end, text: '' };
  const isWhole = start === 0 && end === text.length;
  const indent = isWhole && value !== '' ? (INDENT.exec(text)?.[0] ?? '') : '';
  return { start, end, text: indent + gap + written + trailer };
}

/** What the values of a cell change in the form's own text. */
function placeValues(text: string, values: readonly CellValue[]): Insertion[][] {
  const found = insertAll(
    values,
    (item, room) => placeValue(text, item, room),
    ({ start, end }) => BLANK.test(text.slice(start, end)),
  );
  const isBehindAll = (own: Insertion) => own.start === text.length && own.text !== '';
  return found.map((own, index) => {
    const { field, value } = values[index]!;
    // The fields of marks that were cleared from their cell: each goes behind the one before it.
    const isNext = isBehindAll(own) && found.slice(0, index).some(isBehindAll);
    const apart = isNext && !/^\s/.test(own.text) ? { ...own, text: ` ${own.text}` } : own;
    return [apart, ...repetitionsOf(text, field, value, own.end)];
  });
}

/** Puts values among the text of a cell, each in the look of the place that it takes. */
function insertTexts(runs: readonly CellRun[], insertions: readonly Insertion[]): CellRun[] {
  const { length } = textIn(runs);
  let from = 0;
  const written = insertions
    .toSorted((one, other) => one.start - other.start)
    .flatMap(({ start, end, text }) => {
      const before = sliceRuns(runs, from, start);
      const [first = runs.at(-1)] = sliceRuns(runs, start, length);
      from = Math.max(from, end);
      return [...before, { text, properties: first?.properties ?? null }];
    });
  return [...written, ...sliceRuns(runs, from, length)];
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
function fitted(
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

interface WritingTools {
  setting: Setting;
  metrics: FontMetrics;
  formats: ChangedFormats;
}

/**
 * Writes the values of all fields of one cell. One that has the cell for itself stays a number or a moment, as it also does in
 * place of a mark that is all of the cell's text; the others are written out.
 */
export function writeCell(
  target: FieldTarget,
  items: readonly FillItem[],
  { setting, metrics, formats }: WritingTools,
): void {
  const { sheet, address } = target;
  const runs = sheet.runs(address);
  const changes = items.flatMap((item) => item.changes ?? []);
  if (changes.length > 0) {
    sheet.setRuns(address, insertTexts(runs, changes));
    return;
  }
  const text = textIn(runs);
  // Of the fields that meet in a cell the last one for all of it has it alone.
  const whole = items.findLast(({ field }) => field.placement === 'replace');
  const own = whole ? [whole] : items;
  const typed = own.map(({ field, value }) => ({ field, value: writtenText(field, value) }));
  const places = placeValues(text, typed);
  const contents = own.map((item, index): FilledContent => {
    const { field } = item;
    const [place] = places[index]!;
    const others = places.flat().map((other) => (other === place ? { ...place, text: '' } : other));
    const standsAlone = field.placement === 'replace' || textIn(insertTexts(runs, others)).trim() === '';
    if (!standsAlone) return { kind: 'text', value: typed[index]!.value, wraps: field.type === 'multiline' };
    const content = toContent(target, item, setting);
    return fitted(target, field, content, { metrics, readers: setting.readers });
  });
  for (const [index, content] of contents.entries()) {
    const format = formatFor(target, own[index]!.field, content, formats);
    if (format !== sheet.styleIndex(address)) sheet.setStyle(address, format);
  }
  const texts = contents.flatMap((content, index) => {
    if (content.kind === 'text') return { field: own[index]!.field, value: content.value };
    sheet.setNumber(address, content.value);
    return [];
  });
  if (texts.length === own.length) sheet.setRuns(address, insertTexts(runs, placeValues(text, texts).flat()));
}
