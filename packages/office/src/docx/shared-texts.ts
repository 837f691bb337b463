import { grouped } from '@qor/core/item-lists';
import type { TextRange } from '@qor/core/placement';
import type { Insertion } from '../insertions';
import { attribute, first, type XmlElement } from '../xml';
import { type Bookmark, controlsAround } from './characters';
import { formatOfField, lettersInFormat } from './field-formats';
import { referredBookmark, type WordField } from './fields';
import { rangesIn } from './form-places';
import type { FileText } from './texts';

/*
 * What a document says again by itself: a reference repeats the text of its bookmark, and content controls that are bound to
 * one property of the file all say the same.
 */

interface Change extends Insertion {
  place: Pick<FileText, 'paragraph' | 'number'>;
}

interface Repetition extends Change {
  isRepeated: true;
}

/** One of the ranges that say the same. */
interface SharedRange extends TextRange, Pick<Bookmark, 'choice'> {
  /** What it has in common with the others. */
  key: string;
  at: FileText;
  /** The field that repeats the text. Elsewhere the text may be changed. */
  reference?: WordField;
}

function bindingOf(control: XmlElement): string | undefined {
  const binding = first(control, 'sdtPr', 'dataBinding');
  const path = attribute(binding, 'xpath');
  return path && `${attribute(binding, 'storeItemID') ?? ''} ${path}`;
}

function boundControls(texts: readonly FileText[]): SharedRange[] {
  const controls = texts.flatMap((at) => {
    const around = controlsAround.get(at.paragraph);
    if (!around && at.items.every(({ control }) => !control)) return [];
    return Array.from(
      rangesIn(at.items, ({ control }) => control ?? around),
      ([control, range]) => ({ ...range, at, control }),
    );
  });
  return grouped(controls, ({ control }) => control).flatMap(([control, [range, ...others]]) => {
    const key = bindingOf(control);
    // One that holds several paragraphs is left alone.
    return key && others.length === 0 ? { ...range!, key } : [];
  });
}

function referredTexts(texts: readonly FileText[]): SharedRange[] {
  const references = texts.flatMap((at): SharedRange[] => {
    if (at.fields.length === 0) return [];
    const isReference = (field: WordField) => field.isClosed && referredBookmark(field) !== undefined;
    const ranges = rangesIn(at.items, ({ field }) => (field && isReference(field) ? field : undefined));
    return Array.from(ranges, ([reference, range]) => ({
      ...range,
      at,
      reference,
      key: referredBookmark(reference)!,
    }));
  });
  const names = new Set(references.map(({ key }) => key));
  if (names.size === 0) return [];
  const bookmarks = texts.flatMap((at) =>
    at.bookmarks.flatMap(({ name, ...range }) =>
      name !== undefined && names.has(name) ? { ...range, at, key: name } : [],
    ),
  );
  return [...references, ...bookmarks];
}

/** What a range says once the changes that begin in it are made; nothing where there are none. */
function textAfter(
  { start, end, choice, at: { text } }: SharedRange,
  changes: readonly Change[],
): string | undefined {
  if (choice !== undefined) return changes.find((change) => change.start === choice)?.text;
  const own = changes.filter((change) => change.start >= start && change.start < end);
  if (own.length === 0) return undefined;
  let after = '';
  let done = start;
  for (const change of own.toSorted((one, other) => one.start - other.start)) {
    after += text.slice(done, change.start) + change.text;
    done = change.end;
  }
  after += text.slice(done, Math.max(done, end));
  // The space between a value and its caption is none of the value's.
  const before = text.slice(start, end);
  if (before === before.trimStart()) after = after.trimStart();
  return before === before.trimEnd() ? after.trimEnd() : after;
}

/** The changes that follow from others. What is changed itself stays. */
export function repeatedChanges(texts: readonly FileText[], changes: readonly Change[]): Repetition[] {
  const byParagraph = new Map(grouped(changes, ({ place }) => place.paragraph));
  const ranges = [...boundControls(texts), ...referredTexts(texts)].map((range) => ({
    ...range,
    after: textAfter(range, byParagraph.get(range.at.paragraph) ?? []),
  }));
  return grouped(ranges, ({ key }) => key).flatMap(([, alike]) => {
    const said = alike.find(({ after, reference }) => after !== undefined && !reference)?.after;
    if (said === undefined) return [];
    return alike
      .filter(({ after }) => after === undefined)
      .map(({ start, end, at, reference }) => {
        const letters = reference && formatOfField(reference, null).letters;
        return { start, end, text: lettersInFormat(letters, said), place: at, isRepeated: true };
      });
  });
}
