import { writtenText } from '@qor/core/cell-content';
import { DomainError, ErrorCode } from '@qor/core/errors';
import {
  type InsertionRange,
  insertionRange,
  isMarkGone,
  writtenAmong,
  writtenInto,
} from '@qor/core/insertion';
import { grouped } from '@qor/core/item-lists';
import { markName, placeholdersIn } from '@qor/core/placeholders';
import { isOpenDay, type TextRange } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';
import { BESIDE_OTHERS, type Insertion, insertAll, repetitionsOf } from '../insertions';
import type { FileWarnings, TextMark } from '../page-model';
import { first, type XmlElement } from '../xml';
import {
  answersIn,
  type Blank,
  controlsAround,
  findBlanks,
  listParagraphs,
  paragraphText,
  parsePlace,
  readCharacters,
  replaceCharacters,
  textBlanks,
} from './characters';
import { writeDateFields } from './date-fields';
import { openForWriting, relatedPart, type WritableDocument } from './document';
import { type FieldFormat, formatOfControl, formatOfField, inFormat } from './field-formats';
import { type FormPlace, isAnswer, rangesIn, setState } from './form-places';
import { columnsAskedIn, endMerge, mergePlacesIn } from './mail-merge';
import { propertiesOf, setProperty } from './markup';
import { readTheme } from './reading/properties';
import { WordStyles } from './reading/styles';
import { repeatedChanges } from './shared-texts';
import { type FileText, readTexts } from './texts';

/** Why the place of a field cannot be filled. */
type PlaceProblem = 'address' | 'placeholder' | 'overlap';

type PlacedField = Pick<
  TemplateField,
  'id' | 'cell' | 'placement' | 'token' | 'type' | 'time' | 'isRepeated'
>;

interface WordItem {
  field: PlacedField & Pick<TemplateField, 'align'>;
  value: string;
  /** The line of its list. */
  offset?: number;
}

/** A field's place as it stands in the template. Every offset here refers to the text before filling. */
interface Place extends InsertionRange {
  paragraph: XmlElement;
  number: number;
  form?: FormPlace;
  /** Without a value it stays as it is: dots to be filled in by hand, a box to be ticked. */
  isKept: boolean;
  /** What an earlier paper says there, which goes without a value, too. */
  earlier?: string | undefined;
}

interface Change extends Insertion {
  place: Pick<Place, 'paragraph' | 'number' | 'form'>;
  /** Of a mark that nothing is known to say. */
  unfilled?: string;
  /** It says what was written elsewhere. */
  isRepeated?: boolean;
}

interface Replacement extends Change, WordItem {
  place: Place;
}

const overlaps = (one: TextRange, other: TextRange) => one.start < other.end && other.start < one.end;

/** How the field or control asks for its text that gives way with a range. */
function formatAt(paragraph: XmlElement, { start, end }: TextRange): FieldFormat {
  const items = readCharacters(paragraph);
  const around = controlsAround.get(paragraph);
  const holderOf = ({ field, control }: (typeof items)[number]) => field ?? control ?? around;
  const held = items.find((item) => item.start <= start && start < item.start + item.text.length);
  const holder = held && holderOf(held);
  const range = holder && rangesIn(items, holderOf).get(holder);
  if (!range || range.start < start || range.end > end) return {};
  return 'instruction' in holder ? formatOfField(holder, held.run) : formatOfControl(holder);
}

/** The paragraphs of one opened document, and where in them the value of a field goes. */
class WordPlaces {
  readonly #document: WritableDocument;
  readonly #paragraphs: XmlElement[];
  #styles: WordStyles | undefined;

  constructor(bytes: Uint8Array) {
    this.#document = openForWriting(bytes);
    this.#paragraphs = listParagraphs(this.#document.body);
  }

  resolve(field: PlacedField, value = '', room?: TextRange): Place | PlaceProblem {
    const address = parsePlace(field.cell);
    const paragraph = address && this.#paragraphs[address.paragraph - 1];
    if (!paragraph) return 'address';
    const text = paragraphText(paragraph);
    const found = { paragraph, number: address.paragraph, isKept: false };
    if (address.blank !== null) {
      const blank = findBlanks(paragraph)[address.blank - 1];
      if (!blank) return 'address';
      const { form } = blank;
      const written = writtenInForm(blank, value) ?? writtenInto(text, blank, value, room);
      const words = text.slice(blank.start, blank.end);
      const isOfForm = !isAnswer(words) || formatAt(paragraph, blank).initial === words;
      const isKept = form ? !form.isCleared : isOfForm;
      const earlier = isKept || form?.isPrompt ? undefined : words;
      return { ...found, form, isKept, earlier, ...written };
    }
    if (isMarkGone(field, text, this.#texts())) return 'placeholder';
    const blanks = [...textBlanks(paragraph), ...answersIn(paragraph)];
    blanks.sort((one, other) => one.start - other.start);
    const range = insertionRange(field, text, value, blanks, room);
    return { ...found, isKept: isOpenDay(text.slice(range.start, range.end)), ...range };
  }

  /** Comes first: what the fields show is part of the text in which places are counted. Answers whether there are formulas. */
  writeDates(date: Date): boolean {
    const formulas = this.#paragraphs.filter((paragraph) => writeDateFields(paragraph, date));
    return formulas.length > 0;
  }

  *#texts(): Generator<string> {
    for (const paragraph of this.#paragraphs) yield paragraphText(paragraph);
  }

  /** A value as the place of its field shows it. */
  written(field: PlacedField, value: string): string {
    const text = writtenText(field, value);
    if (value === '') return text;
    const place = this.resolve(field);
    return typeof place === 'string' ? text : inFormat(formatAt(place.paragraph, place), field, value, text);
  }

  /** The texts of the whole file, as they are before anything is written. */
  texts(): FileText[] {
    return readTexts(this.#document, this.#paragraphs);
  }

  isJustified({ paragraph }: Place): boolean {
    this.#styles ??= new WordStyles(relatedPart(this.#document, 'styles'), readTheme(null));
    return this.#styles.paragraph(first(paragraph, 'pPr')).paragraph.align === 'both';
  }

  align({ paragraph }: Place, val: string): void {
    setProperty(propertiesOf(paragraph, 'pPr'), 'jc', { val });
  }

  write(texts: readonly FileText[], changes: readonly Change[]): void {
    const byParagraph = new Map(texts.map((text) => [text.paragraph, text]));
    for (const { place } of changes) this.#document.willChange(byParagraph.get(place.paragraph)!.part);
    // From the back, so that the offsets of those still to come stay true.
    for (const { place, start, end, text, isRepeated } of changes.toSorted((a, b) => b.start - a.start)) {
      if (text === '' && start === end) continue;
      if (place.form) setState(place.form, text);
      if (start < 0) continue;
      const [mark] = placeholdersIn(byParagraph.get(place.paragraph)!.text.slice(start, end));
      // A value looks as the name in its mark does, whatever became of the braces.
      const like = mark ? { start: start + mark.start + 2, end: start + mark.end - 2 } : { start, end };
      replaceCharacters(place.paragraph, start, end, text, { like, isResult: isRepeated && text !== '' });
    }
    endMerge(this.#document, texts);
  }

  save(): Uint8Array {
    return this.#document.save();
  }
}

/** What is written for each name: that of a mark, or of a column that is merged. The first place that says something counts. */
function valuesByName(
  texts: readonly FileText[],
  replacements: readonly Replacement[],
): Map<string, Replacement> {
  const values = new Map<string, Replacement>();
  const remember = (token: string, replacement: Replacement) => {
    const name = markName(token);
    if (!values.get(name)?.value) values.set(name, replacement);
  };
  for (const replacement of replacements)
    if (replacement.field.placement === 'placeholder') remember(replacement.field.token, replacement);
  for (const text of texts) {
    for (const place of mergePlacesIn(text)) {
      const filler = replacements.find((one) => one.place.number === text.number && overlaps(one, place));
      if (filler) remember(place.column, filler);
    }
  }
  return values;
}

/**
 * The marks and merge fields that no field stands on. Merge fields, and marks outside the body, say what those of the same
 * name say in it; the others give way to nothing.
 */
function otherMarks(texts: readonly FileText[], replacements: readonly Replacement[]): Change[] {
  const values = valuesByName(texts, replacements);
  const filled = new Map(grouped(replacements, ({ place }) => place.number));
  return texts.flatMap((own) => {
    const { paragraph, number, text } = own;
    const marks = [
      ...placeholdersIn(text).map((mark) => ({ ...mark, isKnown: number === 0, isOpen: true })),
      ...mergePlacesIn(own).map(({ start, end, column: token }) => {
        // A letter that was merged before says the words of its list.
        const isOpen = /^«.*»$/s.test(text.slice(start, end));
        return { start, end, token, isKnown: true, isOpen };
      }),
    ];
    return marks.flatMap((mark): Change | [] => {
      const { start, end, token } = mark;
      const place = { paragraph, number };
      const known = mark.isKnown ? values.get(markName(token)) : undefined;
      if (filled.get(number)?.some((one) => overlaps(one, mark)) || !(known || mark.isOpen)) return [];
      if (!known) return { place, start, end, text: '', unfilled: token };
      const { field, value } = known;
      const asked = inFormat(formatAt(paragraph, mark), field, value, writtenText(field, value));
      const written = writtenAmong(text, mark, asked);
      return { place, start: written.start, end: written.end, text: written.value };
    });
  });
}

/** A box or a list changes only itself. Other text than a tick stands beside the box of a form field. */
function writtenInForm({ start, end, form }: Blank, value: string): InsertionRange | undefined {
  if (form?.kind !== 'box' && !form?.shown) return undefined;
  const isState = form.kind === 'list' || value === '' || value === '☑' || value === '☐';
  const range = isState && form.shown ? form.shown : { start, end };
  const isSame = value === (form.isTicked ? '☑' : '☐');
  return { ...range, gap: '', value: isSame ? '' : value, trailer: '' };
}

/** Fields of one paragraph share its text. */
const paragraphOf = ({ cell }: PlacedField) => parsePlace(cell)?.paragraph;

/** By field id, why fields cannot be filled where they are. Of two that cross, the first keeps its place. */
export function checkWordFields(
  bytes: Uint8Array,
  fields: readonly PlacedField[],
): Record<string, PlaceProblem> {
  const places = new WordPlaces(bytes);
  const problems: Record<string, PlaceProblem> = {};
  const kept: Place[] = [];
  const placed = fields.filter(({ cell }) => cell !== '');
  const paragraphs = new Map(grouped(placed, paragraphOf));
  for (const field of placed) {
    const isShared = paragraphs.get(paragraphOf(field))!.length > 1;
    const place = places.resolve(field, '', isShared ? BESIDE_OTHERS : undefined);
    if (typeof place === 'string') problems[field.id] = place;
    else if (kept.some((other) => crosses(other, place))) problems[field.id] = 'overlap';
    else kept.push(place);
  }
  return problems;
}

function crosses(one: Place, other: Place): boolean {
  return one.number === other.number && overlaps(one, other);
}

function placeError({ id, cell }: PlacedField, reason: PlaceProblem): DomainError {
  return new DomainError(ErrorCode.TEMPLATE_CELL, 'The place cannot be filled', {
    fieldId: id,
    cell,
    reason,
  });
}

/**
 * Word stretches a justified line that ends in a line break across the page, "Số 5" of an address as much as a full one. A
 * tab before the break keeps its words together, and the paragraph stays justified.
 */
function unstretched(places: WordPlaces, place: Place, { align }: WordItem['field'], text: string): string {
  const wouldStretch = text.includes('\n') && align === 'keep' && places.isJustified(place);
  return wouldStretch ? text.replaceAll('\n', '\t\n') : text;
}

function replacementOf(places: WordPlaces, item: WordItem, room?: TextRange): Replacement {
  const { field, value } = item;
  const place = places.resolve(field, places.written(field, value), room);
  if (typeof place === 'string') throw placeError(field, place);
  const start = place.isKept && place.value === '' ? place.end : place.start;
  const text = place.gap + unstretched(places, place, field, place.value) + place.trailer;
  return { ...item, place, start, end: place.end, text };
}

/** The further places of a mark that stands more than once in its paragraph. */
function repetitionsIn(places: WordPlaces, replacement: Replacement): Replacement[] {
  const { field, place, value } = replacement;
  const repetitions = repetitionsOf(
    paragraphText(place.paragraph),
    field,
    writtenText(field, value),
    place.end,
  );
  return repetitions.map(({ text, ...range }) => ({
    ...replacement,
    ...range,
    text: unstretched(places, place, field, text),
  }));
}

/** Each value is moved by what the changes before it in its paragraph add to the text or take from it. */
function marksOf(marked: readonly Replacement[], changes: readonly Change[]): TextMark[] {
  return marked.map(({ field, offset = 0, place, start, text }) => {
    const before = changes.filter(
      (other) => other.place.number === place.number && other.start >= 0 && other.start < start,
    );
    const shift = before.reduce((total, other) => total + other.text.length - (other.end - other.start), 0);
    const key = `${field.id}:${offset}`;
    return { key, paragraph: place.number, start: place.start + shift, end: start + shift + text.length };
  });
}

/**
 * Makes a document of a template. Only the text of the places and, when `date` is given, that of Word's date fields
 * changes, and the marks that no field fills are gone: `unfilledMarks` has their tokens, and the earlier answers that gave
 * way to nothing.
 */
export function fillWordMarked(
  bytes: Uint8Array,
  items: readonly WordItem[],
  date?: Date,
): { bytes: Uint8Array; marks: TextMark[]; found: FileWarnings } {
  const places = new WordPlaces(bytes);
  const keepsResults = date !== undefined && places.writeDates(date) && items.length > 0;
  const marked = grouped(items, ({ field }) => paragraphOf(field)).flatMap(([, own]) =>
    insertAll(
      own,
      (item, room) => replacementOf(places, item, room),
      ({ place }) => place.isKept,
    ),
  );
  const replacements = [...marked, ...marked.flatMap((replacement) => repetitionsIn(places, replacement))];
  const texts = places.texts();
  const others = otherMarks(texts, replacements);
  const written = [...replacements, ...others];
  const changes = [...written, ...repeatedChanges(texts, written)];
  places.write(texts, changes);
  for (const { field, place } of marked) {
    if (field.align !== 'keep') places.align(place, field.align);
  }
  const unfilled = [
    ...others.flatMap((mark) => mark.unfilled ?? []),
    ...texts.flatMap(columnsAskedIn),
    ...marked.flatMap(({ place }) => (place.value === '' && place.earlier) || []),
  ];
  const unfilledMarks = [...new Set(unfilled)];
  const found: FileWarnings = { warnings: keepsResults ? ['tableFormulas'] : [], unfilledMarks };
  return { bytes: places.save(), marks: marksOf(marked, changes), found };
}
