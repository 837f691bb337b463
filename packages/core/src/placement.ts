import type { TemplateField } from './template-fields';

/* Where in a text a value goes, and how it keeps apart from the words that stay around it. */

/** A piece of a text; `end` is exclusive. */
export interface TextRange {
  start: number;
  end: number;
}

/** The characters from `start` to before `end` give way to the gap, the value and the trailer. */
export interface InsertionRange extends TextRange {
  gap: '' | ' ';
  /** As it is written here: "Ngày" keeps its capital, and "năm 20.." takes only the rest of 2026. */
  value: string;
  /** Keeps the value apart from the text behind it. */
  trailer: string;
}

/** Some Vietnamese keyboards write the accents as characters of their own. */
const DAY = 'ng(?:à|a\u0300)y';
const MONTH = 'th(?:á|a\u0301)ng';
const YEAR = 'n(?:ă|a\u0306)m';
const HOUR = 'gi(?:ờ|o\u031b\u0300)';
const MINUTE = 'ph(?:ú|u\u0301)t';
const SLOT = String.raw`(?:[\s.…_\d]|\[[.…_]+\])*`;

/** The date line of an official paper, with blanks or an earlier date: "ngày ... tháng ... năm 20..". */
export const DATE_PHRASE = new RegExp(
  `${DAY}${SLOT}${MONTH}${SLOT}${YEAR}(?:\\s*\\d{4}(?!\\d)|${SLOT})`,
  'i',
);

/** The blanks of one moment: "../../....", "... tháng ... năm 20..", "... giờ ... phút, ngày ...". */
const DAY_BLANKS = String.raw`(?:/${SLOT}/|-${SLOT}-|${MONTH}${SLOT}${YEAR})(?:\s*\d{4}(?!\d)|[\s\d]*[.…_]${SLOT}|\s*$)`;
const CLOCK_BLANKS = String.raw`(?::|h|${HOUR})\s*[.…_]${SLOT}(?:${MINUTE})?`;
const MOMENT_BLANKS = new RegExp(
  String.raw`${SLOT}(?:${DAY_BLANKS}|${CLOCK_BLANKS}(?:[\s,]*(?:${DAY})?${SLOT}${DAY_BLANKS})?)`,
  'iuy',
);
/** A time alone leaves the blanks of the day. */
const CLOCK = /^\d{1,2}\s*(?:[:h]|giờ)[\s\d]*(?:phút)?$/i;
const TIME_BLANKS = new RegExp(`${SLOT}${CLOCK_BLANKS}`, 'iuy');
const MOMENT = /\d\s*(?:[/:.h-]|giờ|tháng)\s*\d/i;

const LABEL = String.raw`\p{L}[^\s:]*(?: [^\s:]+){0,7} ?:(?!\d|//)`;
/** The colon of a label, not that of "8:30" or "https://". */
const COLON = /(?<!\d):(?!\/\/)|:(?!\d|\/\/)/g;
/** Where a label begins behind the value of another one. */
const NEXT_LABEL = new RegExp(String.raw`(?<!\s)(?:\s{2,}|[\n\t])(?=${LABEL})`, 'u');

/**
 * Dots, low lines and the boxes of a code, "|__|__|". Two dots only where no word touches them: "../../....", "tháng ..",
 * "năm 20..". A tab parts two blanks.
 */
const DOTS =
  /\|(?:[_.…]+\|){2,}|(?:[._…][^\S\t]?){3,}[._…]*|…[.…]*|_{2,}|(?<=\S\s|[/(-]|[.…][h:]|(?<!\d)(?:19|20)\d?)\.{2}|\.{2}(?=\/)/g;

const SPACES = String.raw`[^\S\n\t]`;
const TABS = String.raw`${SPACES}*\t[^\S\n]*`;
/**
 * White space that was left to be written in: behind a colon, where nothing, a sign or the next label follows, and inside
 * a sentence. Other text behind a colon is an earlier value, and a date line is one place.
 */
const OPEN_SPACE = new RegExp(
  [
    String.raw`(?<=:)(?:${SPACES}{3,}|${TABS})(?=$|[\n/)(%[]|${LABEL})`,
    String.raw`(?<=[:\p{Ll}]\p{M}*)(?:${SPACES}{5,}(?!${MONTH}|${YEAR})(?=\p{Ll}|[,;.)])|${TABS}(?=[,;]))`,
  ].join('|'),
  'gu',
);
/** Enough of the text before a blank to tell whose its first full stop is. */
const MAX_BEFORE = 20;
const MAX_AFTER = 60;
/** Dots behind these begin with their full stop. */
const LINE_NUMBER_OR_WWW = /(?:(?:^|\n)\s*\d{1,2}|\bwww)$/i;
const ABBREVIATION = /(?:^|[\s(])\p{Lu}{1,2}$/u;
const HEADING_NUMBER = /^\s*(?:Điều|Mục|Câu) \d{1,2}$/i;

/** How many characters at the start of a blank are the full stop of the words before it: "1. ……", "TP. ……", "Q.……". */
function stopBefore(before: string, dots: string): number {
  const [stop] = /^\.\s?(?=[._…])/.exec(dots) ?? [];
  if (!stop || !/[\p{L}\p{M}\p{N})]$/u.test(before)) return 0;
  const rest = dots.slice(stop.length);
  const isStop =
    LINE_NUMBER_OR_WWW.test(before) ||
    rest.startsWith('_') ||
    (stop === '.'
      ? rest.startsWith('…') && (ABBREVIATION.test(before) || HEADING_NUMBER.test(before))
      : /^(?:…|\.{2})/.test(rest));
  return isStop ? stop.length : 0;
}

/** Two words of a sentence that is no label. */
const NEXT_SENTENCE = /^\s\p{Lu}[\p{L}\p{M}]* [\p{Ll}\p{M}]+,? [\p{Ll}\p{M}]+(?![^.…_]*:)/u;

/** Behind dots only the full stop of "./.", with which letters end, and that before a sentence can be told from them. */
function stopBehind(dots: string, after: string): number {
  if (dots.endsWith('….') && NEXT_SENTENCE.test(after)) return 1;
  const [stop] = /(?<=_)\s?\.$/.exec(dots) ?? [];
  if (stop) return stop.length;
  return dots.length > 1 && dots.endsWith('.') && /^\/\.(?!\s?[.…_]|\d)/.test(after) ? 1 : 0;
}

/** What a value in a blank takes the place of: no full stops of the words around, but the brackets of "[……]". */
export function extentOf(text: string, { start, end }: TextRange): TextRange {
  if (text[start - 1] === '[' && text[end] === ']') return { start: start - 1, end: end + 1 };
  const dots = text.slice(start, end);
  const before = text.slice(Math.max(0, start - MAX_BEFORE), start);
  // Of ".…" the point is a dot too, but not behind a word.
  const isLed = dots.startsWith('…') && /(?:\s|(?<!\d)(?:19|20)\d?)\.$/.test(before);
  return {
    start: isLed ? start - 1 : start + stopBefore(before, dots),
    end: end - stopBehind(dots, text.slice(end, end + MAX_AFTER)),
  };
}

/** The places of a text that are meant to be written in, in its order. */
export function blanksIn(text: string): TextRange[] {
  const found = [...text.matchAll(DOTS), ...text.matchAll(OPEN_SPACE)].map(({ 0: match, index }) =>
    extentOf(text, { start: index, end: index + (match.trimEnd().length || match.length) }),
  );
  return found.sort((one, other) => one.start - other.start);
}

/** "xem mặt sau..." is an earlier value without a blank. */
const TRAILS_OFF = /^[^.…_]*\p{L}(?:…|\.{3})\s*$/u;
/** "Nam □  Nữ □" is to be ticked, and no earlier value while the text has a blank. */
const TICKS = /[□☐☑☒]/;

/**
 * Behind the first label: its blank, or else its earlier value, up to the next label. Where the text ends with its label,
 * "tại ……, chúng tôi gồm:", a blank before it, or else the end: "Bên A: Công ty An Phát, đại diện bởi ông:".
 */
export function behindLabel(text: string, blanks = blanksIn(text)): TextRange | undefined {
  const [colon, next = text.length] = [...text.matchAll(COLON)].map(({ index }) => index);
  if (colon === undefined) return blanks[0];
  const rest = text.slice(colon + 1);
  const nextLabel = NEXT_LABEL.exec(rest);
  const end = colon + 1 + (nextLabel?.index ?? rest.length);
  const limit = TICKS.test(rest) ? text.length : Math.max(next, end);
  const blank =
    blanks.find(({ start }) => start > colon && start < limit) ?? (rest.trim() ? undefined : blanks[0]);
  if (blank && !TRAILS_OFF.test(rest)) return blank;
  if (!nextLabel && rest.trimEnd().endsWith(':')) return { start: text.length, end: text.length };
  return { start: Math.min(end, colon + 1 + /^\s*/.exec(rest)![0].length), end };
}

/** The figures right before a blank, where its value goes on with them. */
const BEGUN_YEAR = /(?<!\d)((?:19|20)\d?)$/;
const YEAR_LENGTH = 4;
/** "sinh năm 19……" and "…/…/19……" give way to 2001. */
const WHOLE_YEAR = /^(?:19|20)\d{2}$/;
const CENTURY = new RegExp(String.raw`(?:${YEAR}|sinh|[.…_]\s?[/-])[\s:]*((?:19|20)\d?)$`, 'iu');
const YEAR_RANGE = /^\d{4}\s*[/–-]/;
/** How far around a blank its value may repeat the form's words. */
const MAX_REPEATED = 40;
const BEGUN_NUMBER = /(?<!\d)(0\d*)$/;
/** Phones and tax codes have ten digits, identity cards twelve. */
const WHOLE_NUMBER = /^(?:\d{10}|\d{12})$/;

/** Typed with the signs that the form has: "“mua”" into "“……”". */
const ENCLOSED = /^(?:\(\((.+)\)\)|““(.+)””|""(.+)""|««(.+)»»)$/s;
/** Typed with the form's unit, also by another name: "8%" into "……%", "5.000đ" into "…… đồng". */
const COUNTED_TWICE = [
  /^(\d[\d.,]*)\s?(%|\p{L}[\p{L}\p{M}/]*)\n\s*\2(?![\p{L}\p{M}\d])/iu,
  /^(\d[\d.,]*)\s?(?:đ|đồng|vnđ|vnd)\n\s*(?:đ|đồng|vnđ|vnd)(?![\p{L}\p{M}\d])/iu,
  /^(\d[\d.,]*)\s?(?:h|giờ)\n\s*(?:h|giờ)(?![\p{L}\p{M}\d])/iu,
];
/** Words that begin like the money before them. */
const NO_MONEY = /^\s*đồng (?:thời|ý)(?!\p{L})/u;
/** A sentence that was typed with its full stop doesn't get the form's too. */
const LAST_SIGNS = ['./.', '.', ',', ';'];
const MAX_WORDS = 6;

/** How much of a value repeats the words before its blank: "Công ty " behind "Công ty", "quý " behind "Quý". */
function repeatedWords(before: string, value: string): number {
  const words = before.slice(-MAX_REPEATED).normalize('NFC').trimEnd().split(/\s+/).slice(-MAX_WORDS);
  const phrases = words.map((_, index) => `${words.slice(index).join(' ')} `);
  const said = phrases.find(
    (phrase) =>
      /[\p{L})] $/u.test(phrase) &&
      !/^\p{Lu} $/u.test(phrase) &&
      (value.startsWith(phrase) || value.startsWith(phrase.toLowerCase())),
  );
  return said?.length ?? 0;
}

/**
 * What is still to be written between what the form has already: "Công ty ……", "“……”", "…… đồng", "năm 20..", "ĐT: 09……".
 */
function restOf(before: string, typed: string, after: string): string {
  const enclosed = ENCLOSED.exec(before.slice(-1) + typed + after.slice(0, 1));
  if (enclosed) return enclosed.slice(1).find(Boolean)!;
  const sign = LAST_SIGNS.find((sign) => typed.endsWith(sign) && after.startsWith(sign)) ?? '';
  const said = typed.slice(0, typed.length - sign.length);
  const counted = `${said}\n${after.slice(0, MAX_REPEATED).normalize('NFC').replace(NO_MONEY, '')}`;
  const value = COUNTED_TWICE.map((unit) => unit.exec(counted)?.[1]).find(Boolean) ?? said;
  const repeated = repeatedWords(before, value);
  if (repeated > 0) return value.slice(repeated);
  const [, year] = BEGUN_YEAR.exec(before) ?? [];
  if (year && /^\d{1,4}$/.test(value)) {
    const whole = year.slice(0, YEAR_LENGTH - value.length) + value;
    return whole.length === YEAR_LENGTH && whole.startsWith(year) ? whole.slice(year.length) : value;
  }
  if (year && value.startsWith(year) && YEAR_RANGE.test(value)) return value.slice(year.length);
  const [, begun] = BEGUN_NUMBER.exec(before) ?? [];
  const isWhole = begun && value.startsWith(begun) && WHOLE_NUMBER.test(value.replace(/[\s.-]/g, ''));
  return isWhole ? value.slice(begun.length) : value;
}

/** Whether a figure goes on with the one before its blank. */
function isJoined(before: string, value: string): boolean {
  const [, year] = BEGUN_YEAR.exec(before) ?? [];
  const [figures = ''] = /^\d+(?=$|\s*[/–-])/.exec(value) ?? [];
  if (year && year.length + figures.length === YEAR_LENGTH) return true;
  return BEGUN_NUMBER.test(before) || /\+\d+$/.test(before);
}

/** What needs a space before the next word: all but opening signs, hyphens, slashes, the point of "TP." and the like. */
const ENDS_WORD = /[\p{L}\p{M}\p{N}:,;!?%)\]}…_]$|(?<![\p{L}\p{M}])\.$|(?<![\s(]|^)["”’»]$/u;

function gapBetween(before: string, value: string): InsertionRange['gap'] {
  if (value === '' || !ENDS_WORD.test(before)) return '';
  if (/\d$/.test(before) && /^\d/.test(value)) return isJoined(before, value) ? '' : ' ';
  // Sizes: "3x..." and "Ø..."
  if (/(?:[^\p{L}\p{M}\s]x|[ØΦ])$/u.test(before) && /^\d/.test(value)) return '';
  // The minutes of "...:...", "...h..." and "...g...", the decimals of "...,...", the centimetres of "1m..." and "10A..."
  return /(?:[.…_][:,g]|[\d.…_]h|\d[mA-Z])$/.test(before) && /^\d{1,2}$/.test(value) ? '' : ' ';
}

/** The signs of units stay as close to their figures as the form has them: "……m²", "……đ", "…h…", "…x…". */
const UNIT = /^(?:[cdkm]?m[²³23]?|mmHg|k?g|m?l|ha|[hpđ])(?![\p{L}\p{M}\d])|^[hx](?=[\d.…_])/u;

const BEGINS_WORD = /^[^\S\n]*(?:[\p{L}\p{N}([{]|[“‘«][\p{L}\p{N}])/u;

/** Behind white space the next words keep their column, as far as the value leaves room. */
function trailerOf(blank: string, value: string, after: string): string {
  if (value === '' || !BEGINS_WORD.test(after)) return '';
  if (blank.trim() === '' && blank.includes('\t')) return '\t';
  if (/^\s/.test(after) || (/\d$/.test(value) && UNIT.test(after))) return '';
  return blank.trim() === '' ? ' '.repeat(Math.max(1, blank.length - 2 * value.length)) : ' ';
}

/** What may be said twice: the unit of a figure, the money of "một triệu đồng chẵn", the signs behind a number. */
const COUNTED = /^[\d.,\s–-]*\d\s*$/;
const MONEY = /^đồng$/;
const SIGNS = /^[/-]/;
/** The other blanks of "……/……", "20.. - 20.." and "……@……". */
const NEXT_PARTS = /^(?:\s*[/@–-]\s*(?:20\d?)?(?:…|[._]\s?[._])(?:[.…_]|\s(?=[._]))*)+/;
const signsOf = (text: string) => text.replace(/[^/@–-]/g, '').replaceAll('–', '-');
/** "03/5" doesn't say the year of "…/…/2026". */
const PRINTED_YEAR = new RegExp(String.raw`\s*(?:[/-]|${YEAR})\s*\d{4}$`, 'i');
const SAYS_YEAR = /\d{4}|([/-])\d+\1/;

/**
 * The end of what a value in a blank says itself, so that it doesn't stand there twice: the other blanks of a whole day or
 * time, the "/……" of "120/80", the "đồng" of "5.000 đồng", the "/QĐ-UBND" of "12/QĐ-UBND".
 */
function endOfRepeated(text: string, { start, end }: TextRange, value: string): number {
  if (MOMENT.test(value)) {
    const pattern = CLOCK.test(value) ? TIME_BLANKS : MOMENT_BLANKS;
    pattern.lastIndex = start;
    const blanks = pattern.exec(text)?.[0].trimEnd() ?? '';
    const { length } = SAYS_YEAR.test(value) ? blanks : blanks.replace(PRINTED_YEAR, '');
    if (start + length > end) return start + length;
  }
  const [parts = ''] = (/^\d|@/.test(value) && NEXT_PARTS.exec(text.slice(end))) || [];
  const [signs, formSigns] = [signsOf(value), signsOf(parts)];
  // One phone number with hyphens leaves the other blank of "…… - ……".
  const saysAll = formSigns.includes('-') ? signs === formSigns : signs.includes(formSigns);
  if (parts && saysAll) return end + parts.length;
  const said = value.replace(/ chẵn$/, '');
  const after = text.slice(end, end + MAX_REPEATED);
  if (NO_MONEY.test(after.normalize('NFC'))) return end;
  const from = after.length - after.trimStart().length;
  for (let to = after.length; to > from; to -= 1) {
    const words = after.slice(from, to);
    if (
      !said.endsWith(words.normalize('NFC')) ||
      /^\d/.test(words) ||
      /^[\p{L}\p{M}\p{N}]/u.test(after.slice(to))
    )
      continue;
    const rest = said.slice(0, -words.length);
    if (COUNTED.test(rest) || MONEY.test(words.normalize('NFC')) || (rest && SIGNS.test(words)))
      return end + to;
  }
  return end;
}

/** A value in a blank of a text. Alone, it takes nothing behind the blank with it. */
export function writtenInto(text: string, blank: TextRange, typed: string, isAlone = false): InsertionRange {
  const entered = typed.trim();
  const [, century = ''] = (WHOLE_YEAR.test(entered) && CENTURY.exec(text.slice(0, blank.start))) || [];
  const start = blank.start - (entered.startsWith(century) ? 0 : century.length);
  const before = text.slice(0, start);
  const value = restOf(before, entered, text.slice(blank.end));
  const end = isAlone ? blank.end : endOfRepeated(text, blank, value);
  return {
    start,
    end,
    gap: gapBetween(before, value),
    value,
    trailer: trailerOf(text.slice(start, end), value, text.slice(end)),
  };
}

/** "Ngày ... tháng ..." and "NGÀY ... THÁNG ..." keep their capitals. */
function casedLike(phrase: string, value: string): string {
  if (phrase === phrase.toUpperCase()) return value.toUpperCase();
  return /^\p{Lu}/u.test(phrase) ? value.charAt(0).toUpperCase() + value.slice(1) : value;
}

/**
 * Whether other words took the place of a field's mark, `text` being what stands there now. The mark still stands elsewhere
 * among the texts of the template when the field was moved.
 */
export function isMarkGone(
  { placement, token }: Pick<TemplateField, 'placement' | 'token'>,
  text: string,
  texts: Iterable<string>,
): boolean {
  const mark = `{{${token}}}`;
  if (placement !== 'placeholder' || text === '' || text.includes(mark)) return false;
  for (const other of texts) if (other.includes(mark)) return false;
  return true;
}

/** Where a value goes in the text that its place already has. Word draws blanks that can't be told from the text alone. */
export function insertionRange(
  { placement, type, time, token }: Pick<TemplateField, 'placement' | 'type' | 'time' | 'token'>,
  text: string,
  value: string,
  blanks?: TextRange[],
): InsertionRange {
  const end = text.length;
  if (placement === 'placeholder') {
    const mark = `{{${token}}}`;
    const start = text.indexOf(mark);
    if (start >= 0) {
      const markEnd = start + mark.length;
      // A mark that stands twice says the same both times.
      if (text.includes(mark, markEnd)) return { start, end: markEnd, gap: '', value, trailer: '' };
      const written = restOf(text.slice(0, start), value, text.slice(markEnd));
      const saidEnd = endOfRepeated(text, { start, end: markEnd }, written);
      return { start, end: saidEnd, gap: '', value: written, trailer: '' };
    }
  }
  // A field that was moved away from its mark leaves the words of its new place.
  if (placement === 'after' || placement === 'placeholder')
    return { start: end, end, gap: gapBetween(text, value), value, trailer: '' };

  const box = type === 'checkbox' ? text.search(TICKS) : -1;
  if (box >= 0) return { start: box, end: box + 1, gap: '', value, trailer: '' };

  const blank = placement === 'colon' && behindLabel(text, blanks);
  if (blank) return writtenInto(text, blank, value);
  // "Hà Nội, ngày ... tháng ... năm ..." keeps its place name.
  const phrase = type === 'dateTime' && time.dateStyle === 'words' ? DATE_PHRASE.exec(text) : null;
  if (!phrase) return { start: 0, end, gap: '', value, trailer: '' };
  const written = phrase[0].trimEnd();
  const range = { start: phrase.index, end: phrase.index + written.length };
  return {
    ...range,
    gap: '',
    value: casedLike(written, value),
    trailer: trailerOf(written, value, text.slice(range.end)),
  };
}
