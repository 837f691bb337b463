import { markName } from '@qor/core/placeholders';
import { DEPARTMENT } from '@qor/core/report-suggestions';
import { normalizeSearchText } from '@qor/core/text';

/**
 * Reads what the heading of a column or the name of a field says: which detail, and whose. Offices shorten both as they like,
 * so they are compared word by word.
 */
export interface Title {
  /** Without a note such as "(đồng)". */
  text: string;
  letters: string;
  /** Without accents. */
  plain: string;
  words: readonly string[];
  /** Those that tell it from others. */
  core: readonly string[];
  /** Which of the usual details it begins like, how close that is, and what else it says: most often whose it is. */
  usual: number;
  rank: number;
  further: readonly string[];
}

/**
 * How lists begin the headings of what forms ask of everybody, letters only and without accents, the closest first: "Đơn vị"
 * may be the whole factory.
 */
const USUAL: readonly (readonly RegExp[])[] = [
  [/^(?:ho(?:chudem)?(?:va)?ten(?!dem|lot)|(?:full|employee)name|(?:ten|name)$)/],
  [/^(?:chuc(?:vu|danh)|position|jobtitle)/, /^vitri/],
  [/^phong(?:ban|(?:congtac)?$)/, new RegExp(`^(?:${DEPARTMENT}|dept$)`), /^donvi(?:congtac)?$/],
  [/^(?:(?:ten)?congty|company)/],
  [/^(?:diachi)?email/],
  [/^(?:(?:so)?dienthoai|so?dt|dt|didong|phone|mobile|tel$)/],
  [/^(?:so)?(?:(?:cmnd|cmt|hochieu)(?:so)?)*(?:cccd|cancuoc(?:congdan)?|(?:so)?dinhdanh)/],
  [/^(?:stk|(?:so)?(?:taikhoan|tk(?=$|nganhang|nh)))/],
  [/^(?:mst|masothue)/],
  [/^(?:bien(?:so|kiemsoat)|bks)(?:xe)?/],
];
export const NAME = 0;
export const FIRST_CONTACT = 4;
/** E-mails and telephones. */
export const CONTACTS = [4, 5];
const MOST_RANKS = 3;
/** Posts, e-mails, telephones and identity cards. */
const PERSONAL = [1, 4, 5, 6];
const NEUTRAL =
  'thongtin|canhan|chinhquyen|didong|dd|lienhe|lienlac|hien(?:tai|nay)|(?:noi)?(?:congtac|lamviec)|congviec|neuco|batbuoc|cua(?:anhchi|ban)';

/**
 * What such headings go on with, or stand below. Whatever else they say makes them those of something else, as in "Vị trí
 * ngồi", or of somebody else: "Email quản lý".
 */
const FURTHER: readonly RegExp[] = [
  '',
  'chuc(?:vu|danh)|vitri|vieclam|nhiemvu|nghenghiep|chuyenmon|(?:ung|du)tuyen|tuyendung|donvi|phongban|bophan|dang(?:giu)?|damnhiem|moi|doan(?:the)?|hoi|congdoan|chi(?:bo|doan|hoi)|theohdld',
  'phong|ban|bophan|khoa|donvi|name',
  'donvi|coquan|name',
  'email|congty|congvu|coquan|noibo|(?:de)?nhan(?:thongbao|tin)|moi|address',
  'dienthoai|zalo|chinh(?:chu)?|dangdung|de(?=lienhe)|ban|coquan|moi|nha(?:rieng)?|number|\\d',
  'cccd|cmnd|cmt|congdan|cancuoc|hochieu|so|moi|\\d',
  'nganhang|nh|chuyenkhoan|(?:de)?nhan(?:luong|tien)|luong|so|\\d',
  'tncn|doanhnghiep|dn|cty|congty|so',
  'xe(?:may)?|oto|dangky',
].map((words) => new RegExp(`^(?:${words}|${NEUTRAL})*$`));
/** A form that asks for "Điện thoại liên hệ" takes any, but one that asks for "Chức vụ mới" doesn't. */
const ANY = new RegExp(`^(?:(?:ung|du)tuyen|${NEUTRAL})*$`);

/** A Vietnamese word without its accents is one syllable, which "class" and "name" are not. */
const SYLLABLE = /^(?:[cgknpt]h|ngh?|gi|qu|tr|[bcdghklmnprstvx])?[aeiouy]{1,3}(?:ch|n[gh]|[cmnpt])?$/;

/**
 * Who may be meant by "Họ và tên", those first whom the others serve: where a list names both, it is about the customers,
 * and not about who looks after them.
 */
const ROLES = [
  'khách, khách hàng, khách thuê, khách mời, khách mua, khách trọ, hành khách, học sinh, thí sinh, võ sinh, thực tập sinh, nghiên cứu sinh, học viên, hội viên, sinh viên, ứng viên, đoàn viên, đảng viên, đội viên, thành viên, xã viên, tổ viên, cộng tác viên, vận động viên, tình nguyện viên, bệnh nhân, người bệnh, người học, người thuê, người vay, người mua, người dự thi, người dự tuyển, người tham gia, người tham dự, người tạm trú, người cao tuổi, người khuyết tật, trẻ, trẻ em, cháu, em, bé, cư dân, công dân, cử tri, cổ đông, đại biểu, bạn đọc, độc giả, cầu thủ',
  'nhân viên, người lao động, công nhân, công nhân viên, cán bộ, cán bộ nhân viên, cán bộ công nhân viên, công chức, viên chức',
  'giáo viên, giảng viên, lái xe, tài xế, chủ hộ, chủ nhà, chủ căn hộ, chủ trọ, chủ đất, chủ xe, chủ nuôi, chủ cơ sở, chủ cửa hàng',
];
/** Also by their initials. "Trẻ em" has none that are no word. */
const ROLE_OF = new Map(
  ROLES.flatMap((names, role) =>
    names.split(', ').flatMap((text) => {
      const name = normalizeSearchText(text);
      const initials = name.replace(/\B\w| /g, '');
      return [name, ...(initials.length > 1 && !SYLLABLE.test(initials) ? [initials] : [])].map(
        (own) => [own, role] as const,
      );
    }),
  ),
);
/** Others of whom lists and forms say something. */
const OTHERS =
  /^(?:nguoi|phu huynh|nhan vien|khach hang|can bo|hoc sinh|dai dien|than nhan|(?:huan luyen|ky thuat|huong dan) vien|bac si|gia su|giam thi|(?:truong|pho) doan|doi truong|ben (?:a|b|mua|ban|thue|cho thue))(?= |$)|^(?:(?:cha|bo|me|vo|chong|con) ?)+$/;
const SPEAKERS = /^(?:ph|phhs|phu huynh|(?:nguoi )?(?:giam ho|dai dien|lien he)|cha|bo|me)(?= |$)/;
/** How letters address whoever gets them. */
const ADDRESSED =
  /^(?:(?:quy )?(?:ong ba|ong|ba|anh chi|anh|chi|khach|vi)|cu|bac|co|chu|em|chau|ban|dong chi)$/;

export const GIVEN_NAME = 'ten';
/** "Họ và tên" and "Họ tên" are one, and so are "Ngày, tháng, năm sinh" and "Ngày sinh". Tones stand late here: "ngaỳ". */
const FILLER = /(?<=^h[ọo])v[àa](?=t[êe]n)|(?<=^nga[yỳ])th[áa]ngn[ăa]m(?=\p{L})/u;
/** "Sinh ngày", "CCCD số" */
const LATE_WORD = /^(.*\S)\s+(ngày|số)\s*:?$/iu;

const lettersOf = (text: string) => markName(text).replace(/[^\p{L}\d]/gu, '');
/** "Mã số" is "Mã", and "MSNV" so "MNV". */
const wordsOf = (text: string) =>
  normalizeSearchText(text)
    .replace(/\bma so\b/g, 'ma')
    .replace(/\bms(?=\w)/g, 'm')
    .split(/[^\p{L}\d]+/u)
    .filter(Boolean);

/** The last words, as many as make up some letters. */
function lastWords(words: readonly string[], letters: string): readonly string[] {
  let start = words.length;
  let rest = letters;
  while (rest && start > 0 && rest.endsWith(words[start - 1]!)) {
    start -= 1;
    rest = rest.slice(0, -words[start]!.length);
  }
  return rest ? [letters] : words.slice(start);
}

const roleOf = (people: readonly string[]) => ROLE_OF.get(people.join(' '));
export const isRole = (people: readonly string[]) => roleOf(people) !== undefined;
/** Whether such people are meant beside "Họ và tên": "SĐT nhân viên", but not "SĐT giáo viên" or "SĐT chủ nhà". */
export const isAnybody = (people: readonly string[]) => (roleOf(people) ?? ROLES.length) < ROLES.length - 1;

/**
 * What may be left out: "Ngày hết hạn" is "Hết hạn", "Số phòng" is "Phòng", and "Nơi ở hiện nay" is "Nơi ở". But "Ngày cấp" is
 * no "Cấp", nor "Số ngày" a day.
 */
const NEEDLESS =
  /^ngay (?=\S+ )|^so (?=(?:phong|ban|ghe|giuong|quay|lo|can ho|nha)$)|(?<=^\S+ \S+(?: \S+)?) (?:hien nay|hien tai|cong tac|lien he|lien lac|phu trach)$/;
export const coreOf = (words: readonly string[]) => {
  const text = words.join(' ');
  return NEEDLESS.test(text) ? text.replace(NEEDLESS, '').split(' ') : words;
};

export function titleOf(heading: string): Title {
  const [note = ''] = /\s*\([^)]*\)?\s*$/.exec(heading) ?? [];
  const text = heading.slice(0, heading.length - note.length).replace(LATE_WORD, '$2 $1');
  const letters = lettersOf(text).replace(FILLER, '');
  const plain = normalizeSearchText(letters);
  const words = wordsOf(text);
  const usual = USUAL.findIndex((beginnings) => beginnings.some((beginning) => beginning.test(plain)));
  const title = { text, letters, plain, words, core: coreOf(words), usual, rank: 0, further: words };
  if (usual < 0) {
    const named = words[0] === GIVEN_NAME ? words.slice(1) : words;
    // "HS" alone may be a factor.
    const isClear = named !== words || SYLLABLE.test(words[0] ?? '');
    const isPerson = (isClear && isRole(named)) || OTHERS.test(named.join(' '));
    return { ...title, words: named, core: coreOf(named), usual: isPerson ? NAME : usual, further: named };
  }
  const rank = USUAL[usual]!.findIndex((beginning) => beginning.test(plain));
  const more = plain.slice(USUAL[usual]![rank]!.exec(plain)![0].length);
  // "Điện thoại (phụ huynh)"
  const noted = usual < FIRST_CONTACT ? [] : wordsOf(note);
  return {
    ...title,
    words: [...words, ...noted],
    rank,
    further: [...lastWords(words, more), ...noted],
  };
}

/** Of a field, which may also be called as a letter addresses whoever gets it. */
export function fieldTitleOf(name: string): Title {
  const title = titleOf(name);
  return ADDRESSED.test(title.words.join(' ')) ? { ...title, usual: NAME, further: [] } : title;
}

const isEnglish = (text: string) =>
  text
    .toLowerCase()
    .split(/[^\p{L}]+/u)
    .some((word) => /^[a-z]+$/.test(word) && /[aeiou]/.test(word) && !SYLLABLE.test(word));

/** No heading is longer, but notes may be. */
const MOST_LETTERS = 200;

/** "Lớp / Class" may be found as either, also with a line for each. */
export function titlesOf(heading: string): Title[] {
  if (heading.length > MOST_LETTERS) return [];
  const halves = heading.split(/\/|\n(?=\p{Lu})/u);
  const isBilingual = halves.length === 2 && halves.filter(isEnglish).length === 1;
  return [heading, ...(isBilingual ? halves : [])].map(titleOf);
}

/** How many words "NV" stands for, or none. */
function shortened(short: string, words: readonly string[]): number {
  const isShort = short.length > 1 && short.length <= words.length && !SYLLABLE.test(short);
  return isShort && [...short].every((letter, index) => words[index]![0] === letter) ? short.length : 0;
}

/** Whether two texts say the same words, of which either may shorten some: "Mã NV" is "Mã nhân viên". */
function areSame(one: readonly string[], other: readonly string[]): boolean {
  if (one.length === 0 || other.length === 0) return one.length === other.length;
  if (one[0] === other[0]) return areSame(one.slice(1), other.slice(1));
  const [own, others] = [shortened(other[0]!, one), shortened(one[0]!, other)];
  return own + others > 0 && areSame(one.slice(own || 1), other.slice(others || 1));
}

/** Whether two texts mean the same people: "PHHS" and "phụ huynh", "đại diện" and "người đại diện". */
export function areSamePeople(one: readonly string[], other: readonly string[]): boolean {
  const [short, long] = one.length < other.length ? [one, other] : [other, one];
  const [first = ''] = short;
  if (areSame(short, long)) return true;
  if (long[0] === 'nguoi' && long.length > 2 && areSame(short, long.slice(1))) return true;
  const isLonger = short.length === 1 && first.length > long.length && !SYLLABLE.test(first);
  return isLonger && shortened(first.slice(0, long.length), long) > 0;
}

/** Whether the first say of the others only how these begin: "khách" of "khách hàng", "nhân viên" of "nhân viên bán hàng". */
export const areShorter = (short: readonly string[], long: readonly string[]) =>
  (short.length > 1 || short[0] === 'khach') &&
  long.some((_, index) => index > 0 && areSame(short, long.slice(0, index)));

/** Whether nothing that it says makes it the detail of something or somebody else. */
export const isPlain = ({ usual, further }: Title) => FURTHER[usual]?.test(further.join('')) === true;

/**
 * Whether it names somebody who may have details of their own. "Tên" only serves to sort. Pupils are reached by the telephone
 * of their parents, and companies by that of whoever speaks for them.
 */
export const isSomebody = ({ usual, plain, further }: Title, isContact: boolean) =>
  usual === NAME && plain !== GIVEN_NAME && !(isContact && SPEAKERS.test(further.join(' ')));

/** Whether such a detail stands right behind the name. "SĐT nhà" may stand anywhere. */
export const isPersonal = ({ usual, plain, further }: Title) =>
  (PERSONAL.includes(usual) && further.length === 0) || /^(?:ngay|nam)sinh$/.test(plain);

/** "TT" is no "Thành tiền", and "STT" no "Số tiền thuế". */
const isClear = ({ words }: Title) => words.length > 1 || !/^(?:..|stt)$/.test(words[0] ?? '');

const spellingOf = ({ text }: Title) =>
  new Map(text.split(/[^\p{L}\p{M}\d]+/u).map((word) => [normalizeSearchText(word), markName(word)]));

/** Whether a name and a heading say the same, with the same accents or with none. */
function areSameWords(name: Title, heading: Title): boolean {
  const said = heading.usual === NAME && name.usual !== NAME ? heading.further : heading.core;
  if (!isClear(name) || !isClear(heading) || !areSame(name.core, said)) return false;
  if ([name, heading].some(({ letters, plain }) => letters === plain)) return true;
  const spelling = spellingOf(heading);
  return [...spellingOf(name)].every(([plain, word]) => (spelling.get(plain) ?? word) === word);
}

/** Of those that "Họ và tên" may mean. */
const FARTHEST_PEOPLE = 6 + ROLES.length;

/** How far the heading of somebody's name is from "Họ và tên" on a form. */
function distanceOfPeople({ words, further }: Title): number {
  if (further.length === 0) return Number(words.join('') === GIVEN_NAME);
  const role = roleOf(further);
  if (role !== undefined) return 2 + role;
  // "Họ tên phụ huynh", "Nhân viên kinh doanh"
  const isName = further.length < words.length || isRole(further.slice(0, 2));
  return isName ? 2 + ROLES.length : Number.POSITIVE_INFINITY;
}

/**
 * How far a heading is from the name of a field, or infinitely. Either may be written without accents, but "Tiền thuê" is no
 * "Tiền thuế". `isMain` says that the field names those whom the whole form is about.
 */
export function distanceOf(name: Title, heading: Title, isMain = false): number {
  if (name.letters === heading.letters) return 1;
  if (name.plain === heading.plain && [name.letters, heading.letters].includes(name.plain)) return 2;
  if (areSameWords(name, heading)) return 3;
  if (name.usual === NAME && heading.usual === NAME) {
    const isNamed = name.further.length > 0;
    if (isNamed && areSamePeople(name.further, heading.further)) return 3;
    const role = roleOf(heading.further);
    const isMeant =
      isMain && (heading.further.length === 0 || (role !== undefined && role === roleOf(name.further)));
    if (isMeant || !isNamed) return 4 + distanceOfPeople(heading);
    const isPart = areShorter(name.further, heading.further) || areShorter(heading.further, name.further);
    return isPart ? FARTHEST_PEOPLE : Number.POSITIVE_INFINITY;
  }
  if (name.usual < 0 || name.usual !== heading.usual) return Number.POSITIVE_INFINITY;
  if (name.further.length > 0) {
    const isAny =
      ANY.test(name.further.join('')) && heading.further.length === 0 && name.rank === heading.rank;
    return isAny || areSamePeople(name.further, heading.further) ? 3 : Number.POSITIVE_INFINITY;
  }
  // "SĐT" is meant, and not "SĐT nhà" that stands before it.
  if (heading.further.length === 0) return 4 + heading.rank;
  if (ANY.test(heading.further.join(''))) return 4 + MOST_RANKS;
  return isPlain(heading) ? 5 + MOST_RANKS : Number.POSITIVE_INFINITY;
}
