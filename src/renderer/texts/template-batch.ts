/**
 * Supplies the wording for making many documents from one template, with one row for each. The
 * texts follow the work: loading rows from Excel, explaining which rows were left out or need
 * another look, then running and summing up. Several functions return fragments without a full
 * stop, such as `row` and those in `leftReasons`, which fit inside the sentences of `doubts.rows`
 * and `left`.
 */
export const templateBatch = {
  title: 'Tạo hàng loạt',
  heading: (templateName: string) => `Tạo hàng loạt từ mẫu ${templateName}`,
  intro:
    'Mỗi dòng là một tờ trình. Gõ trực tiếp, dán từ Excel, hoặc lấy dữ liệu từ tệp Excel có tên cột giống bảng này.',
  columns: { title: 'Tên tờ trình', number: 'Số / ký hiệu' },
  automaticTitle: 'Tự đặt tên',
  load: 'Lấy dữ liệu từ Excel',
  saveSample: 'Lưu bảng trống ra Excel',
  sample: 'Dữ liệu',
  sampleSaved: 'Đã lưu bảng trống',
  noColumns: 'Không tìm thấy dữ liệu: dòng tên cột phải giống tên các ô nhập của mẫu.',
  loaded: (count: number) => `Đã lấy ${count} dòng.`,
  // `count` is the number of rows dropped beyond `most`, not the number loaded.
  cut: (most: number, count: number) =>
    `Mỗi lần chỉ tạo tối đa ${most} tờ trình nên ${count} dòng sau đã bị bỏ ra. Hãy thêm các dòng đó ở lần sau.`,
  // Opens with "those rows", so it makes sense only after `cut`. `row` is the row number on the
  // worksheet.
  next: (row: number) =>
    `Các dòng đó bắt đầu từ dòng ${row} của trang tính: ẩn các dòng đã lấy trong Excel, lưu tệp rồi lấy dữ liệu lại.`,
  missing: (columns: string) => `Không có cột: ${columns}.`,
  fromProfile: (columns: string) => `Lấy theo hồ sơ của bạn: ${columns}.`,
  doubts: {
    owner: (columns: string) => `Hãy xem lại: ${columns} (có thể là của người khác trong danh sách).`,
    name: (columns: string) => `Hãy xem lại: ${columns} (tên cột trong danh sách chỉ gần giống).`,
    rows: (texts: string) => `Hãy xem lại các dòng: ${texts}.`,
  },
  sheet: (name: string) => `Trang tính: ${name}.`,
  // `reasons` must be joined beforehand and carry no closing full stop, since this adds one.
  left: (count: number, reasons: string) => `Không lấy ${count} dòng: ${reasons}.`,
  leftReasons: {
    hidden: (count: number) => `${count} dòng đang ẩn`,
    totals: (count: number) => `${count} dòng tổng cộng`,
    // An empty `names` drops the brackets as well; otherwise they follow the count's wording, as
    // in "2 dòng … (A, B)".
    groups: (count: number, names: string) => `${count} dòng tên nhóm hoặc tiêu đề${names && ` (${names})`}`,
    below: (count: number, names: string) => `${count} dòng dưới bảng${names && ` (${names})`}`,
    blank: (count: number) => `${count} dòng chưa điền`,
    others: (count: number) => `${count} dòng của bảng khác`,
  },
  noLists: 'Danh sách lặp theo dòng chỉ ghi được khi tạo từng tờ trình.',
  needsLists: (labels: string) =>
    `Mẫu này bắt buộc nhập danh sách (${labels}), mà danh sách chỉ ghi được khi tạo từng tờ trình.`,
  row: (row: number) => `dòng ${row}`,
  addRow: 'Thêm dòng',
  removeRow: (row: number) => `Xóa dòng ${row}`,
  result: 'Kết quả',
  states: { done: 'Đã tạo', failed: 'Không tạo được', running: 'Đang tạo…' },
  wrongRows: (count: number) => `${count} dòng còn thiếu hoặc nhập chưa đúng.`,
  // With nothing to make, the button omits the number instead of offering to make 0.
  start: (count: number) => (count > 0 ? `Tạo ${count} tờ trình` : 'Tạo tờ trình'),
  stop: 'Dừng lại',
  // `index` counts from zero, so the first of five shows as 1/5.
  progress: (index: number, total: number) => `Đang tạo ${index + 1}/${total}…`,
  // Zero counts drop their clause: 3 made, 1 failed and 0 left gives "Đã tạo 3 tờ trình, 1 không
  // tạo được."
  finished: (made: number, failed: number, left: number) =>
    `Đã tạo ${made} tờ trình${failed > 0 ? `, ${failed} không tạo được` : ''}${left > 0 ? `, còn ${left} chưa tạo` : ''}.`,
};
