import { BOXES } from '@qor/core/cell-content';
import { lastCellOf, parseCell } from '@qor/core/cells';
import { DEFAULT_TIME } from '@qor/core/moments';
import { describe, placeholdersIn } from '@qor/core/placeholders';
import {
  DATE_PHRASE,
  isSentence,
  namesOf,
  type Place,
  placeAt,
  placeNamed,
  placesIn,
} from '@qor/core/placement';
import { TOTAL } from '@qor/core/report-suggestions';
import { MAX_LABEL, MAX_TOKEN_LENGTH, type TemplateField } from '@qor/core/template-fields';
import { cutText } from '@qor/core/text';
import type { FillTarget } from '@qor/office/page-model';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import type { TemplatePreview } from '../../../shared/records/templates';
import { uiTexts } from '../../texts/ui-texts';
import { blankCell, cellAt, cellCovering, isBlank, styleOf } from '../sheet/grid';
import { type ColumnHeading, captionAbove, columnHeading } from './column-headings';

const texts = uiTexts.template;

const MAX_GUESS_LABEL = 40;

const LEADER = /[.…_]{2,}|…/g;
const DATE_WORD = /(?:ngày|tháng|năm)\s*\d*$/i;
/** What goes on behind another blank, " đồng, bằng chữ: ……" and " VNĐ (bằng chữ: ……)", and the sign of a line. */
const REST =
  /^(?:(?:(?!\p{Lu}\p{Ll})[^(])*\((?=[^)\p{L}]*\p{L}[^)]*$)|\s?(?!ngày,)\p{Ll}[^,;.]*[,;]\s|[\s,;.•+–-]+)/u;
/** "Tôi là An, sinh ngày ……" has two clauses, "Họ, chữ đệm và tên ……" one. */
const CLAUSE_END = /[;.]\s|,\s(?<=(?:\p{Lu}|[^\s,;.]\s)\S*\s[^,;.:]+,\s)/u;
/** A caption with a colon keeps its commas, but not behind another value: "Ông/Bà: An, bộ phận: ……". */
const CAPTION_END = /[;.]\s/;
const INNER_END = /[,;.]\s|\s[-–]\s/;

const BOX_OR_END = new RegExp(`[${BOXES}]|[,;]\\s*$`, 'g');

/** What a field at a place is likely to be, read from the text around it, so that most fields need no typing. */
export interface Proposal
  extends Pick<TemplateField, 'label' | 'placement'>,
    Partial<Pick<TemplateField, 'type' | 'time' | 'source' | 'token' | 'options' | 'allowsOther'>> {
  /** In a numbered row of a table: the heading alone, which is the label once the row is a list. */
  column?: string;
  /** The tokens of the marks in the place. Each may have a field of its own. */
  marks?: readonly string[];
  /** The captions by which fields may already name it. */
  names?: readonly string[];
  /** Another place than the one that was pressed. */
  cell?: string;
  /** The cell from which the marks of this one were copied down. */
  firstLine?: string | undefined;
}

export type PlacedProposal = Proposal & Pick<TemplateField, 'sheet' | 'cell'>;

/** Of a long text only this much is read for a label, which itself is short. */
const MAX_READ = 500;

export function cleanFieldLabel(text: string): string {
  const words = text
    .slice(0, MAX_READ)
    .replace(LEADER, ' ')
    .replace(/[\s:.(–-]+$/, '');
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

/** "☐ Tiền mặt" and "Nam □" are ticked. */
const TICK_BOX = new RegExp(`^(?:[${BOXES}]([^${BOXES}:….]+)|([^${BOXES}:….]+)[${BOXES}])$`);

function tickedPlace(text: string): Proposal | undefined {
  const [, behind, before = behind] = TICK_BOX.exec(text.trim()) ?? [];
  return before ? { type: 'checkbox', label: cleanFieldLabel(before), placement: 'replace' } : undefined;
}

/** Above "Số: 17/GM" stands who writes, "CÔNG TY NƯỚC SẠCH", but "Ngày sinh" above "Date of birth:" is the same caption. */
const NEXT_LINE = String.raw`(?<=\p{Lu}[^\n]*\s\p{Lu}[^\n]*)\n\P{L}*(?=\p{Lu}\p{Ll})(?=[^\n:]*[^\x00-\x7F])`;
const OTHER_PIECES = new RegExp(`[${BOXES}]|\\t|${NEXT_LINE}|\\s{3,}|…|[._]{2,}`, 'u');

/**
 * "mắt phải" of "Không kính: mắt phải: ……", but "Kính gửi" of "Kính gửi: ông ……". A caption with a colon keeps its commas; without
 * one it is the last clause of a sentence.
 */
function labelOf(text: string): string {
  const caption = text.slice(-MAX_READ);
  const named = caption.split(/:(?!\d)/);
  // "Địa chỉ: tổ 5, khu phố ……", "Số CCCD: 084094002233 cấp tại ……"
  const isLater = named.length > 1 && /[,;]\s.*\p{L}|\S\s+\S+\s+\S/u.test(named.at(-1)!);
  const pieces = ((isLater ? named.at(-1) : named.at(-2)) ?? caption).split(OTHER_PIECES);
  const words = (pieces.findLast((piece) => /\p{L}/u.test(piece)) ?? caption).replace(REST, '');
  const end = isLater || named.length > 2 ? INNER_END : named.length > 1 ? CAPTION_END : CLAUSE_END;
  const clause = words.split(end);
  return cleanFieldLabel(clause.at(-1)!) || cleanFieldLabel(words);
}

const DOCUMENT_DATE_PRESET: Proposal = {
  label: texts.documentDate,
  placement: 'replace',
  type: 'dateTime',
  time: { ...DEFAULT_TIME, dateStyle: 'words' },
  source: 'documentDate',
};

/** The field for a place. `places` are all that share its address. */
function fieldAt(text: string, place: Place, places: readonly Place[]): Proposal {
  const { kind, from, start, end } = place;
  const names = namesOf(text, place);
  const caption = text.slice(from, start);
  // The month of "sinh ngày …/…" has no caption of its own, and the day of "Hợp đồng số 5/HĐ ngày 6/7/2026" hardly one.
  const isBare = kind === 'day' ? /^\P{L}*ngày\s*$/iu : /^\P{L}*$/u;
  const words = labelOf(isBare.test(caption) ? text.slice(0, start) : caption);
  // The name in "1. Trần Văn Nam     Chức vụ: …" has none.
  const label = isWordless(words) ? '' : words;
  const isSole = places.length === 1;
  const named = { placement: 'colon' as const, token: names[0] ?? '', names };
  if (kind === 'day' || kind === 'own day') {
    const isInWords = DATE_PHRASE.test(text.slice(from, end));
    return {
      ...DOCUMENT_DATE_PRESET,
      ...(kind === 'day' && { label, source: 'none' }),
      ...(!isInWords && { time: DEFAULT_TIME }),
      ...(!(isSole && isInWords) && named),
    };
  }
  if (isSole && kind === 'end') return { label, placement: 'after' };
  return isSole && end - start === text.length ? { label, placement: 'replace' } : { label, ...named };
}

/** No text is about the blanks of its "… giờ … phút". */
const HOURS = /giờ[\s.…_]*\n|\n[^\S\n]*(?:giờ|phút)/i;

/** The place that a text is mostly about: its day, unless something else has to be written before that. */
function usualPlace(text: string, places: readonly Place[]): Place | undefined {
  const own = places.find(({ kind }) => kind === 'own day');
  const around = ({ start, end }: Place) =>
    `${text.slice(0, start).slice(-MAX_READ)}\n${text.slice(end, end + MAX_READ)}`;
  const first = places.find((place) => !HOURS.test(around(place)));
  if (own || first?.kind === 'day') return own ?? first;
  const at = placeNamed(text, '')?.start ?? 0;
  return places.find(({ start, end }) => start <= at && at <= end) ?? places[0];
}

/** Nobody can tell where the value ends in "Cho ông An, chức vụ: Thủ kho, được nghỉ từ ngày mai." */
const goesOn = (text: string, { from, start, end }: Place) =>
  text.slice(0, from).endsWith(', ') && isSentence(text.slice(start, end));

/**
 * The field for what is pressed in a text, or for its usual place; undefined where that is none. Blanks of a Word document
 * have addresses of their own.
 */
export function guessFieldIn(text: string, pressed?: number, isWord = false): Proposal | undefined {
  const marked = markedPlace(text) ?? tickedPlace(text);
  if (marked) return marked;
  const places = placesIn(text);
  const place = pressed === undefined ? usualPlace(text, places) : placeAt(places, pressed);
  if (pressed !== undefined && place && place === places[0] && goesOn(text, place)) return undefined;
  const shared = places.filter((other) => other === place || !isWord || other.kind !== 'blank');
  return place && fieldAt(text, place, shared);
}

/** Beside a label, "Ngày vào làm | Ngày 01 tháng 6 năm 2021", a day is another one than the paper's own. */
export function dayBeside(label: string, text: string, field: Proposal): Proposal {
  const isLabel =
    /:\s*$/.test(label) || (/^\s*ngày/i.test(text.normalize('NFC')) && /^[^:]*\p{Ll}[^:]*$/u.test(label));
  return field.source === 'documentDate' && isLabel
    ? { ...field, label: cleanFieldLabel(label), source: 'none' }
    : field;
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
  const named = guessFieldIn(text);
  if (named?.marks) return { ...named, firstLine: firstAlike(view, cell) };
  const left = view.cells.filter(
    (other) => other.row === cell.row && other.column < cell.column && !isBlank(other.text),
  );
  const last = left.at(-1);
  const isBeside = last && lastCellOf(last).column + 1 === cell.column;
  if (named?.label) return isBeside ? dayBeside(last.text, text, named) : named;

  // Beside its label or under it, "…… đồng" keeps its unit.
  const placement = named?.placement ?? 'replace';
  const kind = BOXES.includes(text.trim() || ' ') ? { type: 'checkbox' as const } : {};
  const isMark = (other: GridCell) => placeholdersIn(other.text).length > 0;
  const captions = left.filter((other) => !isMark(other) && !isWordless(other.text));
  const beside = captions.at(-1);
  const [first] = left;
  const [caption] = captions;
  const isNumbered = first !== undefined && first !== caption;
  const hasColon = /:\s*$/.test(last?.text ?? '');
  const heading = hasColon ? undefined : columnHeading(view, cell, isNumbered);
  if (heading && (!caption || sharesCaption(view, cell, caption, heading))) {
    const column = cleanFieldLabel(heading.text);
    const line = first && !isMark(first) ? cleanFieldLabel((caption ?? first).text) : '';
    const label = line ? cutText(texts.rowLabel(column, line), MAX_LABEL) : column;
    return { label, column, placement, ...kind };
  }
  // Headings and who signs aren't named by their neighbours.
  const isBold = (other: GridCell) => styleOf(view, other).font.bold;
  const isApart = beside && (endsBefore(view, beside, cell.column) || (isBold(beside) && isBold(cell)));
  const isAlone = isApart && !named && !hasColon && !isWordless(text);
  const words = [isAlone ? '' : (beside?.text ?? ''), text, captionAbove(view, cell)];
  return { label: words.map(cleanFieldLabel).find(Boolean) ?? '', placement, ...kind };
}

/** The earlier value that was typed over the dots of a blank, which give way with it. */
function typedOver({ kind, text, before, field }: Pick<FillTarget, 'kind' | 'text' | 'before' | 'field'>) {
  const at = text.indexOf(before);
  // The prompt of a control may end in dots.
  if (kind !== 'blank' || field || at < 0) return undefined;
  const place = placeAt(placesIn(text), at + before.length);
  const isValue = place?.kind === 'value' && /[.…_]{2}/.test(text.slice(place.start, place.end));
  return isValue ? place : undefined;
}

export function guessFieldFromText({
  address = '',
  kind,
  text,
  before,
  field,
}: Pick<FillTarget, 'kind' | 'text' | 'before' | 'field'> & Partial<Pick<FillTarget, 'address'>>): Proposal {
  const value = typedOver({ kind, text, before, field });
  if (value) return { ...guessFieldIn(text, value.start, true)!, cell: address.split('.')[0]! };
  if (kind === 'box') {
    const label = cleanFieldLabel(before.replace(BOX_OR_END, ''));
    return { label, placement: 'replace', ...field };
  }
  if (kind === 'blank') return { label: labelOf(before), placement: 'replace', ...field };
  const whole = { label: cutText(cleanFieldLabel(text), MAX_GUESS_LABEL), placement: 'replace' as const };
  return guessFieldIn(text, undefined, true) ?? whole;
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
  const days = fields.filter(({ type, placement }) => type === 'dateTime' && placement !== 'placeholder');
  return targets.filter((target) => {
    const { kind, address } = target;
    if (kind !== 'blank' || taken.has(address) || typedOver(target)) return false;
    const isFilled = isOfDateLine(target) && days.some(({ cell }) => address.startsWith(`${cell}.`));
    return !isFilled && !isFilledByParagraph(target, targets, fields) && taken.add(address);
  });
}
