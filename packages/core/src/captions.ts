/*
 * Between two colons stand an earlier value and the next caption: of "Tên: Nguyễn Văn Nam Năm sinh: 1990" the words
 * " Nguyễn Văn Nam Năm sinh". The caption begins behind a gap or a sign, and otherwise with the last capital, unless its words
 * or those before it tell more. Where they don't, no guess is made: a value would take words of the form away.
 */

/** What parts an earlier value from the caption behind it: rather a wide gap than a sign. */
export const GAP = /(?<!\s)(?:\s{2,}|[\n\t])(?=\S)/g;
const SEPARATOR =
  /(?:[,;]|(?<=\p{Ll}{2}|\d)\.(?=\s+\p{Lu})|(?<=[.…_]{2})|\s[-–/|+•])\s+(?=\p{L})|\s(?=\([^)]*$)/gu;
/** Behind a sign a caption has no capitals but its first and those of abbreviations: "Số CCCD". */
const IS_CAPTION = /^(?:\S*[^\p{L}\s]\s|\()?\p{Lu}?(?:[^\p{Lu}\d:,;]|(?<!\p{L})\p{Lu}{2,})*$/u;

/** "Nguyễn Văn Nam", "Trần Tú": no caption begins right behind a family name, "Văn" or "Thị". */
const NAME = String.raw`(?:(?:Ông|Bà|Anh|Chị|Em|Cô|Thầy) )?(?:\p{Lu}\p{Ll}* (?:Văn|Thị)|Nguyễn|Trần|Lê|Phạm|Hoàng|Huỳnh|Phan|Vũ|Võ|Đặng|Bùi|Đỗ|Hồ|Ngô|Dương|Lý) \p{Lu}\p{Ll}*`;
const FIRST_OF_VALUE = new RegExp(String.raw`^\s*(?:(?<name>${NAME})(?!\S)|\S+)\s*`, 'u');

const MORE = String.raw`(?:\s[^\s\d\p{Lu},]+)*`;
const PAIRS = 'Nam, nữ|Ông, bà|Phường, xã|Quận, huyện|Thôn, xóm|Tỉnh, thành phố|Xã, phường';
const BEFORE_COMMA =
  'Chức vụ|Địa chỉ|Đề xuất|Họ|Học hàm|Học vị|Khó khăn|Ngành|Ngày|Nghề nghiệp|Quy cách|Số|Tên|Tiền án|Trình độ';
/** "Chức vụ, đơn vị công tác", "Thôn, xóm", but not "toán, điện thoại" of "Phòng Kế toán, điện thoại" */
const WITH_COMMA = new RegExp(
  String.raw`(?<=\S\s+)(?:${PAIRS}|(?:${BEFORE_COMMA})${MORE},)${MORE}(?:,${MORE})*\s*$`,
  'u',
);
/** "Số CCCD", "Ngày vào Đảng", "SĐT", "Phía Đông", but not "Phía Nam điện thoại" of "Xóm Phía Nam điện thoại" */
const WITH_CAPITAL = new RegExp(
  String.raw`(?<!\S)(?:(?:Bên|Chủ|Cơ quan|Đại diện|Địa chỉ|Điểm|Độ|Đơn vị|Hạng|Họ|Hộ khẩu|Học sinh|Mã|Năm|Ngày|Người|Nhóm|Nơi|Phía(?=(?: \p{Lu}\S*)+(?: giáp)?\s*$)|Số|Tên|Thẻ|Thuế|Tiếng|Tuổi)(?!\S)${MORE}(?: \p{Lu}[^\s\d,]*)?${MORE}|(?:(?:hạng|mã|số|thẻ|thuế) )*[A-ZĐ]{2,}(?: số)?)\s*$`,
  'u',
);
/** Captions that also stand in small letters behind anything, or have a capital for each word. */
const COMMON_CAPTIONS = `
cấp ngày|cấp tại|chỗ ở|chỗ ở hiện nay|chức danh|chức vụ|công tác tại|cư trú tại|dân tộc|đại diện bởi|địa chỉ|điện thoại|
email|giới tính|hộ khẩu thường trú|làm việc tại|mã số thuế|nam/nữ|năm sinh|ngày cấp|ngày sinh|nghề nghiệp|ngụ tại|nơi cấp|
nơi ở|nơi ở hiện nay|nơi sinh|quê quán|quốc tịch|sinh năm|sinh ngày|sinh tại|số điện thoại|số tài khoản|tạm trú tại|
thường trú tại|tôn giáo|trú tại`.replaceAll('\n', '');
/** One word alone may as well end another caption. */
const COMMON = new RegExp(
  String.raw`(?:^(?:lớp|quê|sinh|tại|tuổi)|(?<!\S)(?:hiện )?(?:${COMMON_CAPTIONS}))\s*$`,
  'iu',
);
const UNIT = String.raw`(?:đồng|[cdkm]?m[23]?|mmHg|k?g|m?l|tấn|%|°C)(?![\p{L}\d])(?:\/\p{Ll}+)?`;
/** Behind a day, a long number, a code or a unit no small letters belong to the value. */
const BEHIND_FIGURES = new RegExp(
  String.raw`(?<=(?:\d[/:h]\d|\d{5}|(?:19|20)\d\d|\p{Lu}\S*\d\d)\S*\s+|\d\s?${UNIT}\s+)(?!${UNIT})\p{Ll}[^\d\p{Lu}:,;]*$`,
  'u',
);
/** What ends the names of many people, firms and places, but begins few captions. */
const LAST_OF_NAME = `
(?!Anh (?:cả|chị|em|hai|họ|ngữ|nuôi|rể|ruột|trai|văn)|Đức dục|Hiếu (?:học|hỷ)|Hùng biện|Khánh (?:thành|tiết)|Minh (?:chứng|họa)|Nhi (?:đồng|khoa)|Vinh danh|Yến (?:mạch|sào))
(?:Anh|Châu|Dũng|Duyên|Đức|Giang|Hà|Hân|Hiền|Hiếu|Hoàng|Hùng|Hưng|Khánh|Khôi|Kiên|Lan|Loan|Long|Minh|My|Nga|
Ngọc|Nhi|Nhung|Phú|Quang|Quỳnh|Thắng|Thúy|Tú|Tuấn|Tùng|Việt|(?<=Việt )Nam|Vinh|Vy|Yến)`.replaceAll('\n', '');
/** Behind two words with capitals, but not behind "6A SĐT", the next caption may be in small letters. */
const BEHIND_CAPITALS = new RegExp(
  [
    // "Hải Long kho"
    String.raw`(?<=\p{Lu}\p{Ll}+\s+${LAST_OF_NAME}\s+)\p{Ll}[^\d\p{Lu}:,;]*$`,
    // "Liên Bão trú quán", but not "Xếp Loại học lực"
    String.raw`(?<=\p{Lu}\p{Ll}+\s+(?!Cả|Cuối|Đạt|Đầu|Điểm|Giữa|Hết|Khen|Loại|Tổng|Trong|Về|Xếp)\p{Lu}\p{Ll}+\s+)(?:điểm trung bình|giáo viên chủ nhiệm|hạnh kiểm|học lực|năm học|nguyên quán|trú quán)[^\d\p{Lu}:,;]*$`,
  ].join('|'),
  'u',
);
/** Not the "B" of "BÊN MUA (BÊN B):" */
const LAST_CAPITAL = /(?<!\S|\([^)]*)\p{Lu}\S*(?:\s+[^\s\p{Lu}]\S*)*\s*$/u;

/** Where a caption begins that no sign parts from the value. */
function unpartedCaption(words: string, own: string): number | undefined {
  const { 0: first, groups } = FIRST_OF_VALUE.exec(words)!;
  const rest = words.slice(first.length);
  const at = (found: { index: number } | null) => (found ? first.length + found.index : undefined);
  // Of capitals alone none begins a caption.
  const isLoud = own + words === (own + words).toUpperCase() && /\p{L}/u.test(first);
  const withCapital = isLoud ? null : WITH_CAPITAL.exec(rest);
  if (withCapital) return at(withCapital);
  const behindFigures = BEHIND_FIGURES.exec(words);
  if (behindFigures) return behindFigures.index;

  // Behind a caption in small letters the next is so, too.
  const isSmall = /^\p{Ll}/u.test(own);
  const capital = isSmall || isLoud ? null : LAST_CAPITAL.exec(rest);
  const common = COMMON.exec(rest);
  // "Phụ cấp chức vụ" is one caption, but "chính điện thoại" of "Phòng Hành chính điện thoại" is none.
  if (common)
    return /\s\S+\s/.test(rest.slice(capital?.index ?? common.index, common.index)) ? undefined : at(common);
  const behindCapitals = BEHIND_CAPITALS.exec(words);
  if (behindCapitals) return behindCapitals.index;
  if (!groups?.name) return at(capital);
  // "Lê Cát Tường lớp"
  const behindWhole = /(?<=^\S+ )(?:lớp|quê|sinh|tuổi)\s*$/u.exec(rest);
  if (behindWhole) return at(behindWhole);
  const behindName = /(?<=^|\p{Lu}\S*\s)\p{Ll}\P{Lu}*$/u.exec(rest);
  return at(behindName && (isSmall || behindName.index === 0) ? behindName : capital);
}

/** The end of the last match in some words. */
export function endOfLast(pattern: RegExp, words: string): number {
  const last = [...words.matchAll(pattern)].at(-1);
  return last ? last.index + last[0].length : 0;
}

/** "Điều 2: Giá trị hợp đồng" */
const ONLY_CAPTIONS = /^Điều \d+:\s*\p{Lu}[^\d\p{Lu}.,;–-]*$/u;

/**
 * Where the next caption begins in the words behind a colon; undefined where that can't be told. `own` is the caption before
 * the colon.
 */
export function nextCaption(words: string, own: string): number | undefined {
  const gap = endOfLast(GAP, words);
  if (/(?:\n|\t|\s{3})$/.test(words.slice(0, gap))) return gap;
  const withComma = WITH_COMMA.exec(words);
  if (withComma) return withComma.index;
  const clause = gap || endOfLast(SEPARATOR, words);
  const isParted = IS_CAPTION.test(words.slice(clause)) || /;\s*$/.test(words.slice(0, clause));
  if (clause > 0 && isParted) return clause;
  const unparted = words.trim() ? unpartedCaption(words, own) : undefined;
  return unparted ?? (gap || (ONLY_CAPTIONS.test(`${own}:${words}`) ? 0 : undefined));
}
