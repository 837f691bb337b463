import { OPEN_BOXES, TICKED_BOXES } from './cell-content';
import {
  DATE_PHRASE,
  IS_TIME,
  lineEnd,
  NUMBER_WORD,
  type Place,
  placeNamed,
  placesIn,
  SUBJECT,
  type TextRange,
  TICKS,
} from './placement';
import type { TemplateField } from './template-fields';

/*
 * How a typed value joins the words around its place, and what gives way to it.
 *
 * It stands there letter by letter: a doubled word is seen in the preview, a lost one isn't. Only the rules below change
 * anything, each beside its example. They read the value and the form's words next to it, with a line break where the two
 * meet.
 */

/** The characters from `start` to before `end` give way to the gap, the value and the trailer. */
export interface InsertionRange extends TextRange {
  gap: '' | ' ';
  /** As it is written here: "Ngày" keeps its capital, and "năm 20.." takes only the rest of 2026. */
  value: string;
  /** Keeps the value apart from the text behind it. */
  trailer: string;
}

const wholeOf = ({ length }: string): TextRange => ({ start: 0, end: length });

const MAX_READ = 60;
const meeting = (left: string, right: string) =>
  `${left.slice(-MAX_READ).split('\n').at(-1)}\n${right.slice(0, MAX_READ).split('\n', 1)[0]}`;
/** Accents may be characters of their own, and "m²" is "m2". */
const plain = (text: string) => text.normalize('NFC').replaceAll('²', '2').replaceAll('³', '3');

/** What the form says right before a value is written once: `typed` is left out. */
const SAID_BEFORE = [
  // "V/v ……" with "V/v mua máy" or "Về việc mua máy"
  new RegExp(String.raw`(?<!\S)${SUBJECT}\s*\n(?<typed>${SUBJECT} )`, 'iu'),
  // "Công ty ……" with "Công ty An Phát"
  /(?<!\S)(?<said>\S+ (?:\S+ )*?\S*[\p{L})])\s*\n(?<typed>\k<said> )/iu,
  // "phòng ……" with "Phòng 2"; "ông ……" with "ông An", but not "thi công ……" with "công trình"
  /(?<!\S)(?<said>\p{L}+)\s*\n(?<typed>\k<said> )(?=\d)/iu,
  /(?<!\S)(?<said>[\p{L}/]*\p{Ll})\s*\n(?<typed>\k<said> )(?=\p{Lu})/u,
];

const HOURS = String.raw`(?:từ )?\d+ ?(?:[hg:]|giờ)(?:[\d\s:hg–-]|phút|đến|giờ)*`;

/** What the form begins, and the value says whole: `begun` gives way. */
const SAID_WHOLE = [
  // "7h30: ……" with "8h00: Họp", "Thứ hai: ……" with "Thứ ba: Họp"
  new RegExp(String.raw`(?<!\S)(?<begun>${HOURS}: ?)\n(?=${HOURS}: )`, 'iu'),
  /(?<!\S)(?<begun>(?<word>ngày|thứ|tiết|tuần) [^\s:]+: ?)\n(?=\k<word> [^\s:]+: )/iu,
  // "PT……" with "PT0315", "TP.……" with "TP.HCM", "UBND ……" with "UBND xã"
  /(?<!\S)(?<begun>(?:[A-ZĐ]{2,}|[^\s\d]*[/:.-]) ?)\n(?=\k<begun>)/u,
  // "20……" with 2026, "202…" with 26, "sinh năm 19……" and "…/…/19……" with 2003
  /(?<!\d)(?<begun>(?:19|20)\d?)\n(?=\k<begun>)(?=\d{4}(?![\d.,]))/,
  /(?<=(?<!\d)20)(?<begun>\d)\n(?=\k<begun>\d(?![\d.,]))/,
  /(?<=(?:năm|[/-])\s*)(?<begun>(?:19|20)\d? ?)\n(?=(?:19|20)\d\d$)/i,
  // "09……" with 0912345678, 0382 123 456 or 0236 3888 999
  /(?<!\d)(?<begun>0\d*)\n(?=0(?:[ .-]?\d){9,11}(?!\d))/,
];
/** "“……”" with "“mua”" */
const ENCLOSED = /^([("“])\n\1.*([)"”])\n\2/s;

const BLANK = String.raw`(?:(?:19|20)\d?)?(?:\t|(?:…|[._]\s?[._])(?:\s?(?!\./\.(?!\s?[.…_]))[.…_])*)`;
const DAY_OF = String.raw`(?:ngày|tháng|quý)(?: \p{L}+)?:? `;
const WORD_END = String.raw`(?![\p{L}\p{M}\p{N}])`;
/** Behind the words of a form that belong to another value. */
const OTHER_VALUE = '\ufffc';
/** No unit begins "ngày 12" and "đồng bào". */
const UNIT_END = String.raw`${WORD_END}(?!\s*\d|(?<=ngày)\s*(?:[…_{${OTHER_VALUE}]|\.\s?\.)|(?<=đồng) (?:bào|bộ|chí|hồ|phục|thời|ý)${WORD_END})`;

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
  // "…… đồng" with "Ba triệu đồng" or "5.000đ"
  String.raw`(?:\d ?(?:đ|vnđ|vnd|đồng)|\p{L} đồng)(?<exactly> chẵn)?[.,;]?\n(?<form>\s*(?:đồng|đ|vnđ|vnd)(?:\k<exactly>)?)${UNIT_END}`,
  // "…… ngày" with "2 ngày", "…/QĐ-UBND" with "12/QĐ-UBND"
  String.raw`[\p{N})] ?(?<unit>[\p{L}%°/].*)\n(?<form>\s*\k<unit>)${UNIT_END}`,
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

/** "…/…/……", but not behind "Số CCCD/Ngày cấp/Nơi cấp:" */
const DAY_OF_BLANKS = new RegExp(
  String.raw`(?<![.…_]|\/(?!tháng|năm)[^/:.…_]*:\s*)${BLANK}(?:\s?\/\s?${BLANK}){2}`,
  'gi',
);

export const isWholeDay = (typed: string) => /^\d\d?([/.-])\d\d?\1\d{4}$/.test(typed);

/** Where the three blanks of a day begin, which a whole day takes, whichever of them is its place. */
function dayAround(text: string, { start, end }: TextRange, typed: string): number {
  if (!isWholeDay(typed)) return start;
  const from = Math.max(0, start - MAX_READ);
  const days = text.slice(from, end + MAX_READ).matchAll(DAY_OF_BLANKS);
  const day = [...days].find((one) => from + one.index < start && end <= from + one.index + one[0].length);
  return day ? from + day.index : start;
}

/** The value as it stands among the form's words, and what it takes the place of. Those outside of `room` are of other values. */
export function writtenAmong(text: string, place: TextRange, typed: string, room = wholeOf(text)) {
  let { start, end } = place;
  if (typed === '' || end - start === text.length) return { start, end, value: typed };
  if (ENCLOSED.test([text[start - 1], typed, text[end]].join('\n'))) {
    return { start: start - 1, end: end + 1, value: typed };
  }
  const entered = typed.normalize('NFC');
  const day = dayAround(text, place, entered);
  if (day >= room.start) start = day;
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
    const after = text.slice(end, room.end) + (room.end < text.length ? OTHER_VALUE : '');
    const right = plain(after);
    if (NEXT_WORDS.test(right)) break;
    const both = meeting(left, right);
    form = SAID_BEHIND.map((rule) => rule.exec(both)?.groups?.form).find(Boolean);
    if (form) end += lengthOf(form, after);
  }
  return { start, end, value };
}

/** Figures stand close to what they belong to: "09……", "…:30", "…,5", "1m65", "3x4", "Ø16", "10A2", "Số: PT0315", "Lớp K45", … */
const CLOSE_BEHIND =
  /(?:\+\d*|(?<!\d)0\d*|[.…_][:,g]|[\d.…_][hm]|[^\p{L}\p{M}\s]x|[ØΦ]|\d\p{Lu}|(?:: ?|[/-])[A-ZĐ]{1,4}|(?<![Bb]ên) [A-ZĐ])\n\d|(?<!\d)(?:19|20)(?:\n\d|\d\n)\d(?=$| ?[/–-])|\d\n[A-ZĐ]\d/u;
/** … and before it: "9A", "5m²", "30.000đ", "8h…", "120x…" */
const CLOSE_BEFORE =
  /\d\n(?:(?:[A-ZĐ]\d?|[cdkm]?m[23]?|mmHg|k?g|m?l|ha|[hkpđ])(?![\p{L}\p{M}\d])|[hx](?=[\d.…_]))/u;

/** What needs a space before the next word: all but opening signs, hyphens, slashes, the point of "TP." and the like. */
const ENDS_WORD = /[\p{L}\p{M}\p{N}:,;!?%)\]}…_]$|(?<!\p{Lu}\p{M}*|www)\.$/u;
const BEGINS_WORD = /^[^\S\n]*[\p{L}\p{N}([{]/u;

/** Behind white space the next words keep their column, as far as the value leaves room. */
function trailerOf(blank: string, value: string, after: string): string {
  if (value === '' || !BEGINS_WORD.test(after)) return '';
  if (blank.trim() === '' && blank.includes('\t')) return '\t';
  if (after !== after.trimStart() || CLOSE_BEFORE.test(plain(meeting(value, after)))) return '';
  return blank.trim() === '' ? ' '.repeat(Math.max(1, blank.length - 2 * value.length)) : ' ';
}

/** A value in a blank of a text. */
export function writtenInto(text: string, blank: TextRange, typed: string, room?: TextRange): InsertionRange {
  const { start, end, value } = writtenAmong(text, blank, typed.trim(), room);
  const before = text.slice(0, start);
  return {
    start,
    end,
    gap:
      value !== '' && ENDS_WORD.test(before) && !CLOSE_BEHIND.test(plain(meeting(before, value))) ? ' ' : '',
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

/** A number of a person or an account takes its day, place or bank with it: those of somebody else would stay. */
const OF_PERSON = /^(?:0\d\d|\d{9})\d* /;
/** What says the figures again, without the unit: " (mười hai)| tháng", " đồng - năm trăm nghìn| đồng/lần", " bản / hai| bản" */
const IN_WORDS = new RegExp(
  String.raw`(?<!\s)\s*\(${NUMBER_WORD}(?!\p{L})[^()\d]*\)|^\s?(?<unit>\p{L}+(?: \p{L}+)?)(?:\s*[-–/=])?\s*(?:${NUMBER_WORD} )+?(?=(?:đồng|\k<unit>)(?!\p{L}))`,
  'iu',
);
/** "3 tỷ" keeps it with 4, but not with 4.000.000.000. */
const MULTIPLE = /[\d.]{4}\n\s?(?:nghìn|ngàn|triệu|tỷ)/;

/** Words, units and codes behind figures: " đồng", "/2026/QĐ-MA", but not the rest of "12|/5/2026", "7|B" or "1900| 1234" */
const OTHER_WORDS = /^(?:\s\D|[%‰°]|\p{Ll}|\p{Lu}{2}|[/-](?:20\d\d[/-])?\p{L}|\/20\d\d$)/u;
const DAY = String.raw`(?<![\d/])\d\d?/\d\d?(?:/\d{4})?(?![\d/])`;
const PERSON = String.raw`(?:[Aa]nh|[Cc]hị|[Ôô]ng|[Bb]à|[Cc]ô|[Tt]hầy|[Ee]m|[Đđ]\/c|[Đđ]ồng chí)(?: \p{Lu}\p{Ll}*)+`;
const PEOPLE = `${PERSON}(?:(?:,| và) ${PERSON})*`;
/** What was true of the old figures alone. */
const OF_OLD_FIGURES = new RegExp(
  [
    // " (từ 05/01/2026 đến 07/01/2026)", ", đến ngày 5/7/2028"
    String.raw`\((?=[^()]*${DAY})[^()]*\)|,(?=[^(),]*${DAY})[^(),]*`,
    // " (chị Hoa)"
    String.raw`\(${PEOPLE}\)`,
    // Behind a number of people, "01 (chị Hoa, có lý do)", but not "500.000 đồng (chị Hoa, có biên nhận)"
    String.raw`(?<=^(?:\s(?:người|em|học sinh))?\s*)\(${PEOPLE}, (?:có|không|nghỉ|ốm|bận|đi|xin)(?!\p{L})[^()\d]*\)`,
    // The dots of the blank that they were typed over
    String.raw`(?:\.{4,}|[…_]{2,})$`,
  ]
    .map((rule) => String.raw`(?<!\s)\s*(?:${rule})`)
    .join('|'),
  'gu',
);

/**
 * What of an earlier value stays where its figures are typed anew, alone or with their unit: all behind them but what says them
 * again or belongs to them.
 */
function restOf(value: string, typed: string): string {
  const [, number = '', unit = ''] = /^(\d[\d.,/]*)(.*)$/s.exec(typed.normalize('NFC')) ?? [];
  // "112/2026/HĐMB" with "5/2027", "120/80 mmHg" with "130/85"
  const count = number.split('/').length;
  const [figures = ''] = /^\d(?:[\d.,/]*\d)?/.exec(value.split('/').slice(0, count).join('/')) ?? [];
  if (!number || !figures || figures.split('/').length !== count || OF_PERSON.test(value)) return '';
  const words = value
    .slice(figures.length)
    .normalize('NFC')
    .replace(IN_WORDS, '')
    .replace(OF_OLD_FIGURES, '');
  const rest = words.slice(unit.length);
  if (!words.startsWith(unit) || (unit && /^[\p{L}\d]/u.test(rest))) return '';
  return OTHER_WORDS.test(words) && !MULTIPLE.test(`${number}\n${words}`) ? rest : '';
}

/** Several sentences, or a request: "Con ốm. Kính mong nhà trường cho phép.", but not "TP. Huế" */
const SAYS_MORE = /(?<!(?<!\S)(?:\p{Lu}{1,2}|T[hpsx]|Bs))\.\s+\p{Lu}|(?:[Kk]ính|[Rr]ất) mong|[Đđ]ề nghị/u;
/** The sentences that stand behind an earlier value, but no sign before the next caption. */
const SENTENCES = /^\.\s+\p{Lu}(?:[^:]|:\d)*[\p{L}\d)](?=[^\p{L}\d]*$)/u;

/**
 * The end of what stands behind an earlier value and the new one says itself: its sentences, where more than a time or a reason
 * was typed, and places that it names, such as "048090001234 cấp ngày … tại …".
 */
function endOfSaid(text: string, earlier: TextRange, value: string, places: readonly Place[], limit: number) {
  const wasTime = IS_TIME.test(text.slice(earlier.start, earlier.end));
  const saysMore = SAYS_MORE.test(value) || (value !== '' && wasTime && !IS_TIME.test(value));
  const next = places.find(({ from }) => from >= earlier.end)?.from ?? limit;
  const [sentences = ''] = (saysMore && SENTENCES.exec(text.slice(earlier.end, Math.min(limit, next)))) || [];
  let end = earlier.end + sentences.length;
  for (const place of places.filter(({ start }) => start >= earlier.end)) {
    const words = text.slice(end, place.start).trim();
    if (place.end > limit || !/\p{L}/u.test(words) || words.endsWith(':') || !value.includes(words)) break;
    end = place.end;
  }
  return end;
}

/** They end the line of an earlier value, "- Như Điều 3;", and would stand alone where nothing is typed. */
const LAST_SIGNS = /^ ?(?:[,;]+|\.(?![.…]))(?=\s{2}|[\n\t]|\s?$)|^\.\s(?=\p{Lu}[^:]*(?:\.|$))/u;

const ALL_OPEN = new RegExp(`^[^${TICKED_BOXES}]*[${OPEN_BOXES}][^${TICKED_BOXES}]*$`);

const HAS_SUBJECT = new RegExp(SUBJECT, 'iu');
/** "V/v" stays where only the subject is typed anew. "Về việc học phí, phụ huynh nộp tại văn phòng." is a sentence. */
const SUBJECT_WORDS = new RegExp(String.raw`^\s*${SUBJECT}\s+(?!.*, .*\.$)`, 'iu');

/** Where a value goes in the text that its place already has. Word draws blanks that can't be told from the text alone. */
export function insertionRange(
  {
    placement,
    type,
    time,
    token,
    isRepeated,
  }: Pick<TemplateField, 'placement' | 'type' | 'time' | 'token' | 'isRepeated'>,
  text: string,
  value: string,
  blanks?: TextRange[],
  room = wholeOf(text),
): InsertionRange {
  const end = text.length;
  const alone = { gap: '', value, trailer: '' } as const;
  const mark = `{{${token}}}`;
  const start = placement === 'placeholder' ? text.indexOf(mark) : -1;
  if (start >= 0) {
    return { ...alone, ...writtenAmong(text, { start, end: start + mark.length }, value) };
  }
  // A field that was moved away from its mark leaves the words of its new place.
  if (placement === 'after' || placement === 'placeholder') {
    return { ...alone, start: end, end, gap: value !== '' && text && text === text.trimEnd() ? ' ' : '' };
  }
  const box = type === 'checkbox' ? text.search(TICKS) : -1;
  if (box >= 0) return { ...alone, start: box, end: box + 1 };

  const places = placement === 'colon' ? placesIn(text, blanks) : [];
  const blank = placement === 'colon' && placeNamed(text, token, places);
  // Where nothing is typed, boxes stay to be ticked by hand, but not with the tick of an earlier paper.
  const place = blank || { start: 0, end };
  if (value === '' && ALL_OPEN.test(text.slice(place.start, place.end))) return { ...alone, start: end, end };
  if (blank) {
    const isWhole = token === '' && room.end === end;
    const range = { start: blank.start, end: isWhole ? lineEnd(text, blank) : blank.end };
    const isValue = blank.kind === 'value';
    if (isValue) range.end = endOfSaid(text, range, value, places, room.end);
    // Of the words behind an earlier value none belong to it: "Từ: 8h00 giờ ra: …"
    const next = range.end + text.slice(range.end).search(/[\p{L}\d]|$/u);
    const own = isValue ? { ...room, end: Math.min(room.end, next) } : room;
    const earlier = text.slice(range.start, range.end);
    const rest = restOf(earlier, value.trim());
    // In "5.000 đồng/giờ (năm nghìn đồng)" other words stand behind it.
    if (!earlier.endsWith(rest)) return writtenInto(text, range, value.trim() + rest, own);
    range.end -= rest.length;
    if (value === '' && isValue) range.end += LAST_SIGNS.exec(text.slice(range.end))?.[0].length ?? 0;
    return writtenInto(text, range, value, own);
  }
  // "Hà Nội, ngày ... tháng ... năm ..." keeps its place name.
  const phrase = type === 'dateTime' && time.dateStyle === 'words' ? DATE_PHRASE.exec(text) : null;
  if (!phrase) {
    const keepsSubject = value !== '' && !isRepeated && !HAS_SUBJECT.test(plain(value));
    const [kept = ''] = (keepsSubject && SUBJECT_WORDS.exec(plain(text))) || [];
    return { ...alone, start: lengthOf(kept, text), end };
  }
  const line = phrase[0].trimEnd();
  const range = { start: phrase.index, end: phrase.index + line.length };
  return {
    ...range,
    gap: '',
    value: casedLike(line, value),
    trailer: trailerOf(line, value, text.slice(range.end)),
  };
}
