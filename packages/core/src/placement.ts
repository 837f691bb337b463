import { endOfLast, GAP, nextCaption } from './captions';
import { BOXES } from './cell-content';
import { MAX_TOKEN_LENGTH } from './template-fields';

/*
 * Where in a text a value goes.
 *
 * A text is cut into places at its signs: blanks, days and colons. Between a colon and the next sign stands what an earlier
 * paper says, up to the caption of that sign. The words before a place are its caption, by which a field names it.
 *
 * So the file goes from the signs to the captions between them, to the places, to what a press means, and to the names by
 * which stored fields find their places again.
 */

/** A piece of a text; `end` is exclusive. */
export interface TextRange {
  start: number;
  end: number;
}

/** Some Vietnamese keyboards write the accents as characters of their own. */
const DAY = 'ng(?:à|a\u0300)y';
const MONTH = 'th(?:á|a\u0301)ng';
const YEAR = 'n(?:ă|a\u0306)m';
const SLOT = String.raw`(?:[\s.…_\d]|\[[.…_]+\])*`;

/** The date line of an official paper, with blanks or an earlier date: "ngày ... tháng ... năm 20..", no "ngày tháng năm sinh". */
export const DATE_PHRASE = new RegExp(
  `${DAY}(?!\\s?${MONTH}\\s?${YEAR})${SLOT}${MONTH}${SLOT}${YEAR}(?:\\s*\\d{4}|${SLOT})`,
  'i',
);

const DAY_TO_WRITE = new RegExp(`^(?:${DAY})?${SLOT}${MONTH}${SLOT}${YEAR}${SLOT}$`, 'i');
const WHOLE_DAY = /^[^\d.…_]*\d+[^\d.…_]+\d+[^\d.…_]+\d{4}\s*$/;

/** Whether a place is a day with blanks, "ngày … tháng … năm 20…", which stays for a pen when nothing is typed. */
export const isOpenDay = (place: string) => DAY_TO_WRITE.test(place) && !WHOLE_DAY.test(place);

const LABEL = String.raw`\p{L}[^\s:]*(?: [^\s:]+){0,7}:`;
/** The colon of a label, not that of "8:30" or "https://". */
const COLON = /:(?!\/\/|(?<=\d:)\d)/g;
/**
 * Dots, low lines and the boxes of a code, "|__|__|". Two dots only where no word touches them: "../../....", "tháng ..",
 * "năm 20..". A tab parts two blanks. Fields of Word documents store the number of their blank, so that no kind may go.
 */
const DOTS =
  /\|(?:[_.…]+\|){2,}|(?:[._…][^\S\t]?){3,}[._…]*|…[.…]*|_{2,}|(?<=\S\s|[/(-]|[.…][h:]|(?<!\d)(?:19|20)\d?)\.{2}|\.{2}(?=\/)/g;

const NEXT_LABEL = new RegExp(`^\\s*${LABEL}`, 'u');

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
 * of a line and "www" have one.
 */
const POINT_OF_WORD =
  /(?<=[\p{L}\p{M}\p{N})])\.(?:\s?(?=[…_])|\s(?=\.\.))|(?<=(?:^|\n)\s*\d{1,2}|\bwww)\.(?=\.)/uy;
const MAX_AFTER = 60;
/** "để ở……. Bên B đồng ý.", but no label and no other blank: "……. Nghề nghiệp: ……". */
const NEW_SENTENCE = /^\s\p{Lu}[^.…_:]*(?:$|\.(?![.…_]))/u;

/**
 * A blank's last point is a full stop only before a new sentence and in "./.", or where the blank is drawn as a line. In
 * "…….000 đồng" it is that of the thousands.
 */
function stopBehind(dots: string, after: string): number {
  const isStop =
    (dots.endsWith('….') && NEW_SENTENCE.test(after)) || /^(?:\/\.(?!\s?[.…_\d])|000(?!\d))/.test(after);
  return isStop ? 1 : (/(?<=_)\s?\.$/.exec(dots)?.[0].length ?? 0);
}

/** What a value in a blank takes the place of: no full stops of the words around, but the brackets of "[……]". */
export function extentOf(text: string, { start, end }: TextRange): TextRange {
  if (text[start - 1] === '[' && text[end] === ']') return { start: start - 1, end: end + 1 };
  POINT_OF_WORD.lastIndex = start;
  return {
    start: start + (POINT_OF_WORD.exec(text)?.[0].length ?? 0),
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

/** A place of a text where a value goes: the characters from `start` to before `end` give way. */
export interface Place extends TextRange {
  /** A blank, what an earlier paper says, the day on which the paper is written, another day, or the end behind a colon. */
  kind: 'blank' | 'value' | 'own day' | 'day' | 'end';
  /** Where its caption begins: whatever is pressed from there to `end` means this place. */
  from: number;
}

/** What in a text tells of places, such as a colon or dots. The end of the text is the last one. */
interface Sign extends TextRange {
  kind: 'colon' | Place['kind'];
}

/** As far before a place as its words are read, so that a text takes time in proportion to its length. */
const MAX_BEFORE = 200;
const wordsBefore = (text: string, end: number) => text.slice(Math.max(0, end - MAX_BEFORE), end);
const endsInColon = (words: string) => words.trimEnd().endsWith(':');
/** Whether a bracket is open at the end of some words: "5 đồng (Bằng chữ" */
const isEnclosed = (words: string) => words.lastIndexOf('(') > words.lastIndexOf(')');
/** Where the words begin behind an offset. */
const skipSpace = (text: string, from: number) => text.length - text.slice(from).trimStart().length;

const DAYS = new RegExp(String.raw`${DATE_PHRASE.source}|${DAY}\s\d\d?/\d\d?/\d{4}`, 'gi');
const WEEKDAY = String.raw`(?:thứ \p{L}+|chủ nhật)`;
/** The hour and the weekday, which give way with an earlier day: "14 giờ 00, ngày …", "9h00 Chủ nhật, ngày …". */
const HOUR = new RegExp(
  String.raw`(?:\d+ ?(?:giờ|[h:]) ?\d*(?: ?\p{L}+)?(?:,? ${WEEKDAY})?|${WEEKDAY})(?=,? $)`,
  'iu',
);
/** "Quyết định số 45/QĐ-UBND ngày …", "Số: 15/HĐ ngày …", "CCCD số: 048090001234 cấp ngày …" */
const NUMBER_WITH_DAY = /(?<=(?:số|CCCD|CMND):? )\S*\d\S*?(?=,? (?:(?:do .*)?cấp )?$)/i;
/** "Hôm nay, ngày …", "hôm nay, vào hồi … giờ … phút, ngày …" */
const TODAY = /hôm nay(?:[^:;]*(?:giờ|phút))?[^\p{L}]*$/iu;
/** Otherwise the paper's own day has its line for itself, or only the place before it: "Lập tại Hòa Minh, ngày …". */
const ALONE =
  /(?:^|\n|\t|\s\s)(?:[^\p{L}\d]*|\s*(?:\p{L}+ tại )?(?!Thứ |Chủ nhật)\p{Lu}\S*(?: [\p{Lu}\d–-]\S*)*,\s*)$/u;

function daysIn(text: string): Sign[] {
  return [...text.matchAll(DAYS)].flatMap(({ 0: match, index }): Sign[] => {
    const phrase = match.trimEnd();
    // The word "ngày" stays.
    const start = index + phrase.search(/[\s.…_\d]/);
    const end = index + phrase.length;
    const before = wordsBefore(text, index);
    const isAlone = ALONE.test(before) && /^[.,;)]?(?:\s*$|\n|\t|\s\s)/.test(text.slice(end));
    const isOwn = isAlone || TODAY.test(before);
    const day: Sign = { kind: isOwn ? 'own day' : 'day', start, end };
    if (isOpenDay(phrase)) return [day];
    const number = NUMBER_WITH_DAY.exec(before);
    const hour = HOUR.exec(before);
    // "Thời gian: 8 giờ 00, ngày …" and "Hạn nộp: trước ngày 15/10/2026" have no place but the whole value.
    const isInValue = !isOwn && !number && /:(?!\d)[^…_]*$/.test(before);
    if (isInValue && (hour || endsInColon(before) || !DATE_PHRASE.test(phrase))) return [];
    const other = number ?? hour;
    if (!other) return [day];
    const from = index - before.length + other.index;
    const isWhole = hour && !isOwn && before.endsWith(', ');
    const value: Sign = { kind: 'value', start: from, end: isWhole ? end : from + other[0].length };
    return isWhole ? [value] : [value, day];
  });
}

/** Words of a form that only begin what is to be written: "Công ty……", "PT……", "09……". */
const BEGINS_VALUE = String.raw`:\s*(?:[A-ZĐ]{2,4}|0\d{0,3}|(?:19|20)\d?)|(?<!\p{L})(?:[Cc]ông ty|[Tt]rường|[Pp]hòng|[Ss]ố|[Xx]ã|[Pp]hường|[Ôô]ng|[Bb]à|[Nn]gày|[Tt]ại|www)`;
/**
 * Others that touch the dots of a blank were typed over them: "Nguyễn Thị Hằng……", "……12/5 Lê Lợi……". Names and figures may
 * have a space before them.
 */
const TYPED_OVER = new RegExp(
  String.raw`:(?:\s*[.…_]{2,}(?=[\p{Lu}\d]))?(?:[^:.…_]|\.(?!\.))*[\p{L}\d](?<!${BEGINS_VALUE})(?: (?<=\p{Lu}\p{Ll}* \p{Lu}\p{Ll}* |\d\d ))?[.…_]{2,}`,
  'gu',
);

/** How the subject of a letter begins. */
export const SUBJECT = '(?:V/v|Về việc)';

/** What stands in place of a colon before an earlier value: the space behind its words. */
const WITHOUT_COLON = new RegExp(
  [
    // "1. Ông Trần Văn Nam - Chức vụ: …"
    String.raw`(?<=^[^\p{L}\n]*(?:Ông|Bà|Anh|Chị)) (?=\p{Lu}[^:\n]*:)`,
    // "1. Giấy A4     Số lượng: …"
    String.raw`(?<=^\s*(?:\d+[.)]|[-–+•])) (?=[^:\n]*:)(?=[^:]*?\S(?:\t|\s{3})\s*\p{L})`,
    // "cấp ngày 12/04/2021 tại Công an tỉnh Nghệ An"
    String.raw`(?<=cấp ngày \d\d?/\d\d?/\d{4},? (?:bởi|do|tại)) (?=\p{Lu}[^,;.:\n]{0,${MAX_BEFORE}}$)`,
    // "Năm học 2025 - 2026"
    String.raw`(?<=^\s*(?:Năm học|Niên khóa)) (?=\d{4}[\s\d–-]*$)`,
    // "Số: 15/UBND-VP\nV/v mua máy"
    String.raw`(?<=\n\s*${SUBJECT}) (?=\S)`,
    // "PHIẾU LƯƠNG THÁNG 10/2025"
    String.raw` (?=(?:\d\d?|[IVX]+)(?:(?:[/-]| NĂM )\d{4})?\s*$)(?<=^[^\p{Ll}\d:…_\n]*(?:THÁNG|QUÝ|TUẦN) )`,
  ].join('|'),
  'gmu',
);

/** Who stands in a list, and as what: "1. Ông Trần Văn Nam - Trưởng ban". */
const LISTED_PERSON =
  /(?<=^\s*(?:\d+[.)]|[-–+•])\s*(?:Ông|Bà|Anh|Chị) )\p{Lu}[^:\n–-]*(?= [–-] [^:\n]*$)|(?<=^\s*(?:\d+[.)]|[-–+•])\s*(?:Ông|Bà|Anh|Chị) [^:\n–-]* [–-] )[^\s:][^:\n]*?(?=[\s.,;]*$)/gmu;

/** Whether white space only parts an earlier value from the next caption: "tên: An      lớp: 5A". */
function isBetweenCaptions(text: string, start: number, end: number): boolean {
  const isValue = /:[^:…_\n]*[^:\s]$/.test(wordsBefore(text, start));
  return (
    isValue && text.slice(start, end).trim() === '' && NEXT_LABEL.test(text.slice(end, end + MAX_BEFORE))
  );
}

function signsIn(text: string, blanks: readonly TextRange[]): Sign[] {
  const find = (kind: Sign['kind'], pattern: RegExp) =>
    [...text.matchAll(pattern)].map(({ 0: { length }, index: start }) => ({
      kind,
      start,
      end: start + length,
    }));
  const typedOver = find('value', TYPED_OVER);
  const open = blanks.filter(
    ({ start, end }) =>
      !typedOver.some((value) => value.start < start && start < value.end) &&
      !isBetweenCaptions(text, start, end),
  );
  const signs: Sign[] = [
    ...daysIn(text),
    ...find('colon', COLON),
    ...find('colon', WITHOUT_COLON),
    ...find('value', LISTED_PERSON),
    ...open.map(({ start, end }) => ({ kind: 'blank' as const, start, end })),
  ];
  signs.sort((one, other) => one.start - other.start);
  // The blanks of a day, and the colon of its hour, are no places of their own.
  let taken = 0;
  const apart = signs.filter(({ start, end }) => {
    if (start < taken) return false;
    taken = end;
    return true;
  });
  return [...apart, { kind: 'end', start: text.length, end: text.length }];
}

/** Where the caption of the next sign begins behind an earlier value; undefined where that can't be told. */
function captionOfNext(text: string, own: string, colon: Sign, next: Sign): number | undefined {
  if (next.kind === 'end') return next.start;
  const words = text.slice(colon.end, next.start);
  // "1. Họ và tên: … 2. Giới tính: …"
  const [, number, sign] = /(?<!\S)(\d{1,2})([.)])\s[^\d.:]*$/.exec(wordsBefore(text, colon.start)) ?? [];
  const numbered = words.indexOf(` ${Number(number) + 1}${sign} `);
  if (numbered >= 0) return colon.end + numbered + 1;

  const last = wordsBefore(words, words.length);
  const found = next.kind === 'blank' ? undefined : nextCaption(last, own);
  // "Bên A: Công ty An Phát, đại diện bởi ông:" is one sentence.
  const isSentence =
    next.kind === 'colon' && text.slice(next.end).trim() === '' && /^\p{Ll}/u.test(last.slice(found));
  const start = found !== undefined && !isSentence ? found : endOfLast(GAP, last) || undefined;
  return start === undefined ? undefined : next.start - last.length + start;
}

/** "Nam □  Nữ □" is to be ticked. */
export const TICKS = new RegExp(`[${BOXES}]`);

export const NUMBER_WORD =
  '(?:không|một|mốt|hai|ba|bốn|tư|năm|lăm|sáu|bảy|bẩy|tám|chín|mười|mươi|chục|trăm|nghìn|ngàn|triệu|tỷ|tỉ|linh|lẻ)';
/** The wide gap before words that belong to no value, such as a motto. Boxes do. */
const NEXT_COLUMN = /(?<!\s)(?=\s*?(?:\t|[^\S\n]{3}))\s+(?=[\p{L}\p{N}(])/u;
/** An amount in words belongs to its figures. */
const SAID_AGAIN = new RegExp(String.raw`^\s+\(?${NUMBER_WORD} ${NUMBER_WORD} `, 'i');
/** What parts a value from the next caption: ". ", "; ", " - ", " (", "[2] ". */
const VALUE_END =
  /(?<=[^\s,;])(?:(?<=[\p{Ll}\p{M}]{2}|\d)\.(?=\s$))?[\s,;]*(?:(?:[-–+/|•(](?!$)|\[\d+\])\s*)?$/su;

/** The earlier value with which some words begin. */
function valueIn(words: string): string {
  const gap = words.search(NEXT_COLUMN);
  const isOwn = gap < 0 || (/^\d/.test(words) && SAID_AGAIN.test(words.slice(gap)));
  const own = isOwn ? words : words.slice(0, gap);
  return own.slice(0, own.search(VALUE_END));
}

/** Before "☐ Nam ☐ Nữ", but not before the box of "Nam □  Nữ □". */
function beforeBoxes(value: string): string {
  const box = value.search(TICKS);
  return box > 0 && !TICKS.test(value.trimEnd().at(-1)!) ? value.slice(0, box).trimEnd() : value;
}

const TIME = String.raw`(?:ngày|tuần|tháng|năm|giờ|phút|[hg]|sáng|trưa|chiều|tối|thứ \p{L}+|chủ nhật)`;
/** Nothing but a time: "trước ngày 15/11/2026", "8h00 thứ Hai, ngày 5/3" */
export const IS_TIME = new RegExp(
  String.raw`^(?=.*(?:\d\/\d|\d\s?${TIME}|${TIME}\s?\d))(?:[\d\s/:,()–-]|(?<!\p{L})(?:${TIME}|trước|sau|từ|đến|hết|đầu|giữa|cuối|chậm nhất|lúc|vào|khoảng)(?!\p{L}))+$`,
  'iu',
);
/** "Lý do xin nghỉ", but not "Lý do trả hồ sơ" or "Nội dung khiếu nại", whose requests are values themselves. */
const ASKS_FOR_REASON = /(?:lý do|lí do|nội dung|địa điểm)(?: (?:xin )?(?:nghỉ|vắng|họp)[^:]*)?\s*$/i;
/** The form goes on with "Đề nghị các phòng …", but "Đề nghị mua máy" is a reason itself. */
const REQUEST =
  /\.\s+(?=Kính |(?:Rất m|M)ong (?!nhà trường )|Đề nghị (?:các (?!em |gia đình |lớp |tổ )|quý|toàn thể|đồng chí|ông|bà|Ban )|Trân trọng |(?:\p{Lu}\p{Ll}* )?[Xx]in (?:hứa|cam|chân|trân))/u;

const HAS_TIME = /\d ?(?:[hg:/]|giờ)|(?:ngày|tháng|năm) \d/i;

/**
 * Without the sentences of the form that follow a value: "8h00 ngày 5/3. Đề nghị có mặt đúng giờ.", but not "Sáng 7h30 - 11h30.
 * Chiều 13h30 - 17h00."
 */
function beforeSentence(value: string, caption: string): string {
  const first = value.slice(0, value.search(/\.\s+\p{Lu}|$/u));
  if (IS_TIME.test(first) && !HAS_TIME.test(value.slice(first.length))) return first;
  return ASKS_FOR_REASON.test(caption) ? value.split(REQUEST, 1)[0]! : value;
}

const INSIDE = /^(?:[^()]|\([^()]*\))*(?=\))/;

/** What stands behind a colon. Without a kind it has no place; the words from `next` on belong to the next one. */
interface Found extends TextRange {
  kind?: Place['kind'];
  next: number;
}

/**
 * The earlier value between a colon and the next sign, or the end behind the last colon. The caption of the colon begins at
 * `caption`.
 */
function valueBehind(text: string, caption: number, colon: Sign, sign: Sign): Found | undefined {
  const words = text.slice(colon.end, sign.start);
  const isLast = sign.kind === 'end';
  const before = text.slice(caption, Math.min(colon.start, caption + MAX_BEFORE)).trimStart();
  const next = captionOfNext(text, before, colon, sign);
  if (next === undefined) {
    // Only its last word surely belongs to the next caption. "Thời gian: Sáng: 7h30" has nothing but captions.
    const isValue =
      /^\p{Ll}/u.test(before) ||
      /^\s*(?:\S+\s+){3}\S|^\P{Lu}*(?:\d|\p{Lu}.*\s\p{Lu}|\p{Lu}.*\d)/su.test(words);
    const last = words.search(/(?<!\S)\p{L}\S*\s*$|$/u);
    const end = colon.end + last;
    const isLost = sign.kind === 'colon' && !endsInColon(text) && isValue && words.slice(0, last).trim();
    return isLost ? { start: colon.end, end, next: end } : undefined;
  }
  const start = Math.min(skipSpace(text, colon.end), next);
  const value = beforeSentence(beforeBoxes(valueIn(text.slice(start, next))), before);
  if (!isLast && (value === '' || TICKS.test(value))) return undefined;
  // "(Bằng chữ: Hai triệu đồng), trả trước ngày …"
  const [inner = value] = (isEnclosed(wordsBefore(text, colon.start)) && INSIDE.exec(value)) || [];
  const end = start + inner.length;
  return { kind: value ? 'value' : 'end', start, end, next };
}

/**
 * What a caption with a colon doesn't hold: "Ông An - " of "Ông An - Chức vụ:", "Cho ông An, " of "Cho ông An, chức vụ:",
 * "Nghỉ 3 ngày, " of "Nghỉ 3 ngày, lý do:", and other columns. It keeps its own commas, "Ngày, tháng, năm sinh:".
 */
const BEFORE_CAPTION = new RegExp(
  String.raw`^.*(?:[^\s–-] [-–]\s|\p{Ll}{2}\.\s|\p{L} \p{Lu}\p{Ll}*,\s|\p{L}\s\d[^\d,:]*,\s|:\s*\n(?=.*:)|\n(?=\s*${SUBJECT}\s*$)|\S(?:\t|\s{3})\s*(?=\p{L})|\s(?=\([^()]*$))`,
  'su',
);
/** In a sentence only the last words are about its day or its end: "Xin nghỉ 3 ngày, từ ngày …" */
const BEFORE_CLAUSE =
  /^.*(?:(?<!^\s*\S*)[,;.)]\s|\p{L}\s(?!Đảng )\S*[\p{Lu}\d]\S*\s|\s(?=(?:\S+\s){8}\S+$))/su;

/** Where each character of a text stood before its accents, characters of their own, became part of their letters. */
export function typedOffsets(text: string): number[] {
  const letters = [...text.matchAll(/.\p{M}*/gsu)];
  const offsets = letters.flatMap(({ 0: letter, index }) =>
    Array(letter.normalize('NFC').length).fill(index),
  );
  return [...offsets, text.length];
}

/** The colon before a sentence with a day is a full stop: "Điều 5: Hợp đồng có hiệu lực đến hết ngày 31/12/2026." */
const CLAUSE =
  /:(?<=^\s*(?:Điều|Khoản) \d+:)(?=(?:[^:.…_\n]|:\d|\.(?!\.))*$)(?=(?:(?:(?! \p{Ll})[^\n])* \p{Ll}){5}[^\n]* ngày \d\d?(?:\/| tháng )\d)/gmu;
const hasClause = (text: string) => text.normalize('NFC').search(CLAUSE) >= 0;

/**
 * All places of a text, in its order. They never overlap, each begins with its caption, and whatever is in none of them stays
 * as it is. `blanks` are those of a Word document, which can't all be told from the text. Fields may have been stored when the
 * sentence of a clause was one value, `areClausesValues`.
 */
export function placesIn(text: string, blanks = blanksIn(text), areClausesValues = false): Place[] {
  const whole = text.normalize('NFC');
  if (whole.length !== text.length) {
    const typed = typedOffsets(text);
    const own = blanks.map(({ start, end }) => ({ start: typed.indexOf(start), end: typed.indexOf(end) }));
    return placesIn(whole, own, areClausesValues).map(({ kind, from, start, end }) => ({
      kind,
      from: typed[from]!,
      start: typed[start]!,
      end: typed[end]!,
    }));
  }
  if (!areClausesValues && hasClause(text)) return placesIn(text.replace(CLAUSE, '.'), blanks);
  const places: Place[] = [];
  /** Where the words begin that are no other place's. */
  let free = 0;
  const add = (kind: Place['kind'], { start, end }: TextRange) => {
    const first = Math.max(free, start - MAX_BEFORE);
    const words = text.slice(first, start);
    const isClause =
      kind === 'end' ? free > 0 : kind === 'day' && !endsInColon(words) && !isOpenDay(text.slice(start, end));
    const isOwn = kind === 'blank' || kind === 'own day';
    const others = isOwn ? 0 : ((isClause ? BEFORE_CLAUSE : BEFORE_CAPTION).exec(words)?.[0].length ?? 0);
    places.push({ kind, from: skipSpace(text, isOwn ? free : first + others), start, end });
  };
  const signs = signsIn(text, blanks);
  for (const [index, sign] of signs.entries()) {
    const before = signs[index - 1];
    const value = before?.kind === 'colon' ? valueBehind(text, free, before, sign) : undefined;
    if (value?.kind) add(value.kind, value);
    // "Thành phần: Tổng số: ……" has an outer caption.
    if (value?.kind || signs[index + 1]?.kind !== 'blank') free = value?.next ?? free;
    if (sign.kind === 'colon' || sign.kind === 'end') continue;
    add(sign.kind, sign);
    free = sign.end;
  }
  return places;
}

/** The place that is meant by whoever presses that character. Behind a blank nothing is lost, so words there mean it too. */
export function placeAt(places: readonly Place[], at: number): Place | undefined {
  const last = places.findLast(({ from }) => from <= at);
  const isOpen = last?.kind === 'blank' || last?.kind === 'end';
  return places.find(({ from, end }) => from <= at && at < end) ?? (isOpen ? last : undefined);
}

const MAX_SMALL_WORDS = 4;
const smallWordsIn = (text: string) => text.match(/(?<!\S)\p{Ll}/gu)?.length ?? 0;

/** A sentence about its paper and who signs it is the form's: "Quyết định này có hiệu lực kể từ ngày ký." */
const OF_FORM = /(?<!\p{L})(?:này|kính|(?:chúng )?tôi|(?:các|hai|mỗi) bên|cùng ngày)(?!\p{L})/iu;
const isFormSentence = (text: string) =>
  text.trimEnd().endsWith('.') && smallWordsIn(text) > MAX_SMALL_WORDS && OF_FORM.test(text);

/** A sentence of the paper, whose words a value would take away. "Trần Quốc Bảo" and "V/v mua máy" are values themselves. */
export function isSentence(text: string): boolean {
  const count = smallWordsIn(text);
  const isLong = count > MAX_SMALL_WORDS && !/^\s*(?:V\/v|Về việc)/i.test(text.normalize('NFC'));
  // "1. Ông Trần Văn Nam - Giám đốc", "Dear Ms. Hoa,"
  const isPart = /^\s*\d+[.)]\s|,\s*$/.test(text);
  return isLong || isPart || (count > 0 && /[.;:]\s*$/.test(text));
}

/**
 * Where in a text the meaning of a press changes: at its captions, and at words that belong to no place. Only a text that
 * gives way as a whole has a single one.
 */
export function pressStarts(text: string): number[] {
  const places = placesIn(text);
  const behind = places.flatMap(({ kind, end }, index) => {
    const length = text.slice(end, places[index + 1]?.from).search(/[\p{L}(]/u);
    return length < 0 || kind === 'blank' ? [] : end + length;
  });
  const stop = places.length === 0 && isFormSentence(text) ? [text.lastIndexOf('.')] : [];
  const starts = new Set([0, ...places.map(({ from }) => from), ...behind, ...stop]);
  return [...starts].sort((one, other) => one - other);
}

const ENDS_IN_DOTS = /[.…_]{2}$/;
/** "Năm sinh:2" is the second of that name, the mother's. */
const COUNTED = /\d+$/;

/** A place was once called "- Cháu:" where it is "Cháu:" now. */
const withoutDash = (caption: string) => caption.trim().replace(/^[-–+•]\s*/, '');
const captionOf = (text: string, { from, start }: Place) => withoutDash(text.slice(from, start));

/**
 * What a stored field fills where nobody can tell for sure that the value ends there: its figures, or all but the last two
 * words before the next colon, which are most captions.
 */
function valueWithoutPlace(text: string, caption: number, next: Place | undefined) {
  const start = skipSpace(text, caption);
  if (!next || next.from <= start || TICKS.test(text.slice(start, next.from))) return undefined;
  const [words = ''] = text.slice(start, next.start).split(COLON, 1);
  const [value = ''] = /^(?=\S*\d)\S+(?: \d\S*)*(?= )|^\S+(?: \S+)*(?= \S+ \S+\s*$)|^\S+/.exec(words) ?? [];
  return { kind: 'value' as const, start, end: Math.min(next.from, start + value.length) };
}

/**
 * The place behind a caption, or else behind everything, so that no other one loses its value. A field without a caption has
 * the first place behind a colon, but rather a blank than what an earlier paper says in the same column.
 */
export function placeNamed(
  text: string,
  caption: string,
  found: readonly Place[] = placesIn(text),
): Omit<Place, 'from'> | undefined {
  const isOfClause = /^(?:(?:Điều|Khoản) \d+:)?$/.test(caption) && hasClause(text);
  const places = isOfClause ? placesIn(text, undefined, true) : found;
  if (caption) {
    const words = caption.replace(COUNTED, '').replace(/\s*[.…_]$/, '');
    const count = Number(COUNTED.exec(caption)?.[0] ?? 1);
    const named = places.filter((place) => captionOf(text, place) === withoutDash(words))[count - 1];
    if (named) return named;
    // Behind names and commas captions once began with their last words: "ngày:" was "vào công đoàn ngày:".
    const longer = places.find((place) => {
      const whole = captionOf(text, place);
      const isBehindName = /\p{Lu}\S*\s+$/u.test(wordsBefore(text, place.from));
      return whole.endsWith(` ${words}`) && (isBehindName || whole.slice(0, -words.length).endsWith(', '));
    });
    const at = text.indexOf(words);
    const behind = at < 0 ? undefined : places.find(({ end }) => end >= at + words.length);
    const own = words.endsWith(':')
      ? (longer ?? valueWithoutPlace(text, at + words.length, behind))
      : undefined;
    return own ?? behind ?? { kind: 'end', start: text.length, end: text.length };
  }
  const colon = text.search(COLON);
  const open = places.filter(({ kind }) => !kind.endsWith('day'));
  const first = open.find(({ kind, start }) => kind !== 'end' && start > colon) ?? open[0];
  if (first?.kind !== 'value') return first;
  // "Khoản 1: Giá trị hợp đồng: 48.000.000 đồng" has captions alone before its value.
  const isCaption = /^\s*\p{Lu}[\p{Ll}\p{M}\s]*:/u.test(text.slice(colon + 1));
  const own = first === places[0] && !isCaption && valueWithoutPlace(text, colon + 1, first);
  if (own) return own;
  const column = text.slice(first.start).search(GAP);
  const isBeside = ({ kind, start }: Place) =>
    kind === 'blank' && start > colon && (column < 0 || start < first.start + column);
  return open.find(isBeside) ?? first;
}

const LINE_END = /\n|(?<!\s)(?:\s{2,}|\t)(?=\p{L}[^:\n]{0,200}?(?::|…|[._]{2}))|$/u;

/** A field that was stored without a caption takes all that an earlier paper says up to the end of its line or column. */
export function lineEnd(text: string, { kind, start, end }: Omit<Place, 'from'>): number {
  // "Lê Thị Hằng……" ends with its dots, and "(Bằng chữ: Hai triệu đồng)" with its bracket.
  const isWhole = ENDS_IN_DOTS.test(text.slice(start, end)) || text[end] === ')';
  if (kind !== 'value' || !endsInColon(wordsBefore(text, start)) || isWhole) return end;
  return Math.max(end, start + text.slice(start).search(LINE_END));
}

/** The captions by which fields may name a place, the one for a new field first. */
export function namesOf(text: string, place: Place): string[] {
  const { kind, from, start, end } = place;
  const places = placesIn(text);
  const words = text.slice(from, start).trim();
  const own = kind === 'blank' && !words.endsWith(':') ? words + text[start] : words;
  const like = places.filter((other) => captionOf(text, other) === captionOf(text, place));
  const count = like.findIndex((other) => other.start === start);
  const names = [own.slice(-MAX_TOKEN_LENGTH), `${own}${count + 1}`].filter(
    (name) => name.length <= MAX_TOKEN_LENGTH && placeNamed(text, name, places)?.start === start,
  );
  const first = placeNamed(text, '', places);
  // The day of a clause may be in a field that was stored for all of it.
  if (first && first.start < start && start < first.end && hasClause(text)) return [...names, ''];
  if (first?.start !== start) return names;
  // Without a caption it would take what the form says behind it.
  return lineEnd(text, first) === end ? ['', ...names] : [...names, ''];
}
