import { markName } from '@qor/core/placeholders';
import { DEPARTMENT } from '@qor/core/report-suggestions';
import { normalizeSearchText } from '@qor/core/text';

/**
 * What the heading of a column or the name of a field says: a detail, and most often whose it is. Offices write both in many
 * ways, which are read as one.
 */
export interface Title {
  /** As they are written, and without accents. */
  letters: string;
  plain: string;
  /** Which of the usual details it is, or -1, and how close it comes to what forms ask. */
  usual: number;
  rank: number;
  /** What it says in words without accents, and what of that the usual detail doesn't. */
  said: string;
  further: string;
}

/**
 * Who may be meant by "Họ và tên", those first whom the others serve: where a list names both, it is about the customers,
 * and not about who looks after them.
 */
const ROLES = [
  'khách, khách hàng, khách thuê, khách mời, khách mua, khách trọ, hành khách, học sinh, thí sinh, võ sinh, thực tập sinh, nghiên cứu sinh, học viên, hội viên, sinh viên, ứng viên, đoàn viên, đảng viên, đội viên, thành viên, xã viên, tổ viên, cộng tác viên, vận động viên, tình nguyện viên, bệnh nhân, người bệnh, người học, người thuê, người vay, người mua, người dự thi, người dự tuyển, người tham gia, người tham dự, người tạm trú, người cao tuổi, người khuyết tật, trẻ, trẻ em, cháu, em, bé, cư dân, công dân, cử tri, cổ đông, đại biểu, bạn đọc, độc giả, cầu thủ',
  'nhân viên, người lao động, công nhân, công nhân viên, cán bộ nhân viên, cán bộ công nhân viên, công chức, viên chức',
  'cán bộ, giáo viên, giảng viên, lái xe, tài xế, chủ hộ, chủ nhà, chủ căn hộ, chủ trọ, chủ đất, chủ xe, chủ nuôi, chủ cơ sở, chủ cửa hàng',
].map((names) => normalizeSearchText(names).split(', '));
/** Others of whom lists say something. */
const OTHERS = normalizeSearchText(
  'phụ huynh, đại diện, thân nhân, bác sĩ, gia sư, giám thị, huấn luyện viên, kỹ thuật viên, hướng dẫn viên, tư vấn viên, cố vấn, quản lý, kế toán, thủ kho, thủ quỹ, giám đốc, phó giám đốc, hiệu trưởng, tổ trưởng, đội trưởng, nhóm trưởng, lớp trưởng, trưởng nhóm, trưởng đoàn, trưởng phòng, trưởng ban, trưởng khoa, trưởng thôn, trưởng xóm, trưởng bản, phó đoàn, bí thư, chủ tịch, bên a, bên b, bên mua, bên bán, bên thuê, bên cho thuê',
).split(', ');
const PEOPLE = [...ROLES.flat(), ...OTHERS];
/** "Nhân viên kinh doanh", but "Khách sạn" is nobody. */
const SOMEBODY = new RegExp(
  `^(?:${PEOPLE.join('|')}|tho|shipper|(?:(?:cha|bo|me|vo|chong|con)(?: |$))+)$|^(?:nguoi|${PEOPLE.filter((name) => name.includes(' ')).join('|')}) `,
);

/** Beside other words also those of two letters, which alone may be anything. */
const SHORTENED: Record<string, string> = {
  ...{ nv: 'nhan vien', hs: 'hoc sinh', sv: 'sinh vien', hv: 'hoc vien', kh: 'khach hang', bn: 'benh nhan' },
  ...{ gv: 'giao vien', ph: 'phu huynh', phhs: 'phu huynh', nld: 'nguoi lao dong', cbnv: 'can bo nhan vien' },
  ...{ gvcn: 'giao vien chu nhiem', nvkd: 'nhan vien kinh doanh', ctv: 'cong tac vien', sbd: 'so bao danh' },
  ...{ bs: 'bac si', tk: 'tai khoan' },
  ...{ msnv: 'ma nhan vien', mssv: 'ma sinh vien', mshs: 'ma hoc sinh', mshv: 'ma hoc vien' },
};
/** "Sinh ngày" and "Ngày, tháng, năm sinh" are "Ngày sinh". */
const SAME: readonly (readonly [RegExp, string])[] = [
  [/^(.+) (ngay|so)$/, '$2 $1'],
  [/^ngay thang nam /, 'ngay '],
  [/^ma so /, 'ma '],
  [/luong cb$/, 'luong co ban'],
];
/** "Ngày hết hạn" is "Hết hạn", "Số phòng" is "Phòng", and "Nơi ở hiện nay" is "Nơi ở". But "Số ngày" is no day. */
const NEEDLESS =
  /^ngay (?!sinh )(?=\S+ )|^so (?=(?:phong|ban|ghe|giuong|quay|lo|can ho|nha)$)|(?<=^\S+ \S+(?: \S+)?) (?:hien nay|hien tai|cong tac|lien he|lien lac)$/;

const NEUTRAL =
  'thongtin|canhan|rieng|chinhquyen|didong|dd|lienhe|lienlac|hien(?:tai|nay)|(?:noi)?(?:congtac|lamviec)|congviec|neuco|batbuoc|cua(?:anhchi|ban)|(?:ung|du)tuyen';

const anyOf = (words: readonly string[], times = '') => new RegExp(`^(?:${words.join('|')})${times}$`);

/**
 * How lists begin the headings of what forms ask of everybody, letters only, the closest first: "Đơn vị" may be the whole
 * factory. Then what they may go on with. Whatever else they say makes them those of something else, as in "Vị trí ngồi", or
 * of somebody else: "Email quản lý".
 */
const USUAL = (
  [
    [['ho(?:chudem)?(?:va)?ten(?!dem|lot)|(?:full|employee)name', '(?:ten|name)$']],
    [
      ['chuc(?:vu|danh)|position|jobtitle', 'vitri'],
      'chuc(?:vu|danh)|vitri|vieclam|nhiemvu|nghenghiep|chuyenmon|tuyendung|donvi|phongban|bophan|danggiu|damnhiem|moi|theohdld',
      'dang|doan(?:the)?|hoi|congdoan|chi(?:bo|doan|hoi)',
    ],
    [
      ['phong(?:ban|(?:congtac)?$)', `${DEPARTMENT}|dept$`, 'donvi(?:congtac)?$'],
      'phong|ban|bophan|khoa|donvi|name',
    ],
    [['(?:ten)?congty|company'], 'donvi|coquan|name'],
    [['(?:diachi)?email'], 'email|congty|congvu|coquan|noibo|(?:de)?nhan(?:thongbao|tin)|moi|address'],
    [
      ['(?:so)?dienthoai|so?dt|didong|phone|mobile|tel$'],
      'dienthoai|zalo|chinh(?:chu)?|dangdung|de(?=lienhe)|ban|coquan|moi|nha(?:rieng)?|number|\\d',
    ],
    [
      ['(?:so)?(?:(?:cmnd|cmt|hochieu)(?:so)?)*(?:cccd|cancuoc(?:congdan)?|(?:so)?dinhdanh)'],
      'cccd|cmnd|cmt|congdan|cancuoc|hochieu|so|moi|\\d',
    ],
    [
      ['stk|(?:so)?(?:taikhoan|tk(?=$|nganhang|nh))'],
      'nganhang|nh|chuyenkhoan|(?:de)?nhan(?:luong|tien)|luong|so|\\d',
    ],
    [['mst|ma(?:so)?thue'], 'tncn|doanhnghiep|dn|cty|congty|so'],
    [['(?:bien(?:so|kiemsoat)|bks)(?:xe)?'], 'xe(?:may)?|oto|dangky'],
  ] as const
).map(([beginnings, ...further]) => ({
  beginnings: beginnings.map((beginning) => new RegExp(`^(?:${beginning})`)),
  further:
    further.length > 0
      ? ['', ...further].map((_, index) => anyOf([NEUTRAL, ...further.slice(0, index)], '*'))
      : [...ROLES.map((names) => anyOf(names.map((name) => name.replaceAll(' ', '')))), /./],
}));
export const NAME = 0;
/** E-mails and telephones. */
const CONTACTS = [4, 5];
/** Posts, e-mails, telephones, identity cards and accounts. */
const PERSONAL = [1, 4, 5, 6, 7];

const SPEAKERS = /^(?:phu huynh|(?:nguoi )?(?:giam ho|dai dien|lien he)|cha|bo|me)(?= |$)/;
/** How letters address whoever gets them. */
const ADDRESSED = /^(?:(?:quy)?(?:ongba|ong|ba|anhchi|anh|chi|khach|vi)|cu|bac|co|chu|em|chau|ban|dongchi)$/;

export const GIVEN_NAME = 'ten';

function wordsOf(text: string): string {
  // "DT" is an area.
  const parts = text.replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ').replace(/(?<!\p{L})đt/iu, 'điện thoại');
  const words = normalizeSearchText(parts).match(/[\p{L}\d]+/gu) ?? [];
  const full = words.map((word) => (words.length > 1 || word.length > 2 ? SHORTENED[word] : null) ?? word);
  return SAME.reduce((said, [way, other]) => said.replace(way, other), full.join(' '));
}

export function titleOf(heading: string): Title {
  const [note = ''] = /\s*\([^)]*\)?\s*$/.exec(heading) ?? [];
  const text = heading.slice(0, heading.length - note.length);
  const letters = markName(text).replace(/[^\p{L}\d]/gu, '');
  const words = wordsOf(text);
  const title = { letters, plain: normalizeSearchText(letters), said: words.replace(NEEDLESS, ''), rank: 0 };

  const joined = words.replaceAll(' ', '');
  for (const [usual, { beginnings }] of USUAL.entries()) {
    const rank = beginnings.findIndex((beginning) => beginning.test(joined));
    if (rank < 0) continue;
    const rest = joined.slice(beginnings[rank]!.exec(joined)![0].length);
    const further = [...words.matchAll(/\S+/g)].map(({ index }) => words.slice(index));
    const own = further.find((end) => end.replaceAll(' ', '') === rest) ?? rest;
    // "Điện thoại (phụ huynh)"
    const whose = usual !== NAME && SOMEBODY.test(wordsOf(note)) ? ` ${wordsOf(note)}` : '';
    return { ...title, usual, rank, said: title.said + whose, further: (own + whose).trim() };
  }

  const named = words.replace(/^ten /, '');
  if (!SOMEBODY.test(named)) return { ...title, usual: -1, further: title.said.replace(/^ten /, '') };
  const isRole = ROLES.some((names) => names.includes(named));
  return { ...title, usual: NAME, rank: isRole ? 0 : Number.POSITIVE_INFINITY, further: named };
}

/** Of a field, which may also be called as a letter addresses whoever gets it. */
export function fieldTitleOf(name: string): Title {
  const title = titleOf(name);
  return ADDRESSED.test(title.plain) ? { ...title, usual: NAME, rank: 0, further: '' } : title;
}

/** A Vietnamese word without its accents is one syllable, which "class" and "name" are not. */
const SYLLABLE = /^(?:[cgknpt]h|ngh?|gi|qu|tr|[bcdghklmnprstvx])?[aeiouy]{1,3}(?:ch|n[gh]|[cmnpt])?$/;
const isEnglish = (text: string) =>
  text
    .toLowerCase()
    .split(/[^\p{L}]+/u)
    .some((word) => /^[a-z]+$/.test(word) && /[aeiou]/.test(word) && !SYLLABLE.test(word));

/** No heading is longer, but notes may be. */
const MOST_LETTERS = 200;

/** "Lớp / Class" may be found as either, also with a line for each. */
export function titlesOf(heading: string): Title[] {
  if (!heading || heading.length > MOST_LETTERS) return [];
  const halves = heading.split(/\/|\n(?=\p{Lu})/u);
  const isBilingual = halves.length === 2 && halves.filter(isEnglish).length === 1;
  return [heading, ...(isBilingual ? halves : [])].map(titleOf);
}

/** How close it comes to what forms ask who say nothing further. */
const closenessOf = ({ usual, further }: Title) =>
  USUAL[usual]?.further.findIndex((words) => words.test(further.replaceAll(' ', ''))) ?? -1;

export const isRole = (title: Title) => title.usual === NAME && closenessOf(title) in ROLES;

/** Whom "SĐT nhân viên" may name beside "Họ và tên": somebody else has a "SĐT giáo viên" or "SĐT chủ nhà". */
export const ANYBODY = ROLES.slice(0, 2).flat();

/**
 * Whether it names somebody who may have details of their own. "Tên" only serves to sort. Pupils are reached by the telephone
 * of their parents, and companies by that of whoever speaks for them.
 */
export const isSomebody = ({ usual, plain, further }: Title, isContact: boolean) =>
  usual === NAME && plain !== GIVEN_NAME && !(isContact && SPEAKERS.test(further));
export const isContact = ({ usual }: Title) => CONTACTS.includes(usual);
/** Whether such a detail stands right behind the name. "SĐT nhà" may stand anywhere. */
export const isPersonal = ({ usual, plain, further }: Title) =>
  (PERSONAL.includes(usual) && further === '') || /^(?:ngay|nam)sinh$/.test(plain);

/** "Tiền thuê" is no "Tiền thuế", but either may be written without accents. */
const areApart = (name: Title, heading: Title) =>
  name.plain === heading.plain && [name, heading].every(({ letters, plain }) => letters !== plain);

const initialsOf = (words: string) => words.replace(/\B\w| /g, '');
/** "Họ tên NB" are those of the "Người bệnh", and the "Nhân viên phụ trách" are "Nhân viên". */
const arePart = (people: string, others: string) =>
  others.startsWith(`${people} `) || initialsOf(people) === others;

const FARTHEST = 9;
/** More than those by which any usual detail begins. */
const MOST_RANKS = 3;

/** How far a heading is from the name of a field, or infinitely. `isMain` says that the whole form is about those people. */
export function distanceOf(name: Title, heading: Title, isMain = false): number {
  if (name.letters === heading.letters && name.further === heading.further) return 0;
  if (areApart(name, heading)) return Number.POSITIVE_INFINITY;
  if (name.said === heading.said) return 1;
  if (name.usual !== heading.usual) return Number.POSITIVE_INFINITY;
  if (name.further && name.further === heading.further) return 1;
  const [own, other] = [closenessOf(name), closenessOf(heading)];
  if (name.further) {
    if (name.usual === NAME && arePart(name.further, heading.further)) return FARTHEST;
    const isOpen = name.usual === NAME ? isMain : own === 0 && name.rank === heading.rank;
    if (!isOpen || (heading.further && other !== own)) return Number.POSITIVE_INFINITY;
  }
  if (!heading.further) return 2 + heading.rank;
  return other < 0 ? Number.POSITIVE_INFINITY : 2 + heading.rank + MOST_RANKS + other;
}
