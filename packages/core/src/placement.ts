import { BOXES, OPEN_BOXES, TICKED_BOXES } from './cell-content';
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
const SLOT = String.raw`(?:[\s.…_\d]|\[[.…_]+\])*`;

/** The date line of an official paper, with blanks or an earlier date: "ngày ... tháng ... năm 20..". */
export const DATE_PHRASE = new RegExp(
  `${DAY}${SLOT}${MONTH}${SLOT}${YEAR}(?:\\s*\\d{4}(?!\\d)|${SLOT})`,
  'i',
);

const DAY_TO_WRITE = new RegExp(`^(?:${DAY})?${SLOT}${MONTH}${SLOT}${YEAR}${SLOT}$`, 'i');
const WHOLE_DAY = /^[^\d.…_]*\d+[^\d.…_]+\d+[^\d.…_]+\d{4}\s*$/;

/** Whether a place is a day with blanks, "ngày … tháng … năm 20…", which stays for a pen when nothing is typed. */
export const isOpenDay = (place: string) => DAY_TO_WRITE.test(place) && !WHOLE_DAY.test(place);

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
/**
 * The point between a word and its blank is the word's: "1. ……", "TP. ……". Of nothing but dots, "1......", only the number
 * of a line and "www" have one; and "năm 20.…" none.
 */
const POINT_OF_WORD =
  /(?<=[\p{L}\p{M}\p{N})])(?<!(?<!\d)(?:19|20)\d?)\.(?:\s?(?=[…_])|\s(?=\.\.))|(?<=(?:^|\n)\s*\d{1,2}|\bwww)\.(?=\.)/uy;
const MAX_AFTER = 60;
/** "để ở……. Bên B đồng ý", but no label: "……. Nghề nghiệp: ……". */
const NEW_SENTENCE = /^\s\p{Lu}[\p{L}\p{M}]*(?: \p{Lu})? [\p{Ll}\p{M}]+,? [\p{Ll}\p{M}]+(?![^.…_]*:)/u;

/**
 * A blank's last point is a full stop only before a new sentence and in "./.", or where the blank is drawn as a line. In
 * "…….000 đồng" it is that of the thousands.
 */
function stopBehind(dots: string, after: string): number {
  const isStop =
    (dots.endsWith('….') && NEW_SENTENCE.test(after)) ||
    (/.\.$/.test(dots) && /^(?:\/\.(?!\s?[.…_]|\d)|000(?!\d))/.test(after));
  return isStop ? 1 : (/(?<=_)\s?\.$/.exec(dots)?.[0].length ?? 0);
}

/** What a value in a blank takes the place of: no full stops of the words around, but the brackets of "[……]". */
export function extentOf(text: string, { start, end }: TextRange): TextRange {
  if (text[start - 1] === '[' && text[end] === ']') return { start: start - 1, end: end + 1 };
  const first = text.startsWith('.…', start - 1) ? start - 1 : start;
  POINT_OF_WORD.lastIndex = first;
  return {
    start: first + (POINT_OF_WORD.exec(text)?.[0].length ?? 0),
    end: end - stopBehind(text.slice(start, end), text.slice(end, end + MAX_AFTER)),
  };
}

/** The places of a text that are meant to be written in, in its order. */
export function blanksIn(text: string): TextRange[] {
  const found = [...text.matchAll(DOTS), ...text.matchAll(OPEN_SPACE)].map(({ 0: match, index }) =>
    extentOf(text, { start: index, end: index + (match.trimEnd().length || match.length) }),
  );
  return found.sort((one, other) => one.start - other.start);
}

/** Behind a blank, a wide space or a figure another caption may begin: "Họ tên: ……  Tuổi: 60 Giới: Nam". */
const CAPTION = new RegExp(
  String.raw`(?:^|[.…_]|\s{2}|[\n\t])\s*(\(?${LABEL})|:\s*\d+\s+(?=(\p{L}+(?: \p{L}+)? ?:)(?!\d|//))`,
  'gu',
);

/** Where no colon names a blank, the words before it do: "từ ngày …… đến ngày ……". */
const WORDS_BEFORE = /(?<!\S)\(?\p{L}\S{0,8}(?: \S{1,9}){0,4}\s?$/u;

/** The captions of a text, each with its colon or the first dot of its blank; `end` is where the next one begins. */
export function captionsIn(text: string): (TextRange & { caption: string })[] {
  const found: { start: number; caption: string }[] = [];
  for (CAPTION.lastIndex = 0; ; ) {
    const match = CAPTION.exec(text);
    if (!match) break;
    const [all, words = match[2]!] = match;
    // "Ngày …/…/…… Phòng:" has two.
    const caption = words.slice(/^.*(?:…|[._]{2})\s*(?=\(?\p{L})/su.exec(words)?.[0].length);
    const start = match.index + all.length - (match[1] ? caption.length : 0);
    found.push({ start, caption });
    // The colon may be what the next one stands behind.
    CAPTION.lastIndex = start + caption.length - 1;
  }
  let from = 0;
  for (const { start, end } of blanksIn(text)) {
    const words = WORDS_BEFORE.exec(text.slice(from, start))?.[0];
    const isNamed = found.some((label) => label.start >= from && label.start < start);
    if (words && !isNamed && /[.…_]/.test(text[start]!)) {
      found.push({ start: start - words.length, caption: text.slice(start - words.length, start + 1) });
    }
    from = end;
  }
  found.sort((one, other) => one.start - other.start);
  return found.map(({ start, caption }, index) => ({
    start,
    caption,
    end: found[index + 1]?.start ?? text.length,
  }));
}

const DATE_PHRASES = new RegExp(DATE_PHRASE, 'gi');
const MAX_LEAD = 40;

/** The days of a text, from their day word on, each with the words up to it: "từ ngày", "đến ngày". */
export function daysIn(text: string): (TextRange & { lead: string; leadStart: number })[] {
  let leadStart = 0;
  return [...text.matchAll(DATE_PHRASES)].map(({ 0: phrase, index }) => {
    const start = index + /^\S+?(?=[\s.…_\d])/.exec(phrase)![0].length;
    const end = index + phrase.trimEnd().length;
    const lead = text.slice(leadStart, start).slice(-MAX_LEAD).trim();
    const day = { start, end, lead, leadStart };
    leadStart = end;
    return day;
  });
}

/** Behind one of several captions, else behind everything, so that no other one loses its value. */
function behindCaption(text: string, name: string): TextRange {
  const { length } = text;
  const { start, end } = captionsIn(text).find(({ caption }) => caption === name) ?? {
    start: length,
    end: length,
  };
  const place = behindLabel(text.slice(start, end).trimEnd()) ?? { start: 0, end: 0 };
  return { start: start + place.start, end: start + place.end };
}

/** "xem mặt sau..." is an earlier value without a blank. */
const TRAILS_OFF = /^[^.…_]*\p{L}(?:…|\.{3})\s*$/u;
/** "Nam □  Nữ □" is to be ticked, and no earlier value while the text has a blank. */
const TICKS = new RegExp(`[${BOXES}]`);
const ALL_OPEN = new RegExp(`^[^${TICKED_BOXES}]*[${OPEN_BOXES}][^${TICKED_BOXES}]*$`);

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
  // "(Bằng chữ: Hai triệu đồng)"
  const isEnclosed = /\([^()]*$/.test(text.slice(0, colon));
  const [closing = ''] = (isEnclosed && /\)[\s.;]*$/.exec(text.slice(colon + 1, end))) || [];
  return {
    start: Math.min(end, colon + 1 + /^\s*/.exec(rest)![0].length),
    end: end - closing.length,
  };
}

/*
 * A typed value stands in its place letter by letter: a doubled word is seen in the preview, a lost one isn't. Only the
 * rules below change anything, each beside its example. They read the value and the form's words next to it, with a line
 * break where the two meet.
 */

const MAX_READ = 60;
const meeting = (left: string, right: string) =>
  `${left.slice(-MAX_READ).split('\n').at(-1)}\n${right.slice(0, MAX_READ).split('\n', 1)[0]}`;
/** Accents may be characters of their own, and "m²" is "m2". */
const plain = (text: string) => text.normalize('NFC').replaceAll('²', '2').replaceAll('³', '3');

/** What the form says right before a value is written once: `typed` is left out. */
const SAID_BEFORE = [
  // "Công ty ……" with "Công ty An Phát"
  /(?<!\S)(?<said>\S+ (?:\S+ )*?\S*[\p{L})])\s*\n(?<typed>\k<said> )/iu,
  // "phòng ……" with "Phòng 2"; "ông ……" with "ông An", but not "thi công ……" with "công trình"
  /(?<!\S)(?<said>\p{L}+)\s*\n(?<typed>\k<said> )(?=\d)/iu,
  /(?<!\S)(?<said>[\p{L}/]*\p{Ll})\s*\n(?<typed>\k<said> )(?=\p{Lu})/u,
  // "UBND ……" with "UBND xã"
  /(?<!\S)(?<said>[A-ZĐ]{2,})\s*\n(?<typed>\k<said> )(?=\p{Lu}?\p{Ll})/u,
];

/** What the form begins, and the value says whole: `begun` gives way. */
const SAID_WHOLE = [
  // "PT……" with "PT0315", "TP.……" with "TP.HCM"
  /(?<!\S)(?<begun>[A-ZĐ]+)\n(?=\k<begun>\d)/u,
  /(?<!\S)(?<begun>[\wĐ/:.-]*[A-ZĐ][/:.-]+)\n(?=\k<begun>)/i,
  // "20……" with 2026, "202…" with 26, "sinh năm 19……" and "…/…/19……" with 2003
  /(?<!\d)(?<begun>(?:19|20)\d?)\n(?=\k<begun>)(?=\d{4}(?![\d.,]))/,
  /(?<!\d)20(?<begun>\d)\n(?=\k<begun>\d(?![\d.,]))/,
  /(?<=(?:năm|sinh|[/-])[\s:]*)(?<begun>(?:19|20)\d? ?)\n(?=(?:19|20)\d\d$)/iu,
  /(?<=năm 20)(?<begun> )\n(?=\d\d$)/i,
  // "09……" with 0912345678, 0382 123 456 or 0236 3888 999
  /(?<!\d)(?<begun>0(?:[1-9]\d*)?)\n(?=0(?:[ .-]?\d){9,11}(?!\d))/,
];
/** "“……”" with "“mua”" */
const ENCLOSED = /^(?:\(\n\(.*\)\n\)|“\n“.*”\n”|"\n".*"\n"|«\n«.*»\n»)/s;

const BLANK = String.raw`(?:(?:19|20)\d?)?(?:\t|(?:…|[._]\s?[._])(?:\s?(?!\./\.(?!\s?[.…_]))[.…_])*)`;
const DAY_OF = String.raw`(?:ngày|tháng|quý)(?: \p{L}+)?:? `;
const WORD_END = String.raw`(?![\p{L}\p{M}\p{N}])`;
/** Behind the words of a form that belong to another value. */
const OTHER_VALUE = '\ufffc';
/** No unit begins "ngày 12" and "đồng bào". */
const UNIT_END = String.raw`${WORD_END}(?!\s*\d|(?<=ngày)\s*(?:[…_{${OTHER_VALUE}]|\.\s?\.)|(?<=đồng) (?:bào|bộ|chí|hành|hồ|hương|loạt|nghiệp|phục|thời|ý)${WORD_END})`;

/** What a value says itself of the words and blanks behind it: `form` gives way. */
const SAID_BEHIND = [
  // "…/…/20…" with 12/5/2026, "…/…" with 120/80, "…/TTr-…" with 12/TTr-PNV, "……@……", "…x…" with "60 x 60"
  String.raw`\S(?<sign>[/:,@-]\S*?)\S+(?: \p{L}+)?\n(?<form>\k<sign>${BLANK})`,
  String.raw`\d ?(?<sign>[/xm]) ?\d+\n(?<form> ?\k<sign> ?${BLANK})`,
  // "…/…/20…" with 12-5-2026
  String.raw`\d(?:[/.-]| tháng )\d+(?:[/.-]| năm )(?<year>\d+)\n(?<form>[/-]${BLANK}[/-](?:${BLANK}|\k<year>))`,
  // "ngày … tháng … năm 20…" with 12/5/2026, but "lớp … tháng … năm 20…" with 6/1
  String.raw`${DAY_OF}\d+(?:[/.-]| tháng )0?(?<month>\d+)(?:\D+\d+)?\n(?<form>\s*tháng\s*(?:${BLANK}|0?\k<month>(?!\d)))`,
  String.raw`${DAY_OF}[\dIVX].*(?:[/.-]| tháng | năm )(?<year>\d+)\n(?<form>\s*năm\s*(?:${BLANK}|\k<year>(?!\d)|$))`,
  // "20… - 20…" with 2025-2026, but not "…… - ……" with the phone 0905-123-456
  String.raw`(?<![\d-])(?!0\d\d)[\d/:h]+ ?[–-] ?[\d/:h]+\n(?<form> ?[–-] ?${BLANK})`,
  // "… giờ … phút" and "…h…" with 8h30, "… giờ … phút, ngày …" with "8h30 ngày 5/3"
  String.raw`\d ?(?:[:hg]|giờ)[\s\d]*(?:phút)?\n(?<form>(?:[:hg]|\s*giờ\s*)${BLANK}(?:\s*phút)?|\s*(?:h|giờ)${UNIT_END})`,
  String.raw`\d ?(?:[:hg]|giờ).*\d/\d+\n(?<form>(?:[:hg]|\s*giờ\s*)${BLANK}(?:\s*phút)?[\s,]*ngày\s*${BLANK})`,
  // "…….000 đồng" with "500.000", but not with "1.000"
  String.raw`\d\d[.,]?000(?: ?(?:đ|vnđ|vnd|đồng))?\n(?<form>[ .]?000(?!\d))`,
  // "|__|__|" with "79"
  String.raw`\S{2}\n(?<form>(?:\|[_.…]+)+)(?=\|)`,
  // "......(1)......"
  String.raw`\n(?<form>\(\d{1,2}\)(?=[.…_])${BLANK})`,
  // "…… ngày" with "2 ngày"
  String.raw`[\p{N})] ?(?<unit>[\p{L}%°].*)\n(?<form>\s*\k<unit>)${UNIT_END}`,
  // "…… đồng" with "Ba triệu đồng" or "5.000đ"
  String.raw`(?:\d ?(?:đ|vnđ|vnd|đồng)|\p{L} đồng)(?<exactly> chẵn)?[.,;]?\n(?<form>\s*(?:đồng|đ|vnđ|vnd)(?:\k<exactly>)?)${UNIT_END}`,
  // "…/QĐ-UBND" with "12/QĐ-UBND"
  String.raw`(?<code>[/@-].*)\n(?<form>\k<code>)${WORD_END}`,
  // "……." with "Về quê."
  String.raw`(?<stop>\./\.|[.,;!?])\n(?<form>\k<stop>)`,
].map((rule) => new RegExp(rule, 'iu'));

/** No unit, but the next label: "Số ngày: …… Ngày bắt đầu: ……" with "3 ngày". */
const NEXT_WORDS = /^\s*\p{Lu}\p{Ll}+(?: \p{Ll}| ?:)/u;

/** How much of a text reads as `words` do, whose accents may be characters of their own there. */
function lengthOf(words: string, text: string): number {
  let { length } = words;
  while (length < text.length && plain(text.slice(0, length)) !== words) length += 1;
  return length;
}

/** The value as it stands among the form's words, and what it takes the place of: nothing from `limit` on. */
export function writtenAmong(text: string, place: TextRange, typed: string, limit = text.length) {
  let { start, end } = place;
  if (typed === '' || end - start === text.length) return { start, end, value: typed };
  if (ENCLOSED.test([text[start - 1], typed, text[end]].join('\n'))) {
    return { start: start - 1, end: end + 1, value: typed };
  }
  const entered = typed.normalize('NFC');
  const before = plain(text.slice(0, start));
  const meetings = [meeting(before, entered), meeting(before.toLowerCase(), entered)];
  const repeated = SAID_BEFORE.flatMap((rule) => meetings.map((both) => rule.exec(both)?.groups?.typed));
  const value = entered.slice(repeated.find(Boolean)?.length ?? 0);
  const begun = SAID_WHOLE.map((rule) => rule.exec(meeting(before, value))?.groups?.begun);
  start -= begun.find(Boolean)?.length ?? 0;

  // The words before it tell the day 6/1 from the class 6/1.
  const [lead = ''] = /\p{L}[\p{L}: ]*$/u.exec(before.slice(-MAX_READ)) ?? [];
  const left = plain(`${lead.trimEnd()} ${value}`);
  for (let form: string | undefined = ' '; form; ) {
    const after = text.slice(end, limit) + (limit < text.length ? OTHER_VALUE : '');
    const right = plain(after);
    if (NEXT_WORDS.test(right)) break;
    const both = meeting(left, right);
    form = SAID_BEHIND.map((rule) => rule.exec(both)?.groups?.form).find(Boolean);
    if (form) end += lengthOf(form, after);
  }
  return { start, end, value };
}

/** Figures, and the codes, sizes and units that stand close to them. */
const CLOSE = [
  // "+84……", "09……", "20……" with 26
  /(?:\+\d*|(?<!\d)0\d*)\n\d/,
  /(?<!\d)(?:(?:19|20)\n\d\d|(?:19|20)\d\n\d)(?=$| ?[/–-])/,
  // "…:30", "…,5", "…h30", "1m65", "3x4", "Ø16"
  /(?:[.…_][:,g]|[\d.…_][hm]|[^\p{L}\p{M}\s]x|[ØΦ])\n\d/u,
  // "10A2", "lớp 10" with "A2"
  /\d\p{Lu}\n\d\d?(?!\d)|\d\n[A-ZĐ]\d{0,2}(?![\p{L}\p{M}\d]|\.\d)/u,
  // "Số: PT0315", "Lớp K45", but "Bên A 50 %"
  /(?:(?:: ?|[/-])[A-ZĐ]{1,4}|(?<![Bb]ên) [A-ZĐ])\n\d{1,6}(?=$|[/-])/,
  // "5m²", "30.000đ", "8h…", "120x…"
  /\d\n(?:(?:[cdkm]?m[23]?|mmHg|k?g|m?l|ha|[hkpđ])(?![\p{L}\p{M}\d])|[hx](?=[\d.…_]))/u,
];
const isClose = (left: string, right: string) => CLOSE.some((pair) => pair.test(plain(meeting(left, right))));

/** What needs a space before the next word: all but opening signs, hyphens, slashes, the point of "TP." and the like. */
const ENDS_WORD = /[\p{L}\p{M}\p{N}:,;!?%)\]}…_]$|(?<!\p{Lu}\p{M}*|www)\.$|(?<![\s(]|^)["”’»]$/u;
const BEGINS_WORD = /^[^\S\n]*(?:[\p{L}\p{N}([{]|[“‘«][\p{L}\p{N}])/u;

/** Behind white space the next words keep their column, as far as the value leaves room. */
function trailerOf(blank: string, value: string, after: string): string {
  if (value === '' || !BEGINS_WORD.test(after)) return '';
  if (blank.trim() === '' && blank.includes('\t')) return '\t';
  if (/^\s/.test(after) || isClose(value, after)) return '';
  return blank.trim() === '' ? ' '.repeat(Math.max(1, blank.length - 2 * value.length)) : ' ';
}

/** A value in a blank of a text. From `limit` on the text belongs to other values. */
export function writtenInto(text: string, blank: TextRange, typed: string, limit?: number): InsertionRange {
  const { start, end, value } = writtenAmong(text, blank, typed.trim(), limit);
  const before = text.slice(0, start);
  return {
    start,
    end,
    gap: value !== '' && ENDS_WORD.test(before) && !isClose(before, value) ? ' ' : '',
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

/** What belongs to the caption or the day word of that name, or without one to the first label. */
function behindName(text: string, name: string, blanks?: TextRange[]): TextRange | undefined {
  const day = name && daysIn(text).find(({ start }) => text.slice(0, start).endsWith(name));
  return day || (/[:.…_]$/.test(name) ? behindCaption(text, name) : behindLabel(text, blanks));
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
      return { ...writtenAmong(text, { start, end: start + mark.length }, value), gap: '', trailer: '' };
    }
  }
  // A field that was moved away from its mark leaves the words of its new place.
  if (placement === 'after' || placement === 'placeholder')
    return { start: end, end, gap: value !== '' && /\S$/.test(text) ? ' ' : '', value, trailer: '' };

  const box = type === 'checkbox' ? text.search(TICKS) : -1;
  if (box >= 0) return { start: box, end: box + 1, gap: '', value, trailer: '' };

  const blank = placement === 'colon' && behindName(text, token, blanks);
  // Where nothing is typed, boxes stay to be ticked by hand, but not with the tick of an earlier paper.
  const { start, end: until } = blank || { start: 0, end };
  if (value === '' && ALL_OPEN.test(text.slice(start, until))) {
    return { start: end, end, gap: '', value, trailer: '' };
  }
  if (blank) return writtenInto(text, blank, value);
  // "Hà Nội, ngày ... tháng ... năm ..." keeps its place name.
  const phrase = type === 'dateTime' && time.dateStyle === 'words' ? DATE_PHRASE.exec(text) : null;
  if (!phrase) return { start: 0, end, gap: '', value, trailer: '' };
  const line = phrase[0].trimEnd();
  const range = { start: phrase.index, end: phrase.index + line.length };
  return {
    ...range,
    gap: '',
    value: casedLike(line, value),
    trailer: trailerOf(line, value, text.slice(range.end)),
  };
}
