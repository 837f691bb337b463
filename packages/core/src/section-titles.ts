/*
 * Below the work of a month, superiors ask for more in the same table: "4 | Khó khăn, vướng mắc", "5 | Kiến nghị". Titles of
 * work begin with what somebody does, those of sections with a thing.
 */

/** Whatever follows them, these are asked about, or sign. */
const THINGS = [
  'những|các|một số',
  'khó khăn|vướng mắc|tồn tại|bất cập|trở ngại|rủi ro|thuận lợi|(?:ưu|nhược|khuyết) điểm|mặt (?:được|mạnh|yếu)',
  'nguyên nhân|l[ýí] do|biện pháp|giải pháp|phương hướng|hướng (?:khắc phục|giải quyết|xử l[ýí]|tới)|mục tiêu|dự kiến',
  'ý kiến|nguyện vọng|tâm tư|mong muốn|nhu cầu|thắc mắc|câu hỏi|vấn đề|tình hình|nhận định|lưu ý|ghi chú',
  'kết quả|mức độ|t[ỷỉ] lệ|tự (?:đánh giá|nhận xét|xếp loại|chấm)|điểm (?:tự|thi đua|cộng|trừ|mạnh|yếu)',
  '(?:bài học )?kinh nghiệm|thành tích|vi phạm|sai sót|tai nạn|thái độ|tinh thần|ý thức|(?:số )?(?:ngày|giờ|buổi) (?:nghỉ|công|làm thêm)',
  'chữ k[ýí]|nơi nhận|người (?:lập|báo cáo|duyệt|viết|thực hiện|phụ trách)',
];

/** These may begin work, too: "Kế hoạch tuyển dụng quý II", "Đề xuất mua máy chiếu". */
const DEEDS = [
  'kiến nghị|đề xuất|đề nghị|góp ý|yêu cầu|hỗ trợ|cam kết|chỉ đạo|phản hồi|phản ánh|mua sắm',
  'kế hoạch|định hướng|phương án|lịch|công tác|công việc|việc|nhiệm vụ|hoạt động|nội dung|thông tin',
  'đánh giá|nhận xét|xác nhận|phê duyệt|xếp loại|hạn chế|khắc phục|sự cố|phát sinh|khen thưởng|kỷ luật',
  'sáng kiến|khách hàng|doanh (?:số|thu)|nhân sự|kinh phí',
];

/** But not before these: "của trưởng phòng", "tháng tới", "chưa hoàn thành". */
const REMARKS = [
  'của|với|đối với|khác|chung(?: của| về|$)|cần|cấp trên|ban giám đốc|trong|ngoài kế hoạch|dự kiến|mức độ hoàn thành',
  '(?:tháng|tuần|quý|k[ỳì]|năm)(?:$| (?:này|trước|sau|tới|tiếp|đầu|cuối|\\d+|[ivx]+))|sau|tới|sắp tới|tiếp theo|hiện (?:nay|tại)',
  'đã|đang|chưa|còn|được|dở dang|tồn|phát sinh|đột xuất|trọng tâm|thường xuyên|chuyển (?:sang|tiếp|tháng|tuần|k[ỳì])',
];

const oneOf = (words: readonly string[]) => `(?:${words.join('|')})(?!\\p{L})`;
const DEED = `${oneOf(DEEDS)}(?: (?:công tác|công việc|hoạt động|hỗ trợ|mua sắm)(?!\\p{L}))?`;
const SECTION = new RegExp(
  `^\\P{L}*(?:(?:phần|mục)\\s+)?(?:${DEED}(?:\\s*[,/&–-]\\s*|\\s+và\\s+))*(?:${oneOf(THINGS)}|${DEED}\\s*(?:$|[:;.(…]|${oneOf(REMARKS)}))`,
  'iu',
);

/** Whether a row of a list asks about something else than a piece of work. */
export const isSectionTitle = (text: string) => SECTION.test(text.normalize('NFC').trim());

const AREA = /^\P{L}*(?:công tác|công việc|nhiệm vụ|hoạt động|lĩnh vực|mảng)(?!\p{L})/iu;

/** Whether a row with steps below it may be their heading: "1 | Công tác tổ chức" above "- Kết nạp 2 đoàn viên". */
export const isAreaTitle = (text: string) => AREA.test(text.normalize('NFC')) || isSectionTitle(text);
