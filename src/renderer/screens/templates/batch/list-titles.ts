import { markName } from '@qor/core/placeholders';
import { DEPARTMENT } from '@qor/core/report-suggestions';
import { normalizeSearchText } from '@qor/core/text';

/**
 * What the heading of a column or the name of a field says: a detail, and most often whose it is. Offices write both in many
 * ways, which are read as one.
 */
export interface Title {
  /** Without a note such as "(đồng)". */
  text: string;
  /** Which of the usual details it is, and how close it comes to what forms ask. */
  detail: Detail | undefined;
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
  'khách|khách hàng|khách thuê|khách mời|khách mua|khách trọ|hành khách|học sinh|thí sinh|võ sinh|thực tập sinh|nghiên cứu sinh|học viên|hội viên|sinh viên|ứng viên|đoàn viên|đảng viên|đội viên|thành viên|xã viên|tổ viên|cộng tác viên|vận động viên|tình nguyện viên|bệnh nhân|người bệnh|người học|người thuê|người vay|người mua|người dự thi|người dự tuyển|người tham gia|người tham dự|người tạm trú|người cao tuổi|người khuyết tật|trẻ|trẻ em|cháu|em|bé|cư dân|công dân|cử tri|cổ đông|đại biểu|bạn đọc|độc giả|cầu thủ',
  'nhân viên|người lao động|công nhân|công nhân viên|cán bộ nhân viên|cán bộ công nhân viên|công chức|viên chức',
  'cán bộ|giáo viên|giảng viên|lái xe|tài xế|chủ hộ|chủ nhà|chủ căn hộ|chủ trọ|chủ đất|chủ xe|chủ nuôi|chủ cơ sở|chủ cửa hàng',
].map(normalizeSearchText);
/** Others of whom lists say something. */
const OTHERS = normalizeSearchText(
  'sale|sales|cha|bố|mẹ|cha mẹ|bố mẹ|vợ|chồng|vợ chồng|con|phụ huynh|thân nhân|đại diện|bác sĩ|gia sư|giám thị|thợ|shipper|huấn luyện viên|kỹ thuật viên|hướng dẫn viên|tư vấn viên|cố vấn|quản lý|kế toán|thủ kho|thủ quỹ|giám đốc|phó giám đốc|hiệu trưởng|tổ trưởng|đội trưởng|nhóm trưởng|lớp trưởng|trưởng nhóm|trưởng đoàn|trưởng phòng|trưởng ban|trưởng khoa|trưởng thôn|trưởng xóm|trưởng bản|phó đoàn|bí thư|chủ tịch',
);
const PEOPLE = [...ROLES, OTHERS].join('|');
/** "Nhân viên kinh doanh" is somebody, but not "Khách sạn". */
const SOMEBODY = new RegExp(`^(?:${PEOPLE})$|^(?:nguoi|ben|${PEOPLE.replace(/(?<=^|\|)\w+\|/g, '')}) `);

const NEUTRAL =
  'thông tin|cá nhân|riêng|chính quyền|di động|dd|liên hệ|liên lạc|hiện tại|hiện nay|nơi|công tác|làm việc|công việc|nếu có|bắt buộc|của anh chị|của bạn|ứng tuyển|dự tuyển';

interface Detail {
  /** How lists begin its headings, the closest first: "Đơn vị" may be the whole factory. */
  beginnings: readonly RegExp[];
  /**
   * What these may go on with, the closest first. Whatever else they say makes them those of something else, as in "Vị trí
   * ngồi", or of somebody else: "Email quản lý".
   */
  further: readonly RegExp[];
}

/** Marks such as {{hoten}} have no spaces. */
const patternOf = (words: string) => normalizeSearchText(words).replaceAll(' ', ' ?');

const detailOf = (beginnings: string[], ...further: string[]): Detail => ({
  beginnings: beginnings.map((words) => new RegExp(`^(?:${patternOf(words)})`)),
  further: further.map((_, index) => {
    const words = further.slice(0, index + 1).join('|');
    return new RegExp(`^(?:(?:${patternOf(words)}) ?){0,6}$`);
  }),
});
const usual = (beginnings: string[], ...further: string[]) => detailOf(beginnings, NEUTRAL, ...further);

export const NAME = detailOf(
  ['họ (?:chữ đệm )?(?:và )?tên(?! đệm| lót)|full name|employee name', '(?:tên|name)$'],
  ...ROLES,
  '(?!(?:người|cha|ba|bố|mẹ|vợ|chồng|con|thân nhân|quản lý)\\b).+',
  '.*',
);
const CONTACTS = [
  usual(['(?:địa chỉ )?e ?mail'], 'email|công ty|công vụ|cơ quan|nội bộ|để|nhận|thông báo|tin|mới|address'),
  usual(
    ['(?:số )?điện thoại|so? ?dt|di động|phone|mobile|tel$'],
    'điện thoại|zalo|chính|chính chủ|đang dùng|để|bàn|cơ quan|mới|nhà|number|\\d',
  ),
];
/** What stands right behind the name of whoever it is of. */
const PERSONAL = [
  ...CONTACTS,
  usual(
    ['chức vụ|chức danh|position|job title', 'vị trí'],
    'chức vụ|chức danh|vị trí|việc làm|nhiệm vụ|nghề nghiệp|chuyên môn|tuyển dụng|đơn vị|phòng ban|bộ phận|đang giữ|đảm nhiệm|mới|theo hdld',
    'đảng|đoàn|đoàn thể|hội|công đoàn|chi bộ|chi đoàn|chi hội',
  ),
  usual(
    ['(?:số )?(?:(?:cmnd|cmt|hộ chiếu) (?:số )?)*(?:cccd|căn cước(?: công dân)?|định danh)'],
    'cccd|cmnd|cmt|công dân|căn cước|hộ chiếu|số|mới|\\d',
  ),
  usual(['stk|(?:số )?tài khoản'], 'ngân hàng|nh|chuyển khoản|để|nhận|lương|tiền|số|\\d'),
];
const ORGANISATIONS = [
  usual(
    ['phòng ban|phòng(?: công tác)?$', `${DEPARTMENT}|dept$`, 'đơn vị(?: công tác)?$'],
    'phòng|ban|bộ phận|khoa|đơn vị|name',
  ),
  usual(['cơ quan']),
  usual(['(?:tên )?công ty|company'], 'đơn vị|cơ quan|name'),
];
const DETAILS = [
  NAME,
  ...PERSONAL,
  ...ORGANISATIONS,
  usual(['địa chỉ|address$', 'nơi ở|chỗ ở'], 'thường trú|hộ khẩu|nhà'),
  usual(['mst|mã (?:số )?thuế'], 'tncn|doanh nghiệp|dn|cty|công ty|số'),
  usual(['biển số(?: xe)?|biển kiểm soát|bks'], 'xe|xe máy|ô tô|đăng ký'),
];

const SPEAKERS = /^(?:phu huynh|(?:nguoi )?(?:giam ho|dai dien|lien he)|cha|bo|me)(?= |$)/;
/** How letters address whoever gets them. */
const ADDRESSES = normalizeSearchText(
  'ông bà|ông|bà|anh chị|anh|chị|khách|vị|cụ|bác|cô|chú|em|cháu|bạn|đồng chí',
);
const ADDRESSED = new RegExp(`^(?:quy )?(?:${ADDRESSES})$`);

/** What stands for several words. Two letters only do beside others. */
const SHORTENED: Record<string, string> = Object.fromEntries(
  normalizeSearchText(
    'nv nhân viên|hs học sinh|sv sinh viên|hv học viên|kh khách hàng|bn bệnh nhân|gv giáo viên|ph phụ huynh|phhs phụ huynh|nld người lao động|cbnv cán bộ nhân viên|gvcn giáo viên chủ nhiệm|nvkd nhân viên kinh doanh|ctv cộng tác viên|bs bác sĩ|msnv mã nhân viên|mssv mã sinh viên|mshs mã học sinh|mshv mã học viên|sbd số báo danh|tk tài khoản',
  )
    .split('|')
    .map((entry) => entry.split(/ (.*)/)),
);
/** "Sinh ngày" and "Ngày, tháng, năm sinh" are "Ngày sinh". */
const SAME: readonly (readonly [RegExp, string])[] = [
  [/^(?!bien |ma )(.+) (ngay|so)$/, '$2 $1'],
  [/^ngay thang nam /, 'ngay '],
  [/^ma so(?= |$)/, 'ma'],
  [/luong cb$/, 'luong co ban'],
];
/** "Ngày hết hạn" is "Hết hạn", and "Số phòng" is "Phòng". But "Số ngày" is no day. */
const NEEDLESS =
  /^ngay (?!sinh )(?=\S+ )|^(?:muc|(?:so )?tien) (?=\S+ \S)|^so (?=(?:phong|ban|ghe|giuong|quay|lo|can ho|nha)$)/;

function wordsOf(text: string): string {
  // Without accents "ĐT" would be "DT", which is an area.
  const parts = text.replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ').replace(/(?<!\p{L})đt/iu, 'điện thoại');
  const words = normalizeSearchText(parts).match(/[\p{L}\d]+/gu) ?? [];
  const full = words.map((word) => (words.length > 1 || word.length > 2 ? SHORTENED[word] : null) ?? word);
  return SAME.reduce((said, [way, other]) => said.replace(way, other), full.join(' '));
}

export function titleOf(heading: string): Title {
  const [note = ''] = /\s*\([^)]*\)?\s*$/.exec(heading) ?? [];
  const text = heading.slice(0, heading.length - note.length);
  const words = wordsOf(text);
  const title = { text, said: words.replace(NEEDLESS, ''), rank: 0 };

  for (const detail of DETAILS) {
    const rank = detail.beginnings.findIndex((beginning) => beginning.test(words));
    if (rank < 0) continue;
    const rest = words.replace(detail.beginnings[rank]!, '').trim();
    // "Điện thoại (phụ huynh)"
    const whose = note && detail !== NAME && SOMEBODY.test(wordsOf(note)) ? ` ${wordsOf(note)}` : '';
    return { ...title, detail, rank, said: title.said + whose, further: (rest + whose).trim() };
  }

  const named = words.replace(/^ten /, '');
  if (!SOMEBODY.test(named)) return { ...title, detail: undefined, further: title.said.replace(/^ten /, '') };
  const isRole = ROLES.some((names) => names.split('|').includes(named));
  return {
    ...title,
    detail: NAME,
    rank: isRole ? (named === words ? UNNAMED : 0) : Number.POSITIVE_INFINITY,
    further: named,
  };
}

/** Of a field, which may also be called as a letter addresses whoever gets it. */
export function fieldTitleOf(name: string): Title {
  const title = titleOf(name);
  return ADDRESSED.test(title.said) ? { ...title, detail: NAME, rank: 0, further: '' } : title;
}

export const GIVEN_NAME = 'ten';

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

/** Of what it goes on with, how close that is to what forms ask who say nothing further. */
const closenessOf = ({ detail, further }: Title) =>
  detail?.further.findIndex((words) => words.test(further)) ?? -1;

export const isRole = (title: Title) => title.detail === NAME && closenessOf(title) < ROLES.length;

/** Whom "SĐT nhân viên" may name beside "Họ và tên": somebody else has a "SĐT giáo viên" or "SĐT chủ nhà". */
export const SERVED = ROLES[0]!.split('|');
export const ANYBODY = [...SERVED, ...ROLES[1]!.split('|')];

/**
 * Whether it names somebody who may have details of their own. "Tên" only serves to sort. Pupils are reached by the telephone
 * of their parents, and companies by that of whoever speaks for them.
 */
export const isSomebody = ({ detail, said, further }: Title, isReached: boolean) =>
  detail === NAME && said !== GIVEN_NAME && !(isReached && SPEAKERS.test(further));

/** Whether it is an office or a company, which may have details of its own. */
export const isOrganisation = ({ detail }: Title) => ORGANISATIONS.some((one) => one === detail);
export const isContact = ({ detail }: Title) => CONTACTS.some((one) => one === detail);
/** Whether such a detail stands right behind the name. "SĐT nhà" may stand anywhere. */
export const isPersonal = ({ detail, said, further }: Title) =>
  (further === '' && PERSONAL.some((one) => one === detail)) || /^(?:ngay|nam) sinh$/.test(said);

const lettersOf = (text: string) => markName(text).replace(/[^\p{L}\d]/gu, '');
/** "Tiền thuê" is no "Tiền thuế", but either may be written without accents. */
function areAlike(...titles: [Title, Title]): boolean {
  const [one, other] = titles.map(({ text }) => lettersOf(text)) as [string, string];
  const plain = normalizeSearchText(one);
  return one === other || plain !== normalizeSearchText(other) || one === plain || other === plain;
}

/** "Họ tên NB" are those of the "Người bệnh", and the "Nhân viên phụ trách" are "Nhân viên". */
const arePart = (people: string, others: string) =>
  others.startsWith(`${people} `) || people.replace(/\B\w| /g, '') === others;

/** More than those by which any usual detail begins. */
const MOST_RANKS = 4;
/** "Đảng viên" may stand above crosses: it is further away than "Họ và tên giáo viên", and closer than "Họ tên người thu". */
const UNNAMED = MOST_RANKS * ROLES.length + 1;

/** How far a heading is from the name of a field, or infinitely. `isMain` says that the whole form is about those people. */
export function distanceOf(name: Title, heading: Title, isMain = false): number {
  if (name.said === heading.said) return areAlike(name, heading) ? 0 : Number.POSITIVE_INFINITY;
  if (name.detail !== heading.detail) return Number.POSITIVE_INFINITY;
  if (name.further && name.further === heading.further) return 0;
  const [own, other] = [closenessOf(name), closenessOf(heading)];
  if (name.further) {
    if (name.detail === NAME && arePart(name.further, heading.further)) return 1;
    const isOpen = name.detail === NAME ? isMain : own === 0 && name.rank === heading.rank;
    if (!isOpen || (heading.further && other !== own)) return Number.POSITIVE_INFINITY;
  }
  if (!heading.further) return 1 + heading.rank;
  if (other < 0) return Number.POSITIVE_INFINITY;
  return 1 + heading.rank + other * (heading.rank === UNNAMED ? 1 : MOST_RANKS) + MOST_RANKS;
}
