import { BOXES } from '@qor/core/cell-content';
import { lastCellOf, parseCell } from '@qor/core/cells';
import { DEFAULT_TIME } from '@qor/core/moments';
import { describe, placeholdersIn } from '@qor/core/placeholders';
import { behindLabel, captionsIn, DATE_PHRASE, daysIn } from '@qor/core/placement';
import { TOTAL } from '@qor/core/report-suggestions';
import { MAX_LABEL, MAX_TOKEN_LENGTH, type TemplateField } from '@qor/core/template-fields';
import { cutText } from '@qor/core/text';
import type { FillTarget } from '@qor/office/page-model';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import type { TemplatePreview } from '../../../shared/records/templates';
import { uiTexts } from '../../texts/ui-texts';
import { blankCell, cellAt, cellCovering, isBlank, styleOf } from '../sheet/grid';
import { type ColumnHeading, captionAbove, columnHeading } from './column-headings';

/** More than this before a colon is a sentence, not a label. */
const MAX_GUESS_LABEL = 40;

const LEADER = /[.…_]{2,}/g;
const DATE_WORD = /(?:ngày|tháng|năm)\s*\d*$/i;
const CLAUSE_END = /[,;.]\s/;

/** What a field at a place is likely to be, read from the text around it, so that most fields need no typing. */
interface Proposal
  extends Pick<TemplateField, 'label' | 'placement'>,
    Partial<Pick<TemplateField, 'type' | 'time' | 'source' | 'token' | 'options' | 'allowsOther'>> {
  /** In a numbered row of a table: the heading alone, which is the label once the row is a list. */
  column?: string;
  /** The tokens of the marks in the place. Each may have a field of its own. */
  marks?: readonly string[];
  /** Whether it is behind the first caption of its cell, which a field may have without naming it. */
  isFirstCaption?: boolean;
  /** The cell from which the marks of this one were copied down. */
  firstLine?: string | undefined;
}

export type PlacedProposal = Proposal & Pick<TemplateField, 'sheet' | 'cell'>;

/** "sinh ngày", "Từ ngày", "lúc … giờ, ngày", "hóa đơn số 12/HĐ ngày", but not "Hà Nội ngày" and "hôm nay ngày". */
const OTHER_DAY =
  /(?:^|[\s(])(?!nay)(?:\p{Ll}[\p{L}\p{M}]*|Sinh|Cấp|Từ|Đến|Vào)\s+$|:\s*$|(?:giờ|phút)[\s\d.…_]*,?\s*$|\ssố[\s.…_]+(?:\S+\s+)?$/u;
/** Of "Ông …… sinh ngày … tháng … năm …" the name, but not the hour of a day. */
const EARLIER_BLANK = /(?<!giờ[\s.…_]*)(?:[._]{2}|…)[.…_]*(?![.…_]|\s*(?:giờ|phút))/;
const HOUR_OF_TODAY = /hôm nay[^:;]*(?:giờ|phút)[\s\d.…_,]*$/iu;

/** "Thời gian: 08 giờ 30 phút, ngày …" of an earlier paper gives way as a whole, or its hour would stay. */
const EARLIER_HOUR = /:\s*\d{1,2}\s?(?:giờ|h|g|:)\s?(?:\d{2})?(?:\s?phút)?[\s,]*$/iu;

const DOCUMENT_DATE_PRESET: Proposal = {
  label: uiTexts.template.documentDate,
  placement: 'replace',
  type: 'dateTime',
  time: { ...DEFAULT_TIME, dateStyle: 'words' },
  source: 'documentDate',
};

function cleanFieldLabel(text: string): string {
  const words = text
    .replace(LEADER, ' ')
    .replaceAll('…', ' ')
    .replace(/[\s:.]+$/, '');
  return cutText(words.replace(/\s+/g, ' ').trim(), MAX_LABEL);
}

/** Figures, signs, boxes and dots. */
const isWordless = (text: string) => !/\p{L}/u.test(text);

function markedPlace(text: string): Proposal | undefined {
  const marks = placeholdersIn(text).flatMap(({ token }) => (token.length > MAX_TOKEN_LENGTH ? [] : token));
  const [token] = marks;
  return token === undefined
    ? undefined
    : { ...describe(token), placement: 'placeholder', token, marks: [...new Set(marks)] };
}

/** The uppermost of the cells that have the same text one below the other, unless that is the cell itself. */
function firstAlike(view: SheetGrid, cell: GridCell): string | undefined {
  let first: string | undefined;
  for (let { row } = cell; row > 1; row -= 1) {
    const above = cellAt(view, { ...cell, row: row - 1 });
    if (above?.text !== cell.text) break;
    first = above.ref;
  }
  return first;
}

const TICK_SIGNS = new RegExp(`[${BOXES}]`);
/** "☐ Tiền mặt" and "Nam □" are ticked. */
const TICK_BOX = new RegExp(`^(?:[${BOXES}]([^${BOXES}:….]+)|([^${BOXES}:….]+)[${BOXES}])$`);

function tickedPlace(text: string): Proposal | undefined {
  const [, behind, before = behind] = TICK_BOX.exec(text.trim()) ?? [];
  return before ? { type: 'checkbox', label: cleanFieldLabel(before), placement: 'replace' } : undefined;
}

/** For a date line. Where it is another day than the document's own, it is asked for. */
function proposeDay(text: string): Proposal | undefined {
  const phrase = DATE_PHRASE.exec(text);
  if (!phrase) return undefined;
  const before = text.slice(0, phrase.index).normalize('NFC');
  if (EARLIER_HOUR.test(before)) return undefined;
  if (HOUR_OF_TODAY.test(before) || !OTHER_DAY.test(before)) return DOCUMENT_DATE_PRESET;
  if (EARLIER_BLANK.test(before)) return undefined;
  const [day] = phrase[0].split(/[\s.…_\d]/);
  const label = cleanFieldLabel(`${before.split(CLAUSE_END).at(-1)}${day}`);
  return { ...DOCUMENT_DATE_PRESET, label, source: 'none' };
}

/** Behind a box or a wide space. */
const LAST_WORDS = new RegExp(`(?:[^${BOXES},\\s]|\\s(?!\\s))*$`);

/** The place behind the first label of a text, unless a blank is all there is. */
function labelledPlace(text: string): Pick<Proposal, 'label' | 'placement'> | undefined {
  const place = behindLabel(text);
  if (!place || isBlank(text)) return undefined;
  const hasBlank = isBlank(text.slice(place.start, place.end));
  const words = text.slice(0, place.start);
  if (!hasBlank && words.trimEnd().length > MAX_GUESS_LABEL + 1) return undefined;
  const labels = words
    .split(LEADER)
    .at(-1)!
    .split(/:(?!\d)/);
  // Of "Giới: Nam □  Nữ □   Tuổi: ……" the last, and of "Kính gửi: ông ……" the first.
  const isDirect = labels.length > 2 && labels.at(-1)!.trim() === '';
  const [named] = isDirect ? LAST_WORDS.exec(labels.at(-2)!.slice(-MAX_LABEL))! : labels;
  return { label: cleanFieldLabel(named!), placement: place.start === text.length ? 'after' : 'colon' };
}

/**
 * Whether the caption of a table's line alone doesn't name a cell, as another column of it is to be filled too. Below the
 * lines, "Thuế suất" and the like name the only cell that is.
 */
function sharesCaption(
  view: SheetGrid,
  { row, column }: GridCell,
  caption: GridCell,
  { run }: ColumnHeading,
) {
  const isBelow = view.cells.some(
    (other) => other.row === row - 1 && other.row > run.row && TOTAL.test(other.text.trim().normalize('NFC')),
  );
  if (isBelow) return false;
  for (let place = lastCellOf(caption).column + 1; place <= run.to; place += 1) {
    const other = cellCovering(view, { row, column: place });
    const isOpen = !other?.isFormula && isWordless(other?.text ?? '');
    if (place !== column && isOpen) return true;
  }
  // An earlier paper has words in all of them, like a form without headings.
  const isBold = (other: GridCell | undefined) => styleOf(view, other).font.bold;
  const isFilled = !isBlank(cellCovering(view, { row, column })?.text);
  return isFilled && isBold(cellCovering(view, { row: run.row, column })) && !isBold(caption);
}

/** Of several days in a text, "từ ngày … đến ngày …", each can have a field. */
function daysApart(text: string): (Proposal & { start: number })[] {
  const days = daysIn(text);
  const places = days.flatMap(({ leadStart: start, end, lead }, index) => {
    const day = proposeDay(text.slice(start, end));
    return day
      ? { ...day, start, placement: 'colon' as const, token: lead, isFirstCaption: index === 0 }
      : [];
  });
  return days.length > 1 && places.length === days.length ? places : [];
}

/** Where a cell has several captions, each can have a field: the places at which they begin, and those fields. */
export function captionedPlaces(text: string): (Proposal & { start: number })[] {
  const captions = captionsIn(text);
  if (markedPlace(text) || TICK_SIGNS.test(text)) return [];
  if (captions.length < 2 || DATE_PHRASE.test(text)) return daysApart(text);
  return captions.map(({ start, end, caption }, index) => {
    // The first needs no name, unless the others would go with its earlier value.
    const isPlain = index === 0 && (behindLabel(text)?.end ?? 0) <= end;
    const token = isPlain ? '' : caption;
    const isFirstCaption = index === 0;
    const label = cleanFieldLabel(caption.split(CLAUSE_END).at(-1)!);
    return { start, label, placement: 'colon', token, isFirstCaption };
  });
}

/** Of the size of a font, what a letter takes on average, in pixels. */
const LETTER_WIDTH = 0.6;

/** Whether words have a free column behind them, so that those in the next one say something else: "Kế toán". */
function endsBefore(view: SheetGrid, words: GridCell, column: number): boolean {
  const last = lastCellOf(words).column;
  const room = view.columns.slice(words.column - 1, last).reduce((sum, width) => sum + width, 0);
  const width = words.text.length * styleOf(view, words).font.size * LETTER_WIDTH;
  return last + 1 < column && width < room;
}

export function guessFieldFromCell(view: SheetGrid, ref: string): Proposal {
  const position = parseCell(ref)!;
  const cell = cellAt(view, position) ?? blankCell(position);
  const { text } = cell;
  const marked = markedPlace(text);
  if (marked) return { ...marked, firstLine: firstAlike(view, cell) };
  const told = proposeDay(text) ?? tickedPlace(text);
  if (told) return told;
  const named = labelledPlace(text);
  if (named?.label) return named;

  // Beside its label or under it, "…… đồng" keeps its unit.
  const placement = named?.placement ?? 'replace';
  const kind = TICK_SIGNS.test(text) && text.trim().length === 1 ? { type: 'checkbox' as const } : {};
  const left = view.cells.filter(
    (other) => other.row === cell.row && other.column < cell.column && !isBlank(other.text),
  );
  const isMark = (other: GridCell) => placeholdersIn(other.text).length > 0;
  const captions = left.filter((other) => !isMark(other) && !isWordless(other.text));
  const beside = captions.at(-1);
  const [first] = left;
  const [caption] = captions;
  const isNumbered = first !== undefined && first !== caption;
  const hasColon = /:\s*$/.test(left.at(-1)?.text ?? '');
  const heading = hasColon ? undefined : columnHeading(view, cell, isNumbered);
  if (heading && (!caption || sharesCaption(view, cell, caption, heading))) {
    const column = cleanFieldLabel(heading.text);
    const line = first && !isMark(first) ? cleanFieldLabel((caption ?? first).text) : '';
    const label = line ? cutText(uiTexts.template.rowLabel(column, line), MAX_LABEL) : column;
    return { label, column, placement, ...kind };
  }
  // Headings and who signs aren't named by their neighbours.
  const isBold = (other: GridCell) => styleOf(view, other).font.bold;
  const isApart = beside && (endsBefore(view, beside, cell.column) || (isBold(beside) && isBold(cell)));
  const isAlone = isApart && !named && !hasColon && !isWordless(text);
  const words = [isAlone ? '' : (beside?.text ?? ''), text, captionAbove(view, cell)];
  return { label: words.map(cleanFieldLabel).find(Boolean) ?? '', placement, ...kind };
}

const BOX_OR_END = new RegExp(`[${BOXES}]|[,;]\\s*$`, 'g');

export function guessFieldFromText({
  kind,
  text,
  before,
  field,
}: Pick<FillTarget, 'kind' | 'text' | 'before' | 'field'>): Proposal {
  if (kind === 'box') {
    const label = cleanFieldLabel(before.replace(BOX_OR_END, ''));
    return { label, placement: 'replace', ...field };
  }
  if (kind === 'blank') {
    const words = before.split(/[.…_]{2,}|…/).findLast((piece) => /\p{L}/u.test(piece)) ?? before;
    const label = cleanFieldLabel(words.split(CLAUSE_END).at(-1)!) || cleanFieldLabel(words);
    return { label, placement: 'replace', ...field };
  }
  return (
    markedPlace(text) ??
    proposeDay(text) ??
    labelledPlace(text) ?? { label: cutText(cleanFieldLabel(text), MAX_GUESS_LABEL), placement: 'replace' }
  );
}

/** What the place that was typed for a field is likely to be; undefined where the view has none there. */
export function guessFieldAt(view: TemplatePreview, cell: string): PlacedProposal | undefined {
  const target = view.kind === 'pages' ? view.targets.find(({ address }) => address === cell) : undefined;
  const guess =
    view.kind === 'grid'
      ? parseCell(cell) && guessFieldFromCell(view, cell)
      : target && guessFieldFromText(target);
  return guess ? { ...guess, sheet: view.name, cell } : undefined;
}

/** Whether a blank is the day, the month or the year of a date line. */
export function isOfDateLine({ text, before }: FillTarget): boolean {
  return DATE_PHRASE.test(text) && DATE_WORD.test(before.normalize('NFC'));
}

/** Earlier versions gave the whole paragraph a field, which fills the first of its boxes, or of its lists and controls. */
export function isFilledByParagraph(
  target: FillTarget,
  targets: readonly FillTarget[],
  fields: readonly TemplateField[],
): boolean {
  const [paragraph] = target.address.split('.');
  const whole = fields.find(({ cell, placement }) => cell === paragraph && placement !== 'placeholder');
  if (!whole || !target.field || (whole.type === 'checkbox') !== (target.kind === 'box')) return false;
  const isLike = ({ kind, field, address }: FillTarget) =>
    kind === target.kind && field !== undefined && address.startsWith(`${paragraph}.`);
  return targets.find(isLike) === target;
}

/** The blanks that no field stands on, each once, although one that runs over a page break is listed for both pages. */
export function unboundBlanks(
  targets: readonly FillTarget[],
  fields: readonly TemplateField[],
): FillTarget[] {
  const taken = new Set(fields.map(({ cell }) => cell));
  const days = fields.filter(({ type, placement }) => type === 'dateTime' && placement === 'replace');
  return targets.filter((target) => {
    const { kind, address } = target;
    if (kind !== 'blank' || taken.has(address)) return false;
    const isFilled = isOfDateLine(target) && days.some(({ cell }) => address.startsWith(`${cell}.`));
    return !isFilled && !isFilledByParagraph(target, targets, fields) && taken.add(address);
  });
}
