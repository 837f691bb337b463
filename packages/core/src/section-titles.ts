/*
 * Below the work of a month, superiors ask for more in the same table: "4 | Khó khăn, vướng mắc", "5 | Kế hoạch tháng 4".
 * Work names something of its own, as "Kế hoạch tuyển dụng" does. The title of a section has only words that suit any work.
 */

/** Words that suit any work, the more special ones first. */
const GENERAL = [
  // "Hồ sơ còn tồn" and "Nhân viên", but "Mua sắm vật tư" and "Đánh giá nhân viên" are work.
  '^(?:sự cố|hồ sơ|nhân sự|vật tư|khối lượng|chất lượng|công nợ|doanh thu|doanh số|điểm|phụ trách|cán bộ|kế toán|thủ kho)',
  '^(?:(?:nhân|chuyên|giáo) viên|người (?:lập(?: biểu)?|báo cáo|thực hiện|duyệt)|trưởng \\p{L}+|\\p{L}+(?: \\p{L}+)? trưởng$)',
  // "Tình hình nhân sự", "Ý kiến khách hàng"
  '^(?:tình hình|thành tích|sai sót|vi phạm|tai nạn|ý kiến|nghỉ phép|tăng ca)(?!\\p{L}).*',
  // "Kiến nghị với huyện", "Công việc chưa xong"
  '(?<=\\p{L} )(?:với|cần|chưa|đã|đang|còn|tồn|dở|hoàn thành|đạt|duyệt)(?!\\p{L}).*',
  'kế hoạch|mục tiêu|chỉ tiêu|phương hướng|định hướng|trọng tâm|cam kết|giải pháp|biện pháp|phương án|sáng kiến|cải tiến',
  'công tác|công việc|việc|nhiệm vụ|hoạt động|nội dung|thông tin|vấn đề|kết quả|hiệu quả|tiến độ|hạn chế|lịch|thời gian',
  '(?:tự )?(?:đánh giá|nhận xét|xếp loại|chấm điểm)|xác nhận|phê duyệt|thi đua|khen thưởng|k[ỷỉ] luật|mua sắm|ghi chú',
  'góp ý|đóng góp|ý kiến|yêu cầu|hỗ trợ|chỉ đạo|phản hồi|phản ánh|(?:hướng )?(?:khắc phục|giải quyết|xử l[ýí])|thực hiện',
  'các|một số|phần|mục|và|về|từ|cho|đối|trên|trong|ngoài|được|giao|chuyển|sang|chung|thêm|mới|bổ sung|thường xuyên|xảy ra|nếu có',
  'tháng|tuần|quý|năm|k[ỳì]|này|trước|đầu|cuối|[ivx]+',
  'lãnh đạo|cấp trên|quản l[ýí]|ban giám \\p{L}+|giám đốc|chủ tịch|phó|trưởng|phòng|tổ|công ty',
];

/** With nothing but such words, these ask for something even where the row has an answer. */
const OPEN = 'kiến nghị|đề xuất|đề nghị|tới|sau|tiếp(?: theo)?|khác|phát sinh|đột xuất|của .*';

/** These do, too, and whatever follows them where the row says nothing else: "Nguyên nhân cháy kho | Đã báo cáo" is work. */
const ASKED = [
  'những|khó khăn|vướng mắc|tồn tại|tồn đọng|bất cập|trở ngại|thuận lợi|nguyên nhân|l[ýí] do|rủi ro|lưu ý|bài học',
  '(?:ưu|nhược|khuyết) điểm|tổng điểm|nguyện vọng|tâm tư|mong muốn|nhu cầu|nhận định|dự kiến|chấp hành|thái độ|tinh thần',
  'ý thức|tác phong|mức độ|t[ỷỉ] lệ|(?:số )?(?:ngày|giờ) (?:công|nghỉ|phép|làm)|số (?:giờ|buổi|lần)|chữ k[ýí](?! số)|nơi nhận',
];

const oneOf = (words: string) => `(?:${words})(?!\\p{L})`;
const GENERAL_WORDS = RegExp(`(?<!\\p{L})${oneOf(GENERAL.join('|'))}`, 'giu');
const ASKS = RegExp(`^\\P{L}*(?:${oneOf([OPEN, ...ASKED].join('|'))}\\P{L}*)+$`, 'iu');
const ASKS_ALONE = RegExp(`^\\P{L}*${oneOf(ASKED.join('|'))}`, 'iu');

/** Whether a row of a list asks about something else than a piece of work. `isAlone` says that it has nothing but this title. */
export function isSectionTitle(text: string, isAlone: boolean): boolean {
  const title = text.normalize('NFC').trim();
  const rest = title.replace(GENERAL_WORDS, '');
  const isGeneral = rest !== title && !/\p{L}/u.test(rest);
  return title.endsWith('?') || ASKS.test(rest) || (isAlone && (isGeneral || ASKS_ALONE.test(rest)));
}

const AREA = /^\P{L}*(?:công tác|hoạt động|lĩnh vực|mảng|đã|đang|chưa)(?!\p{L})/iu;

/** Whether a row may be the heading of those below it: "1 | Công tác tổ chức" above "- Kết nạp 2 đoàn viên". */
export const isAreaTitle = (text: string) => AREA.test(text.normalize('NFC')) || isSectionTitle(text, true);
