import { grouped } from '@qor/core/item-lists';
import type { TextRange } from '@qor/core/placement';
import type { Insertion } from '../insertions';
import { attribute, first, type XmlElement } from '../xml';
import { type Bookmark, controlsAround } from './characters';
import { formatOfField, lettersInFormat } from './field-formats';
import { referredBookmark, type WordField, withOuter } from './fields';
import { rangesIn } from './form-places';
import type { FileText } from './texts';

/*
 * What a document says again by itself: a reference repeats the text of its bookmark, and content controls that are bound to
 * one property of the file all say the same.
 */

interface Change extends Insertion {
  place: Pick<FileText, 'paragraph' | 'number'>;
  /** It says what was written elsewhere. */
  isRepeated?: boolean;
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
  const references = texts.flatMap((at) =>
    at.fields.flatMap((reference): SharedRange[] => {
      const key = reference.isClosed && referredBookmark(reference);
      if (!key) return [];
      // Other fields may stand in its text.
      const [range] = rangesIn(at.items, ({ field }) =>
        [...withOuter(field)].includes(reference) ? reference : undefined,
      ).values();
      return range ? [{ ...range, at, reference, key }] : [];
    }),
  );
  const names = new Set(references.map(({ key }) => key));
  if (names.size === 0) return [];
  const bookmarks = texts.flatMap((at) =>
    at.bookmarks.flatMap(({ name, ...range }) =>
      name !== undefined && names.has(name) ? { ...range, at, key: name } : [],
    ),
  );
  return [...bookmarks, ...references];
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

/**
 * The changes that follow from others. What is changed itself stays, and so does what gives way with the words around it. A
 * reference says all of its text again, whatever is repeated within.
 */
export function repeatedChanges(texts: readonly FileText[], changes: readonly Change[]): Change[] {
  const made = new Map<XmlElement, Change[]>(grouped(changes, ({ place }) => place.paragraph));
  const changesIn = ({ at }: SharedRange) => made.get(at.paragraph) ?? [];
  const ranges = [...boundControls(texts), ...referredTexts(texts)];
  for (const [, alike] of grouped(ranges, ({ key }) => key)) {
    const sources = alike.filter(({ reference }) => !reference);
    const said = sources
      .map((range) => textAfter(range, changesIn(range)))
      .find((text) => text !== undefined);
    if (said === undefined) continue;
    for (const range of alike) {
      const { start, end, at, reference } = range;
      const isInside = (change: Change) => change.isRepeated && change.start >= start && change.end <= end;
      const others = changesIn(range).filter((change) => !reference || !isInside(change));
      const isGone = others.some((change) => change.start < start && start < change.end);
      if (isGone || textAfter(range, others) !== undefined) continue;
      const letters = reference && formatOfField(reference, null).letters;
      const text = lettersInFormat(letters, said);
      // What is repeated within says it already, each word in its own format.
      if ((textAfter(range, changesIn(range)) ?? at.text.slice(start, end)) === text) continue;
      made.set(at.paragraph, [...others, { start, end, text, place: at, isRepeated: true }]);
    }
  }
  return [...made.values()].flat().filter(({ isRepeated }) => isRepeated);
}
