import { markName } from '@qor/core/placeholders';
import { DEPARTMENT } from '@qor/core/report-suggestions';
import { normalizeSearchText, says } from '@qor/core/text';

/**
 * What the heading of a column or the name of a field says: a detail, and most often whose it is. Offices write both in many
 * ways, which are read as one.
 */
export interface Title {
  /** Without a note such as "(đồng)". */
  text: string;
  /** The same in words without accents. */
  said: string;
  /** One of the usual details, or else all that is said. */
  detail: string;
  /** "Chức vụ" is the usual title of a post, "Vị trí" may also mean another thing, and "Email công ty" is one of several. */
  kind: 'usual' | 'other' | 'special';
  /** Whose detail it is, or who is called: of "SĐT khách" and "Tên khách" the customer. */
  whose: string;
}

export const NAME = 'name';

/**
 * Whom a list is about that names several, those first whom the others serve. "Họ và tên" may be any of them, and a customer
 * may be called a patient.
 */
export const ROLES = [
  'khách|khách hàng|khách thuê|khách mời|khách mua|khách trọ|hành khách|học sinh|thí sinh|võ sinh|thực tập sinh|nghiên cứu sinh|học viên|hội viên|sinh viên|ứng viên|đoàn viên|đội viên|thành viên|xã viên|tổ viên|cộng tác viên|vận động viên|tình nguyện viên|bệnh nhân|người bệnh|người học|người thuê|người vay|người mua|người dự thi|cá nhân|nhà hảo tâm|mạnh thường quân|phật tử|nông dân|người dự tuyển|người tham gia|người tham dự|người tạm trú|người cao tuổi|người khuyết tật|trẻ|trẻ em|cháu|em|bé|cư dân|công dân|cử tri|cổ đông|đại biểu|bạn đọc|độc giả|cầu thủ',
  'chủ hộ|hộ|hộ gia đình|hộ dân|hộ nông dân',
  'nhân viên|người lao động|công nhân|công nhân viên|cán bộ nhân viên|cán bộ công nhân viên|công chức|viên chức',
].map((people) => normalizeSearchText(people).split('|'));
/** Others of whom lists say something, by how they are called at the beginning or at the end. */
const isOther = says(
  '^\\P{L}*(?:tên )?(?:(?:người|bên|cán bộ|nhân viên|giáo viên|giảng viên|cô giáo|thầy giáo|chủ(?! (?:đề|nhật|trương|đầu tư))|trưởng|phó|giám đốc|bác sĩ|bí thư|lái xe|tài xế|phụ xe|sales?|cha|bố|ba|mẹ|vợ|chồng|con|phụ huynh|thân nhân|đại diện|trợ lý|môi giới|giám thị|thợ|shipper|cố vấn|quản lý|kế toán|thủ kho|thủ quỹ|thư ký|bảo vệ|gv|nv|cb|bs|ph)(?:cn|kd|hs)?|(?!mã|số|đảng)\\p{L}+ (?:\\p{L}+ )?(?:viên|sĩ|sư|trưởng)\\P{L}*$)',
);

/**
 * Whether `long` begins with what `short` says. Letters without a vowel, which no syllable is, stand for a word each: "Số HĐ"
 * is the "Số hợp đồng", and "KH" the "Khách hàng".
 */
const shortens = (short: string, long: string, end = '$') => {
  if (short[0] !== long[0]) return false;
  if (long === short || (end !== '$' && long.startsWith(`${short} `))) return true;
  const words = short.replace(
    /\b(?!s?tt\b)[b-df-hj-np-tv-xz]{2,}\b/g,
    (letters) => `${[...letters].join('\\w* ')}\\w*`,
  );
  return words !== short && new RegExp(`^${words}${end}`).test(long);
};

/** "Khách" and "KH" call the "Khách hàng", and "Nhân viên" the "Nhân viên phụ trách". */
export const isCalled = (name: string, whole: string) => name !== '' && shortens(name, whole, '(?: |$)');
/** "Người nhận thay" is somebody else than "Người nhận". */
export const isStandIn = ({ whose }: Title) =>
  / (?:thay|(?:nhan|linh|don) ho|du phong|gioi thieu)(?= |$)/.test(whose);

/** Which of them is called so. "NV" are rather the employees than "Người vay". */
export const roleOf = (name: string) =>
  ROLES.findLastIndex((people) => people.some((one) => shortens(name, one)));
export const isServed = (name: string) => roleOf(name) === 0;
export const isEmployee = (name: string) => roleOf(name) === ROLES.length - 1;
/** Whose telephone reaches pupils, customers and others who have none of their own. */
export const isSpeaker = (name: string) =>
  /^(?:phu huynh(?: hoc sinh)?|(?:cha|bo|ba) me|(?:nguoi )?(?:giam ho|dai dien|lien he|lien lac))$/.test(
    name,
  );
export const isOfLetter = ({ said }: Title) => /^(?:kinh (?:gui|moi)|ong ba)$/.test(said);
const saysWriter = says('^(?:tôi tên|tên tôi)(?: là)?$');
export const isWriter = ({ text }: Title) => saysWriter(text);
/** Whose parents get the letters. */
export const isOfPupils = ({ said, whose }: Title) =>
  /^(?:lop|hoc sinh|hs|tre(?: em)?|chau|em|be)$/.test(whose || said);

/** Marks such as {{hoten}} have no spaces. */
const patternOf = (words: string) => normalizeSearchText(words).replaceAll(' ', ' ?');

const NEVER = '(?!)';
/**
 * The usual details: how their headings begin, with what they may go on and still be what is asked for, and how others begin
 * that may mean the same. Whatever else they say is whose they are: "Vị trí ngồi" is no post.
 */
const DETAILS = Object.entries({
  [NAME]: [
    'họ(?: chữ đệm)?(?: và)? tên(?! đệm| lót)(?: đầy đủ)?|full name|employee name',
    NEVER,
    '(?:tên|name)$',
  ],
  phone: [
    '(?:số )?điện thoại(?: di động)?|so? ?dt(?:dd)?|di động|(?:mobile )?phone|mobile|tel',
    'điện thoại|zalo|chính chủ|đang dùng|bàn|cơ quan|nhà|number',
  ],
  email: ['(?:địa chỉ )?(?:e|g) ?mail', 'công ty|công vụ|cơ quan|nội bộ|nhận|thông báo|tin|address'],
  post: [
    'chức vụ|chức danh|position|job title',
    'chức vụ|chức danh|vị trí|việc làm|nhiệm vụ|nghề nghiệp|chuyên môn|(?:ứng|dự) tuyển|tuyển dụng|đơn vị|phòng ban|bộ phận|đang giữ|đảm nhiệm|theo hdld',
    'vị trí',
  ],
  identity: [
    '(?:số )?(?:(?:cmnd|cmt|hộ chiếu) (?:số )?)*(?:cccd|căn cước(?: công dân)?|định danh)',
    'cccd|cmnd|cmt|công dân|căn cước|hộ chiếu|số',
  ],
  account: ['stk|(?:số )?(?:tài khoản|tk)', 'ngân hàng|nh|chuyển khoản|nhận|lương|tiền|số'],
  birthday: ['ngày sinh|dob'],
  born: ['năm sinh'],
  department: [
    `phòng ban|phòng(?: công tác)?$|${DEPARTMENT}|dept`,
    'phòng|ban|bộ phận|khoa|đơn vị|name',
    'đơn vị(?: công tác)?$',
  ],
  company: ['công ty|company', 'đơn vị|cơ quan|name'],
  address: ['địa chỉ|address', 'thường trú|tạm trú|nhà|giao|nhận|hàng'],
  tax: ['mst|mã (?:số )?thuế', 'tncn|doanh nghiệp|dn|cty|công ty|số'],
  job: ['nghề(?: nghiệp)?'],
  sex: ['giới(?: tính)?|nam nữ|gt$'],
  plate: ['biển (?:số|kiểm soát)(?: xe)?|bks|bsx', 'đăng ký|ô tô|số'],
  salary: ['(?:mức )?lương cơ bản', NEVER, 'mức lương$'],
  contract: ['số (?:hợp đồng|hd|hdld)(?: lao động)?'],
  entry: ['ngày (?:vào(?: làm)?|nhận việc|bắt đầu làm(?: việc)?)$'],
  education: ['trình độ(?: học vấn| chuyên môn)?|học vấn'],
}).map(([detail, [usual = '', which = NEVER, other = NEVER]]) => ({
  detail,
  usual: new RegExp(`^(?:${patternOf(usual)})(?= |$|\\d)`),
  which: new RegExp(`^(?:(?:${patternOf(which)})(?: |$))+$`),
  other: new RegExp(`^(?:${patternOf(other)})(?= |$)`),
}));
export const isAbbreviated = ({ text }: Title) => /^[B-DĐGHK-NP-TVX]{2}$/i.test(text);
export const isName = ({ detail }: Title) => detail === NAME;
/** "Họ và tên" alone, which no record says by chance. */
export const isWholeName = ({ detail, kind, whose }: Title) => detail === NAME && kind === 'usual' && !whose;
export const isKnown = (title: Title) => DETAILS.some(({ detail }) => detail === title.detail);
export const isContact = ({ detail }: Title) => detail === 'phone' || detail === 'email';
/** What everybody has of their own, unlike a department or an address that several share. */
export const isPersonal = (title: Title) =>
  isKnown(title) &&
  ![NAME, 'department', 'company', 'address', 'contract', 'plate', 'salary'].includes(title.detail);
/** "Số" below these is no number of a document, as that below "Quyết định" may be. */
export const hasOwnNumber = (title: Title) =>
  isPersonal(title) || /cmnd|chung minh|ho chieu|tuy than/.test(title.said);

/** What says nothing more. */
const NEEDLESS = new RegExp(
  `^(?:(?:${patternOf('thông tin|cá nhân|riêng|chính quyền|di động|dd|liên hệ|liên lạc|hiện tại|hiện nay|công tác|làm việc|công việc|nếu có|bắt buộc|theo cccd|của anh chị|của bạn|của|để|chính|1')})(?: |$))+`,
);

/** How letters address whoever gets them: "Ông/Bà". */
export const isAddressed = says(
  '^(?:kính (?:gửi|mời)|(?:hộ |quý )?(?:(?:ông|bà|anh|chị|khách|vị|cụ|bác|cô|chú|em|cháu|bạn|đồng chí)\\P{L}*)+)$',
);

/**
 * "Sinh ngày" and "Ngày, tháng, năm sinh" are "Ngày sinh", and "Ngày hết hạn" is "Hết hạn". But "Ngày đến" is when somebody
 * comes, and "Đến ngày" when something ends.
 */
const SAME: readonly (readonly [RegExp, string])[] = [
  [/^den het(?= |$)/, 'den'],
  [/^(?!bien |ma |den ngay$)(.+) (ngay|so)$/, '$2 $1'],
  [/^ngay thang nam /, 'ngay '],
  [/^ten (?=\S)/, ''],
  [/^(?:ma so (?!thue)|ms(?=\w\w$))/, 'ma '],
  [/^(?:tien (?=hoc phi)|ngay (?=tai kham|het han))/, ''],
  [/\btai xe\b/, 'lai xe'],
  [/\bcha$/, 'bo'],
  [/^(?:la phu huynh (?:cua )?|phu huynh (?=(?:em|chau)$))/, ''],
  [/\bben (?!xe)/, 'nguoi '],
  [/^(?:dia chi |noi |ho khau )?(?:thuong tru|dktt|hktt)|^ho khau/, 'dia chi thuong tru'],
  [
    /^(?:(?:cho|noi) o|(?:dia chi |noi )?(?:tam tru|hien (?:tai|nay)))(?: hien (?:tai|nay))?/,
    'dia chi tam tru',
  ],
  [/ cb$/, ' co ban'],
  [/ du tuyen$/, ' ung tuyen'],
];

function wordsOf(text: string): string {
  // Without accents "ĐT" would be "DT", which is an area.
  const parts = text.replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ').replace(/(?<!\p{L})đt/iu, 'điện thoại ');
  const words = normalizeSearchText(parts).match(/[\p{L}\d]+/gu) ?? [];
  const said = SAME.reduce((said, [way, other]) => said.replace(way, other), words.join(' '));
  return said.replace(/\s+/g, ' ').trim();
}

export const isSomebody = (words: string) => roleOf(wordsOf(words)) >= 0 || isOther(words);

/** No heading is longer, but notes may be. */
const MOST_LETTERS = 200;

export function titleOf(whole: string): Title {
  const heading = whole.slice(0, MOST_LETTERS);
  const [note = ''] = /\s*\([^)]*\)?\s*$/.exec(heading) ?? [];
  const text = heading.slice(0, heading.length - note.length);
  const said = wordsOf(text);
  // "Điện thoại (phụ huynh)"
  const noted = isSomebody(note) ? wordsOf(note) : '';
  const title: Title = { text, said, detail: said, kind: note ? 'other' : 'usual', whose: '' };
  for (const { detail, usual, other, which } of DETAILS) {
    const beginning = [usual, other].find((one) => one.test(said));
    if (!beginning) continue;
    const rest = said.replace(beginning, '').trim().replace(NEEDLESS, '');
    if (which.test(rest)) return { ...title, detail, kind: 'special', whose: noted };
    return { ...title, detail, kind: beginning === usual ? title.kind : 'other', whose: rest || noted };
  }
  return isSomebody(text) ? { ...title, detail: NAME, whose: said } : title;
}

/** The ways in which a field can be read: "Anh" may be whoever gets the letter, or a subject. */
export function fieldTitlesOf(name: string): Title[] {
  const title = titleOf(name);
  return isAddressed(name) ? [title, { ...title, detail: NAME, whose: '' }] : [title];
}

/** A Vietnamese word without its accents is one syllable, which "class" and "name" are not. */
const SYLLABLE = /^(?:[cgknpt]h|ngh?|gi|qu|tr|[bcdghklmnprstvx])?[aeiouy]{1,3}(?:ch|n[gh]|[cmnpt])?$/;
const isEnglish = (text: string) =>
  text
    .toLowerCase()
    .split(/[^\p{L}]+/u)
    .some((word) => /^[a-z]+$/.test(word) && /[aeiou]/.test(word) && !SYLLABLE.test(word));

/** Of which there is also an old one, or of what everybody has: "Chức vụ mới" is the "Chức vụ (mới)". */
const USUAL_END = /(?<= .*) (mới|hiện tại|hiện nay|cccd|hđ|hđlđ)$/i;

/** "Lớp / Class" may be found as either, also with a line for each, and "Chức vụ mới" as "Chức vụ". */
export function titlesOf(heading: string): Title[] {
  if (!heading || heading.length > MOST_LETTERS) return [];
  const halves = heading.split(/\/|\n(?=\p{Lu})/u);
  const isBilingual = halves.length === 2 && halves.filter(isEnglish).length === 1;
  const titles = [heading, ...(isBilingual ? halves : [])].map(titleOf);
  const usual = titleOf(heading.replace(USUAL_END, ' ($1)'));
  // "Số điện" is what was used between the old and the new one.
  const isOther = usual.text === heading || (/mới$/i.test(heading) && !isKnown(usual));
  return isOther ? titles : [...titles, usual];
}

const lettersOf = (text: string) => markName(text).replace(/[^\p{L}\d]/gu, '');
/** "Tiền thuê" is no "Tiền thuế", but either may be written without accents. */
export function areAlike(one: Title, other: Title): boolean {
  const [own, others] = [lettersOf(one.text), lettersOf(other.text)];
  const [bare, otherBare] = [normalizeSearchText(own), normalizeSearchText(others)];
  const isWithout = own === bare || others === otherBare;
  return one.said === other.said && (own === others || isWithout || bare !== otherBare);
}

/** Also where one is shorter: "Số HĐ". */
export const saySame = (one: Title, other: Title) =>
  areAlike(one, other) ||
  (one.said !== other.said && (shortens(one.said, other.said) || shortens(other.said, one.said)));

/** Of a name, whoever is called so. */
export const isSameDetail = (one: Title, other: Title) =>
  isKnown(one) ? one.detail === other.detail : saySame(one, other);

/** How amounts, times and kinds begin, and what the amount is called that somebody pays or gets in the end. */
const CORES: readonly (readonly [RegExp, string])[] = [
  [/^(?:tong(?: so)?(?: cong| tien)|tong|thanh tien|thuc (?:linh|nhan|tra))$/, 'tien tong'],
  [/^(?:so tien|muc|tien|phi)(?= |$)/, 'tien'],
  [/^(?:thoi (?:gian|diem)|ngay|han) (?=.)/, 'ngay '],
  [/^loai (?=.)/, ''],
  [/^den ngay$/, 'ngay den'],
];
const coreOf = ({ said }: Title) => CORES.reduce((core, [way, usual]) => core.replace(way, usual), said);
/** What many other titles begin with. */
const VAGUE = /^(?:so|ngay|gio|diem|tong|ma|noi|gia|don|ten|ket|thanh|nguoi|can)$/;

/** "Mức hỗ trợ" is nearly the "Số tiền hỗ trợ", and "Thành tiền" the "Số tiền". */
const sayNearlySame = (own: Title, title: Title) =>
  coreOf(own) === coreOf(title) || (coreOf(own) === 'tien' && coreOf(title) === 'tien tong');

/** "Nội dung công tác" is some "Nội dung", and "Số phòng" the "Phòng". */
function isMoreOf(long: Title, short: Title): boolean {
  const [whole, part] = [coreOf(long), coreOf(short)];
  const isSameKind = isKnown(long) ? long.detail === short.detail : !isKnown(short);
  const [, bare] = /^(?:tien|ngay|so) (.+)/.exec(whole) ?? [];
  return bare === part || (isSameKind && !short.whose && !VAGUE.test(part) && isCalled(part, whole));
}

/** How a title may say nearly what is asked for, the surest way first. What somebody has of his own is called by its name. */
export const NEARLY = [
  sayNearlySame,
  isMoreOf,
  // An old one is never meant.
  (own: Title, title: Title) => !isKnown(title) && !title.said.endsWith(' cu') && isMoreOf(title, own),
].map((areNear) => (own: Title, title: Title) => {
  const areOwn = [own, title].some((one) => isName(one) || isPersonal(one));
  // "Tiền thuê" is no "Tiền thuế".
  return !areOwn && own.said !== title.said && areNear(own, title);
});
