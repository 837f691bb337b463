/**
 * Holds the date field's wording, with a separate message for each way a typed date can fail.
 */
export const day = {
  format: 'dd/mm/yyyy',
  calendar: 'Mở lịch (phím ↓)',
  unread: (text: string) => `Không đọc được ngày “${text}”. Hãy nhập ngày/tháng/năm, như 05/01/2027.`,
  // For input such as "05/01", where the year is absent altogether.
  lacksYear: (text: string) => `Ngày “${text}” chưa có năm. Hãy nhập đủ ngày/tháng/năm, như 05/01/2027.`,
  // For input such as "05/01/27", where guessing the century could store the wrong year.
  shortYear: (text: string) =>
    `Năm của ngày “${text}” chưa đủ bốn chữ số. Hãy nhập đủ ngày/tháng/năm, như 05/01/2027.`,
};
