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
import { placeholdersIn } from '@qor/core/placeholders';
import { isOpenDay } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';
import { type Insertion, insertAll, repetitionsOf } from '../insertions';
import type { FileWarnings, TextMark } from '../page-model';
import { first, type XmlElement } from '../xml';
import {
  type Blank,
  findBlanks,
  listParagraphs,
  paragraphText,
  parsePlace,
  replaceCharacters,
  textBlanks,
} from './characters';
import { writeDateFields } from './date-fields';
import { openForWriting, relatedPart, type WritableDocument } from './document';
import { type FormPlace, setState } from './form-places';
import { propertiesOf, setProperty } from './markup';
import { readTheme } from './reading/properties';
import { WordStyles } from './reading/styles';

/** Why the place of a field cannot be filled. */
type PlaceProblem = 'address' | 'placeholder' | 'overlap';

type PlacedField = Pick<TemplateField, 'id' | 'cell' | 'placement' | 'token' | 'type' | 'time'>;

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
}

interface Change extends Insertion {
  place: Pick<Place, 'paragraph' | 'number' | 'form'>;
}

interface Replacement extends Change, WordItem {
  place: Place;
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

  resolve(field: PlacedField, value = '', limit?: number): Place | PlaceProblem {
    const address = parsePlace(field.cell);
    const paragraph = address && this.#paragraphs[address.paragraph - 1];
    if (!paragraph) return 'address';
    const text = paragraphText(paragraph);
    const found = { paragraph, number: address.paragraph, isKept: false };
    if (address.blank !== null) {
      const blank = findBlanks(paragraph)[address.blank - 1];
      if (!blank) return 'address';
      const { form } = blank;
      const written = writtenInForm(blank, value) ?? writtenInto(text, blank, value, limit);
      return { ...found, form, isKept: !form?.isCleared, ...written };
    }
    if (isMarkGone(field, text, this.#texts())) return 'placeholder';
    const blanks = textBlanks(paragraph).sort((one, other) => one.start - other.start);
    const range = insertionRange(field, text, value, blanks, limit);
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

  /**
   * The marks that no field stands on. In headers and footers, where fields have no places, they say what the same mark
   * says in the text; the others give way to nothing.
   */
  otherMarks(replacements: readonly Replacement[]): (Change & { token: string })[] {
    const marksOf = (paragraph: XmlElement, number: number) =>
      placeholdersIn(paragraphText(paragraph)).map((mark) => ({
        ...mark,
        place: { paragraph, number },
        text: '',
      }));
    const marked = replacements.filter(({ field }) => field.placement === 'placeholder');
    const values = new Map(marked.map(({ field, value }) => [field.token, writtenText(field, value)]));
    const { archive, partName } = this.#document;
    const around = [...archive.relationships(partName).values()].flatMap(({ type, target }) => {
      const part = type === 'header' || type === 'footer' ? archive.xml(target) : undefined;
      const marks = part ? listParagraphs(part).flatMap((paragraph) => marksOf(paragraph, 0)) : [];
      if (marks.length > 0) archive.markChanged(target);
      return marks.map((mark) => {
        const text = paragraphText(mark.place.paragraph);
        const { start, end, value } = writtenAmong(text, mark, values.get(mark.token) ?? '');
        return { ...mark, start, end, text: value };
      });
    });
    const isFilled = ({ place: { number }, ...mark }: Change) =>
      replacements.some(
        ({ place, start, end }) => place.number === number && start < mark.end && mark.start < end,
      );
    const own = this.#paragraphs.flatMap((paragraph, index) => marksOf(paragraph, index + 1));
    return [...own.filter((mark) => !isFilled(mark)), ...around];
  }

  isJustified({ paragraph }: Place): boolean {
    this.#styles ??= new WordStyles(relatedPart(this.#document, 'styles'), readTheme(null));
    return this.#styles.paragraph(first(paragraph, 'pPr')).paragraph.align === 'both';
  }

  align({ paragraph }: Place, val: string): void {
    setProperty(propertiesOf(paragraph, 'pPr'), 'jc', { val });
  }

  save(): Uint8Array {
    return this.#document.save();
  }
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
    // Beside others no field has the whole line.
    const isShared = paragraphs.get(paragraphOf(field))!.length > 1;
    const place = places.resolve(field, '', isShared ? Number.POSITIVE_INFINITY : undefined);
    if (typeof place === 'string') problems[field.id] = place;
    else if (kept.some((other) => crosses(other, place))) problems[field.id] = 'overlap';
    else kept.push(place);
  }
  return problems;
}

function crosses(one: Place, other: Place): boolean {
  return one.number === other.number && one.start < other.end && other.start < one.end;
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

function replacementOf(places: WordPlaces, item: WordItem, limit?: number): Replacement {
  const { field, value } = item;
  const place = places.resolve(field, writtenText(field, value), limit);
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
 * changes, and the marks that no field fills are gone: `unfilledMarks` has their tokens.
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
      (item, limit) => replacementOf(places, item, limit),
      ({ place }) => place.isKept,
    ),
  );
  const replacements = [...marked, ...marked.flatMap((replacement) => repetitionsIn(places, replacement))];
  const others = places.otherMarks(replacements);
  const changes = [...replacements, ...others];
  // From the back, so that the offsets of those still to come stay true.
  for (const { place, start, end, text } of changes.toSorted((a, b) => b.start - a.start)) {
    if (text === '' && start === end) continue;
    if (place.form) setState(place.form, text);
    if (start >= 0) replaceCharacters(place.paragraph, start, end, text);
  }
  for (const { field, place } of marked) {
    if (field.align !== 'keep') places.align(place, field.align);
  }
  const unfilledMarks = [...new Set(others.flatMap(({ token, text }) => (text ? [] : token)))];
  const found: FileWarnings = { warnings: keepsResults ? ['tableFormulas'] : [], unfilledMarks };
  return { bytes: places.save(), marks: marksOf(marked, changes), found };
}
