import { BOXES, TICKED_BOXES } from '@qor/core/cell-content';
import { defaultTime } from '@qor/core/moments';
import { describe, placeholdersIn } from '@qor/core/placeholders';
import type { TextRange } from '@qor/core/placement';
import type { FillTarget } from '../page-model';
import { attribute, elements, first, isNamed, localName, type XmlElement } from '../xml';
import type { CharacterItem } from './characters';
import { isInWords } from './field-formats';
import { mergedColumn, withOuter } from './fields';
import { setProperty, wordNode } from './markup';
import { isOn, numberOf, valOf } from './reading/values';
import { signsOf } from './symbols';

/*
 * The places that a form has besides its dots: boxes to tick, lists to choose from, and content controls, many of which
 * show a grey prompt. Boxes and lists may also be form fields of older versions of Word (`w:ffData`).
 */

export interface FormPlace extends TextRange {
  kind: 'box' | 'list' | 'text';
  /** The content control (`w:sdt`) or the "begin" of the form field (`w:fldChar`); a box may have neither. */
  control: XmlElement | undefined;
  /** Of a form field, which has no characters: the offsets of what it shows. */
  shown?: TextRange;
  isTicked?: boolean;
  /** Its text is an answer and no words of the form: nothing of it stays without a value. */
  isCleared?: boolean;
  /** Its text only asks for one. */
  isPrompt?: boolean;
  /** Of a merge field: the column of the list that it is called after. */
  column?: string;
  /** The words that a box is for. */
  words?: TextRange;
}

/** Form fields are this far apart, further than what one shows is long. */
const FIELD_ROOM = 10_000;
/** More of them, and Word calls the file damaged. */
const MAX_ENTRIES = 25;
const BOX = new RegExp(`[${BOXES}]`, 'g');
const TICKED = new RegExp(`[${TICKED_BOXES}]`);
const TICK = '☑';
/** Word's own prompts, and "Nhập họ tên...". LibreOffice doesn't keep which controls show theirs. */
const PROMPT =
  /^(?:(?:bấm|nhấn|nhấp|click|tap)(?!\p{L}).*(?:đây|here)|chọn một mục|choose an item)|\p{L}(?:…|\.{3})$/iu;
/** What may stand between the boxes of one number. */
const IN_ROW = /^[^\S\n\t]?(?:[/-][^\S\n\t]?)?$/;
const SMALL = /^\p{Ll}/u;
/** Where the words beside a box end. */
const WORDS_END = /\s{2}|[\t\n:]/;

export const endOf = (item: CharacterItem) => item.start + item.text.length;

/** Whether a field is a tick box or a list, which store no result. */
export function isChoice(begin: XmlElement): boolean {
  const data = first(begin, 'ffData');
  return Boolean(first(data, 'checkBox') ?? first(data, 'ddList'));
}

/** What a form field shows is no text of its paragraph. It lies before all text, at offsets below 0. */
export const offsetOfField = (index: number) => -(index + 1) * FIELD_ROOM;

/** What a tick box or a list shows; null for any other field. */
export function choiceOf(begin: XmlElement): string | null {
  const data = first(begin, 'ffData');
  const box = first(data, 'checkBox');
  if (box) return isOn(first(box, 'checked') ?? first(box, 'default')) ? '☒' : '☐';
  const list = first(data, 'ddList');
  if (!list) return null;
  const index = numberOf(valOf(list, 'result') ?? valOf(list, 'default')) ?? 0;
  return valOf(elements(list, 'listEntry')[index]) ?? '';
}

/** An entry of a list, which gets one more for any other text. */
function choose(list: XmlElement, text: string): void {
  const entries = elements(list, 'listEntry');
  const known = entries.findIndex((entry) => valOf(entry)?.trim() === text.trim());
  const index = known < 0 ? Math.min(entries.length, MAX_ENTRIES - 1) : known;
  if (known < 0) {
    list.children = elements(list).filter((node) => node !== entries[index]);
    list.children.push(wordNode(list, 'listEntry', { val: text || ' ' }));
  }
  setProperty(list, 'result', { val: index });
}

/** Gives a form field its value, and tells a content control whether its box is ticked. */
export function setState({ control }: FormPlace, text: string): void {
  const val = text === TICK ? '1' : '0';
  const box = first(control, 'ffData', 'checkBox');
  if (box) setProperty(box, 'checked', { val });
  const list = first(control, 'ffData', 'ddList');
  if (list) choose(list, text);
  const checked = first(control, 'sdtPr', 'checkbox', 'checked');
  for (const name in checked?.attributes) checked!.attributes[name] = val;
}

/** The entries of a list: `w:dropDownList` and `w:comboBox` of a content control, or `w:ddList`. */
function entriesOf(control: XmlElement | undefined): string[] {
  const properties = first(control, 'sdtPr');
  const list =
    first(properties, 'dropDownList') ?? first(properties, 'comboBox') ?? first(control, 'ffData', 'ddList');
  return elements(list)
    .filter((node) => /^list(?:Item|Entry)$/.test(localName(node)))
    .map((entry) => {
      const names = ['displayText', 'value', 'val'].map((name) => attribute(entry, name));
      return names.find(Boolean)?.trim() ?? '';
    });
}

/** What the file says of a field in a place. `text` is what stands there. */
export function fieldIn({ kind, control, column }: FormPlace, text: string): FillTarget['field'] {
  if (kind === 'box') return { type: 'checkbox' };
  if (column) return { type: describe(column).type ?? 'text' };
  const properties = first(control, 'sdtPr');
  const date = first(properties, 'date');
  if (date) {
    const dateStyle = isInWords(valOf(date, 'dateFormat') ?? '') ? 'words' : 'slash';
    return { type: 'dateTime', time: { ...defaultTime(), dateStyle } };
  }
  // Its prompt may be among the entries of a list.
  const prompt = first(properties, 'showingPlcHdr') ? text.trim() : '';
  const options = entriesOf(control).filter((entry) => entry !== '' && entry !== prompt);
  if (options.length === 0) return { type: 'text' };
  return { type: 'choice', options, allowsOther: Boolean(first(properties, 'comboBox')) };
}

/** What the text in each field or control is, from its first character to its last. */
export function rangesIn<Holder>(
  items: readonly CharacterItem[],
  holderOf: (item: CharacterItem) => Holder | undefined,
): Map<Holder, TextRange> {
  const ranges = new Map<Holder, TextRange>();
  for (const item of items) {
    const holder = item.text === '' ? undefined : holderOf(item);
    if (holder) ranges.set(holder, { start: ranges.get(holder)?.start ?? item.start, end: endOf(item) });
  }
  return ranges;
}

/** A control of rich text may hold any part of a document. It is a place only while it shows its prompt. */
function placeInControl(control: XmlElement, range: TextRange, text: string): FormPlace[] {
  const properties = first(control, 'sdtPr');
  const isPrompt = isOn(first(properties, 'showingPlcHdr'));
  const isList = Boolean(first(properties, 'dropDownList') ?? first(properties, 'comboBox'));
  const isLocked = /content/i.test(valOf(properties, 'lock') ?? '');
  const isEntered = isPrompt || isList || first(properties, 'text') || first(properties, 'date');
  const words = text.slice(range.start, range.end);
  const hasLabel = !isPrompt && /\p{L}:\s/u.test(words);
  if (isLocked || !isEntered || hasLabel || placeholdersIn(words).length > 0) return [];
  const isChosen = isList && entriesOf(control).includes(words.trim());
  const isAsking =
    (isPrompt && /\p{L}/u.test(words)) || PROMPT.test(words.normalize('NFC')) || (isList && !isChosen);
  const isCleared = isAsking || (!isList && isAnswer(words));
  return [{ ...range, kind: isList ? 'list' : 'text', control, isCleared, isPrompt: isAsking }];
}

/** What an earlier paper says, and no line to write on. */
export const isAnswer = (words: string) => /[\p{L}\p{N}]/u.test(words);

/** What makes a control (`w:sdtPr`) another one than that of rich text, which says nothing or `w:richText`. */
const OTHER_KINDS =
  /^(?:text|date|dropDownList|comboBox|checkbox|picture|group|equation|citation|bibliography|docPart\w+|repeating\w+)$/;
const MAX_RICH_ANSWER = 100;

/**
 * Rich text may be any part of a document, but a few words of it in the middle of a line may be an answer. They may as well be
 * words of the form, and stay without a value.
 */
function richAnswers(items: readonly CharacterItem[], text: string): FormPlace[] {
  const ranges = rangesIn(items, ({ control }) => control);
  return [...ranges].flatMap(([control, range]): FormPlace[] => {
    const properties = first(control, 'sdtPr');
    const words = text.slice(range.start, range.end);
    const isOther = elements(properties).some((node) => OTHER_KINDS.test(localName(node)));
    const isWhole = !isAnswer(text.slice(0, range.start) + text.slice(range.end));
    const isShort = isAnswer(words) && words.length <= MAX_RICH_ANSWER && !/\p{L}:\s|[.;]\s|\n/u.test(words);
    const isLocked = /content/i.test(valOf(properties, 'lock') ?? '');
    const holdsOthers = items.some(
      (item) =>
        (item.control !== control || item.field) && item.start >= range.start && item.start < range.end,
    );
    if (isOther || isWhole || !isShort || isLocked || holdsOthers) return [];
    if (isOn(first(properties, 'showingPlcHdr')) || placeholdersIn(words).length > 0) return [];
    return [{ ...range, kind: 'text', control }];
  });
}

/** The answers that were found to be places after all others had got their numbers. */
export function laterPlaces(items: readonly CharacterItem[], text: string): FormPlace[] {
  const found = [...mergePlaces(items), ...richAnswers(items, text)];
  return found.sort((one, other) => one.start - other.start);
}

/** What a mail merge puts into the text, from the first character to the last. */
export function mergePlaces(items: readonly CharacterItem[]): (FormPlace & { column: string })[] {
  const fieldOf = ({ field }: CharacterItem) =>
    [...withOuter(field)].find((own) => own.isClosed && mergedColumn(own) !== undefined);
  return Array.from(rangesIn(items, fieldOf), ([field, range]) => ({
    ...range,
    kind: 'text',
    control: field.node,
    isCleared: true,
    isPrompt: true,
    column: mergedColumn(field)!,
  }));
}

/** The text of an item as it looks. */
function seenIn({ node, run, text }: CharacterItem): string {
  if (isNamed(node, 'sym')) {
    const code = Number.parseInt(attribute(node, 'char') ?? '', 16);
    return signsOf(String.fromCharCode(code), attribute(node, 'font') ?? '');
  }
  const fonts = first(run, 'rPr', 'rFonts');
  return signsOf(text, attribute(fonts, 'ascii') ?? attribute(fonts, 'hAnsi') ?? '');
}

/** Boxes in a row hold the figures of one number: "Mã số thuế: □□□□□□□□□□", "□ □ □", "□□/□□/□□□□". */
function drawnBoxes(items: readonly CharacterItem[], text: string): FormPlace[] {
  const rows: FormPlace[][] = [];
  for (const item of items) {
    const control = first(item.control, 'sdtPr', 'checkbox') && item.control;
    for (const { 0: sign, index } of seenIn(item).matchAll(BOX)) {
      const start = item.start + index;
      const box: FormPlace = { kind: 'box', start, end: start + 1, control, isTicked: TICKED.test(sign) };
      const last = rows.at(-1)?.at(-1);
      const isNext = last && !control && !last.control && IN_ROW.test(text.slice(last.end, start));
      if (isNext) rows.at(-1)!.push(box);
      else rows.push([box]);
    }
  }
  return rows.flatMap((row) => {
    const [{ start }, { end }] = [row[0]!, row.at(-1)!];
    return row.length > 2 || end - start === 2 ? { kind: 'text', start, end, control: undefined } : row;
  });
}

function formFields(items: readonly CharacterItem[]): FormPlace[] {
  let at = 0;
  return items.flatMap(({ node, start, text }): FormPlace[] => {
    at += text.length;
    if (start >= 0) return [];
    const place = { start: at, end: at, shown: { start, end: start + FIELD_ROOM }, control: node };
    if (!first(node, 'ffData', 'checkBox'))
      return [{ ...place, kind: 'list', isCleared: true, isPrompt: true }];
    return [{ ...place, kind: 'box', isTicked: TICKED.test(choiceOf(node)!) }];
  });
}

/** Up to the next place or column, and not over the colon of a label. */
function wordsBehind(text: string, start: number, end: number): TextRange {
  const room = text.slice(start, end);
  const from = start + room.length - room.trimStart().length;
  return { start: from, end: from + room.trimStart().split(WORDS_END)[0]!.trimEnd().length };
}

/** Of "Có: □     Không: □" without the colon. */
function wordsAhead(text: string, start: number, end: number): TextRange {
  const room = text.slice(start, end).trimEnd().replace(/:$/, '').trimEnd();
  const words = room.split(WORDS_END).at(-1)!.trimStart();
  return { start: start + room.length - words.length, end: start + room.length };
}

/** Finds the words of each box: behind it in "Giới: □ Nam  □ Nữ", before it in "Nam □  Nữ □ Tuổi: ……". */
function nameBoxes(places: readonly FormPlace[], blanks: readonly TextRange[], text: string): void {
  const all: (TextRange | FormPlace)[] = [...places, ...blanks].sort((one, other) => one.start - other.start);
  const named = all.flatMap((place, index) =>
    'kind' in place && place.kind === 'box'
      ? {
          box: place,
          before: wordsAhead(text, all[index - 1]?.end ?? 0, place.start),
          behind: wordsBehind(text, place.end, all[index + 1]?.start ?? text.length),
        }
      : [],
  );
  const last = named.at(-1);
  if (!last) return;
  // Behind the last box may stand the label of the next blank, but "Khác: ……" is a choice.
  const { start, end } = last.behind;
  const isOther = /^khác/i.test(text.slice(start, end).normalize('NFC'));
  const isLabel = /^\s?:/.test(text.slice(end)) && !isOther;
  const [{ before: lead, behind: next }] = named as [(typeof named)[0]];
  // "Nam □  Nữ □ sinh ngày ……"
  const isSentence = SMALL.test(text.slice(start)) && !SMALL.test(text.slice(next.start));
  const isFollowed = /^\s{0,2}[\p{L}\p{N}]/u.test(text.slice(last.box.end)) && !isLabel && !isSentence;
  const hasCaption = ({ box }: { box: FormPlace }) => text.slice(0, box.start).trimEnd().endsWith(':');
  const isNamedAhead = lead.end > lead.start && (!hasCaption(named[0]!) || named.every(hasCaption));
  const areBefore = isNamedAhead && !isFollowed;
  for (const { box, before, behind } of named) {
    const words = areBefore ? before : behind;
    if (words.end > words.start) box.words = words;
  }
}

/** Those of a paragraph, in text order. `blanks` are its other places, and `around` is the control that it stands in. */
export function formPlaces(
  items: readonly CharacterItem[],
  text: string,
  blanks: readonly TextRange[],
  around: XmlElement | undefined,
): FormPlace[] {
  const controls = rangesIn(items, ({ control }) => control ?? around);
  const places = [
    ...[...controls].flatMap(([control, range]) => placeInControl(control, range, text)),
    ...drawnBoxes(items, text),
    ...formFields(items),
  ].sort((one, other) => one.start - other.start || one.end - other.end);
  const apart: FormPlace[] = [];
  for (const place of places) if (place.start >= (apart.at(-1)?.end ?? 0)) apart.push(place);
  nameBoxes(apart, blanks, text);
  return apart;
}
