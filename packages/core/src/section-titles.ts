/*
 * Below the work of a month, superiors ask for more in the same table: "4 | Khó khăn, vướng mắc", "5 | Kiến nghị". Titles of
 * work begin with what somebody does, those of sections with a thing.
 */

/** Whatever follows them, these are asked about, or sign. */
const THINGS = [
  'những|các|một số|dành cho|cần (?:hỗ trợ|cấp trên|lãnh đạo)|phần (?:còn lại|dành)',
  'khó khăn|vướng mắc|tồn tại|tồn đọng|bất cập|trở ngại|thách thức|rủi ro|thuận lợi|cơ hội',
  '(?:ưu|nhược|khuyết) điểm|mặt (?:được|mạnh|yếu)|tổng điểm|điểm (?:tự|thi đua|chuyên cần|cộng|trừ|mạnh|yếu)',
  'nguyên nhân|l[ýí] do|biện pháp|giải pháp|hướng (?:khắc phục|giải quyết|xử l[ýí]|tới)',
  'phương hướng|bước tiếp theo|mục tiêu|trọng tâm|dự kiến|thời gian tới',
  'ý kiến|nguyện vọng|tâm tư|quan điểm|mong muốn|nhu cầu|thắc mắc|câu hỏi|vấn đề|nhận định|lưu ý|ghi chú',
  'kết quả|mức độ|t[ỷỉ] lệ|tình (?:hình|trạng)|chất lượng công việc|tự (?:đánh giá|nhận xét|xếp loại|chấm)',
  'bài học (?:kinh nghiệm|rút ra)|kinh nghiệm|thành tích|vi phạm|sai sót|tai nạn',
  'thái độ|tinh thần|ý thức|tác phong|chấp hành|nghỉ phép|làm thêm giờ|tăng ca',
  'số (?:ngày|giờ|buổi|lần)|(?:ngày|giờ|thời gian) (?:nghỉ|công|phép|làm thêm|tăng ca)',
  'chữ k[ýí](?! số)|nơi nhận|người (?:lập|báo cáo|duyệt|viết|thực hiện|phụ trách)',
  '(?:quản l[ýí]|lãnh đạo|cấp trên|giám đốc|trưởng \\p{L}+) (?:nhận xét|đánh giá|phê duyệt|xác nhận)',
];

/** These may begin work, too: "Kế hoạch tuyển dụng quý II", "Đề xuất mua máy chiếu". */
const DEEDS = [
  'kiến nghị|đề xuất|đề nghị|góp ý|yêu cầu|hỗ trợ|cam kết|chỉ đạo|phản hồi|phản ánh|phàn nàn|khiếu nại',
  'kế hoạch|chỉ tiêu|định hướng|phương án|lịch|công tác|công việc|việc|nhiệm vụ|hoạt động|nội dung|thông tin',
  'đánh giá|nhận xét|xác nhận|phê duyệt|xếp loại|hạn chế|khắc phục|sự cố|phát sinh|khen thưởng|kỷ luật',
  'sáng kiến|học tập|mua sắm|an toàn lao động|khối lượng|doanh (?:số|thu)|chi phí|kinh phí|công nợ',
  'khách|khách hàng|học sinh|bệnh nhân|nhân sự|vật tư|thiết bị|hồ sơ|tồn kho',
];

/** What belongs to such a word: "Đánh giá kết quả công việc", "Đề nghị khen thưởng". */
const OBJECTS = [
  'công tác|công việc|hoạt động|kết quả|hiệu quả|hỗ trợ|mua sắm|khen thưởng|thi đua|đào tạo|bồi dưỡng|cải tiến',
];

/** But not before these: "của trưởng phòng", "tháng tới", "chưa hoàn thành". */
const REMARKS = [
  'của|với|đối với|cấp trên|lãnh đạo|ban giám đốc',
  'cho (?:công ty|cấp trên|lãnh đạo|quản l[ýí])|từ (?:các |phòng|cấp|công ty)',
  'khác|cần|trong|ngoài kế hoạch|dự kiến|đề nghị|xảy ra|tiềm năng|mức độ hoàn thành',
  'chung (?:của|về)|(?:chung|mới|thêm|bổ sung)$',
  '(?:tháng|tuần|quý|k[ỳì]|năm)(?:$| (?:này|trước|sau|tới|tiếp|đầu|cuối|\\d+|[ivx]+))',
  '(?:cuối|đầu) (?:tháng|tuần|k[ỳì])|sau|tới|sắp tới|tiếp theo|hiện (?:nay|tại)',
  'đã|đang|chưa|còn|được|dở dang|tồn|phát sinh|đột xuất|trọng tâm|thường xuyên',
  'chuyển (?:sang|tiếp|tháng|tuần|k[ỳì])',
];

const oneOf = (words: readonly string[]) => `(?:${words.join('|')})(?!\\p{L})`;
const DEED = `${oneOf(DEEDS)}(?:\\s+${oneOf(OBJECTS)})*`;
const AND = '(?:\\s*[,/&–-]\\s*|\\s+và\\s+)';
const SECTION = new RegExp(
  `^\\P{L}*(?:[ivx]+[.):/]\\s*)?(?:(?:phần|mục)\\s+)?(?:${DEED}${AND})*(?:${oneOf(THINGS)}|${DEED}\\s*(?:$|[:;.(…]|${oneOf(REMARKS)}))`,
  'iu',
);

/** Whether a row of a list asks about something else than a piece of work. */
export const isSectionTitle = (text: string) => SECTION.test(text.normalize('NFC').trim());

const AREA = /^\P{L}*(?:công tác|công việc|nhiệm vụ|hoạt động|lĩnh vực|mảng|việc|đã|đang|chưa)(?!\p{L})/iu;

/** Whether a row may be the heading of those below it: "1 | Công tác tổ chức" above "- Kết nạp 2 đoàn viên". */
export const isAreaTitle = (text: string) => AREA.test(text.normalize('NFC')) || isSectionTitle(text);
