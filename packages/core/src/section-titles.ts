/*
 * Below the work of a month, superiors ask for more in the same table: "4 | Khó khăn, vướng mắc", "5 | Kiến nghị". Titles of
 * work begin with what somebody does, those of sections with a thing.
 */

const SUPERIORS = [
  'cấp trên|lãnh đạo|quản l[ýí]|thủ trưởng|ban giám \\p{L}+|(?:tổ|nhóm|đội|ca|cửa hàng|điều dưỡng|kế toán) trưởng',
  '(?:phó )?(?:giám đốc|chủ tịch|hiệu trưởng|trưởng \\p{L}+)',
].join('|');
/** They sign below the work, too. */
const EMPLOYEES = '(?:nhân|chuyên|giáo) viên|cán bộ|thủ (?:kho|quỹ)|trợ l[ýí]|thư k[ýí]|bí thư|kế toán';

/** Whatever follows them, these are asked about, or sign. */
const THINGS = [
  'những|dành cho|cần (?:hỗ trợ|cấp trên|lãnh đạo)|phần (?:còn lại|dành)',
  'khó khăn|vướng mắc|tồn tại|tồn đọng|bất cập|trở ngại|thách thức',
  '(?:ưu|nhược|khuyết) điểm|mặt (?:được|mạnh|yếu)|tổng điểm|điểm (?:tự|thi đua|chuyên cần|cộng|trừ|mạnh|yếu)',
  'nguyên nhân|l[ýí] do|hướng (?:khắc phục|giải quyết|xử l[ýí]|tới)',
  'phương hướng|bước tiếp theo|dự kiến|thời gian tới',
  'nguyện vọng|tâm tư|quan điểm|mong muốn|thắc mắc|câu hỏi|nhận định|lưu ý',
  'chất lượng công việc|tự (?:đánh giá|nhận xét|xếp loại|chấm)|bài học (?:kinh nghiệm|rút ra)|kinh nghiệm',
  'thái độ|tinh thần|ý thức|tác phong',
  'số (?:ngày|giờ|buổi|lần)|(?:ngày|giờ|thời gian) (?:nghỉ|công|phép|làm thêm|tăng ca)',
  'chữ k[ýí](?! số)|nơi nhận|người (?:lập|báo cáo|duyệt|viết|thực hiện|phụ trách)',
];

/** These are, too, unless the row has a result: "Tình hình thu học phí gửi Phòng | Đã gửi". */
const TOPICS = [
  'các|một số|rủi ro|thuận lợi|cơ hội|biện pháp|giải pháp|mục tiêu|trọng tâm|ý kiến|nhu cầu|vấn đề|ghi chú',
  'kết quả|mức độ|t[ỷỉ] lệ|tình (?:hình|trạng)|thành tích|vi phạm|sai sót|tai nạn',
  `chấp hành|nghỉ phép|làm thêm giờ|tăng ca|(?:${SUPERIORS}) (?:nhận xét|đánh giá|xác nhận)`,
];

/** These may begin any work: "Kế hoạch tuyển dụng quý II", "Đề xuất mua máy chiếu". */
const DEEDS = [
  'kiến nghị|đề xuất|đề nghị|góp ý|yêu cầu|hỗ trợ|cam kết|chỉ đạo|phản hồi|phản ánh|phàn nàn|khiếu nại',
  'kế hoạch|chỉ tiêu|định hướng|phương án|lịch|công tác|công việc|việc|nhiệm vụ|hoạt động|nội dung|thông tin',
  'đánh giá|nhận xét|xác nhận|phê duyệt|xếp loại|hạn chế|khắc phục|sự cố|phát sinh|khen thưởng|kỷ luật',
  'sáng kiến|học tập|mua sắm|an toàn lao động|khối lượng|doanh (?:số|thu)|chi phí|kinh phí|công nợ',
  `khách|khách hàng|học sinh|bệnh nhân|nhân sự|vật tư|thiết bị|hồ sơ|tồn kho|(?:${SUPERIORS}) (?:phê )?duyệt`,
];

/** What belongs to such a word: "Đánh giá kết quả công việc", "Đề nghị khen thưởng". */
const OBJECTS = [
  'công tác|công việc|hoạt động|kết quả|hiệu quả|hỗ trợ|mua sắm|khen thưởng|thi đua|đào tạo|bồi dưỡng|cải tiến',
  'khắc phục|vi phạm|hoàn thành|đạt được',
];

/** But not before these, whatever else the row says: "Kế hoạch tháng tới", "Kiến nghị với cấp trên", "Nội dung khác". */
const OTHERS = [
  `khác|phát sinh|đột xuất|tiếp theo|sắp tới|chung$|cấp trên|lãnh đạo|(?:của|với) (?:${SUPERIORS})`,
  '(?:tháng|tuần|quý|k[ỳì]|năm|thời gian) (?:tới|sau|tiếp)|trong (?:tháng|tuần|quý|k[ỳì]|năm)(?! \\d)',
];

/** Nor before these where it says only its title: "của trưởng phòng", "tháng 4", "chưa hoàn thành". */
const REMARKS = [
  'của|với|đối với|ban giám đốc',
  'cho (?:công ty|cấp trên|lãnh đạo|quản l[ýí])|từ (?:các |phòng|cấp|công ty)',
  'cần|trong|ngoài kế hoạch|dự kiến|đề nghị|xảy ra|tiềm năng|mức độ hoàn thành',
  'chung (?:của|về)|(?:chung|mới|thêm|bổ sung)$',
  '(?:tháng|tuần|quý|k[ỳì]|năm)(?:$| (?:này|trước|đầu|cuối|\\d+|[ivx]+))',
  '(?:cuối|đầu) (?:tháng|tuần|k[ỳì])|sau|tới|hiện (?:nay|tại)',
  'đã|đang|chưa|còn|được|dở dang|tồn|trọng tâm|thường xuyên',
  'chuyển (?:sang|tiếp|tháng|tuần|k[ỳì])',
];

const oneOf = (words: readonly string[]) => `(?:${words.join('|')})(?!\\p{L})`;
const WORDS = `${oneOf([...TOPICS, ...DEEDS])}(?:\\s+${oneOf(OBJECTS)})*`;
const AND = '(?:\\s*[,/&–-]\\s*|\\s+và\\s+)';
const beginningWith = (title: string) =>
  RegExp(`^\\P{L}*(?:[ivx]+[.):/]\\s*)?(?:(?:phần|mục)\\s+)?(?:${WORDS}${AND})*(?:${title})`, 'iu');
const END = '[^\\p{L}\\d]*$';
const SECTION = beginningWith(`${oneOf(THINGS)}|${WORDS}(?:${END}|\\s*${oneOf(OTHERS)})`);
const SECTION_ALONE = beginningWith(
  `${oneOf(TOPICS)}|${WORDS}\\s*(?:[:;.(…]|${oneOf(REMARKS)})|(?:${SUPERIORS}|${EMPLOYEES})${END}`,
);

/** Whether a row of a list asks about something else than a piece of work. `isAlone` says that it has nothing but this title. */
export function isSectionTitle(text: string, isAlone: boolean): boolean {
  const title = text.normalize('NFC').trim();
  return SECTION.test(title) || (isAlone && SECTION_ALONE.test(title));
}

const AREA = /^\P{L}*(?:công tác|công việc|nhiệm vụ|hoạt động|lĩnh vực|mảng|việc|đã|đang|chưa)(?!\p{L})/iu;

/** Whether a row may be the heading of those below it: "1 | Công tác tổ chức" above "- Kết nạp 2 đoàn viên". */
export const isAreaTitle = (text: string) => AREA.test(text.normalize('NFC')) || isSectionTitle(text, true);
