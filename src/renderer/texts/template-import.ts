/*
 * Supplies the wording for adding Word and Excel templates: choosing files, reporting what
 * happened to each, turning Word into Excel, and listing what could not be carried over. Most of
 * it is fixed text, while a few functions put in a count. The size limit comes from the shared
 * constant, so that sentence follows a change to it. The limits of 30 files, 200 fields and 60
 * characters are written out in their sentences and must be edited there.
 */
import { MAX_TEMPLATE_BYTES } from '@qor/core/limits';
import type { WarningCode } from '@qor/office/page-model';

/**
 * `dropHint` divides bytes by 2 ** 20, so a limit of 10485760 would read as 10 MB; a limit that is
 * not a whole multiple would show decimals. `as const` on `how` and `wordModes` fixes each entry
 * as a title followed by its explanation, so the order within a pair matters. The `satisfies`
 * clause on `warnings` makes a missing `WarningCode` a type error, yet accepts further keys and
 * keeps the exact key names for lookups. Those entries are fragments that continue a heading
 * ending in a colon.
 */
export const templateImport = {
  categories: { label: 'Loại mẫu', document: 'Tờ trình, giấy tờ', report: 'Báo cáo' },
  title: 'Mẫu tờ trình',
  importing: {
    drop: 'Kéo thả tệp Word, Excel vào đây',
    dropNow: 'Thả tệp để thêm mẫu',
    dropHint: `Chọn được nhiều tệp .docx, .xlsx cùng lúc, mỗi tệp tối đa ${MAX_TEMPLATE_BYTES / 2 ** 20} MB.`,
    choose: 'Chọn tệp',
    busy: 'Đang thêm mẫu…',
    one: 'Đã thêm mẫu. Bấm vào những chỗ cần điền.',
    // For a single file in which fields were recognised; `one` is the matching text that asks the
    // user to pick them.
    oneWithFields: (count: number) => `Đã thêm mẫu và tự nhận ${count} chỗ cần điền`,
    report: 'Kết quả thêm mẫu',
    file: 'Tệp',
    result: 'Kết quả',
    detail: 'Chi tiết',
    succeeded: 'Thành công',
    failed: 'Không thành công',
    // Counts files, whereas `withFields` counts the places to fill in within one file.
    succeededCount: (count: number) => `${count} tệp thành công`,
    failedCount: (count: number) => `${count} tệp không thành công`,
    // The double braces are literal text here, since only `${…}` is replaced in a template string.
    withFields: (count: number) => `Tự nhận ${count} chỗ cần điền từ {{tên}} trong tệp.`,
    withoutFields: 'Cần chọn các chỗ cần điền trước khi dùng.',
    leavesMarks:
      'Một số chỗ {{…}} chưa thành ô nhập, vì mỗi mẫu có tối đa 200 ô nhập và mỗi tên dài tối đa 60 ký tự. Trên giấy tờ, những chỗ đó để trống.',
    untypedNote: 'Mẫu mới nằm trong nhóm Chưa phân loại. Có thể đổi loại ngay trên thẻ của mẫu.',
    reasons: { TOO_MANY_FILES: 'Mỗi lần chỉ thêm tối đa 30 tệp. Hãy thêm tệp này ở lần sau.' },
  },
  how: [
    ['Thêm tệp mẫu', 'Dùng chính tệp Word, Excel bạn đang có. Tệp gốc không bị thay đổi.'],
    ['Chọn chỗ cần điền', 'Bấm vào chỗ trống trên trang. Chỗ ghi sẵn {{họ tên}} được nhận tự động.'],
    ['Điền và tạo tờ trình', 'Nhập vào biểu mẫu, xem trước, rồi in hoặc lưu. Tạo được hàng loạt.'],
  ] as const,
  wordModes: {
    exact: [
      'Chuyển sang Excel, đúng vị trí từng dòng',
      'Gần giống bản Word nhưng không thể trùng hoàn toàn.',
    ] as const,
    merged: ['Chuyển sang Excel, mỗi đoạn văn một ô', 'Dễ điền đoạn dài, vị trí lệch nhiều hơn.'] as const,
  },
  converted: 'Đã chuyển Word sang Excel',
  conversionNote: 'Excel không thể giống Word hoàn toàn. Muốn đúng mẫu, hãy dùng bản Word gốc.',
  useOriginal: 'Dùng bản Word gốc',
  originalCreated: 'Đã tạo mẫu mới từ bản Word gốc. Hãy chọn lại các chỗ cần nhập.',
  previewLimits: 'Bản xem và bản in từ QOR chưa vẽ được phần sau; tệp Word xuất ra vẫn đầy đủ:',
  warningsTitle: 'Chưa chuyển được đầy đủ:',
  warnings: {
    math: 'công thức toán',
    shapes: 'hộp chữ, hình vẽ hoặc ảnh không hỗ trợ',
    effects: 'chữ hoa nhỏ, chữ tô sáng',
    notes: 'chú thích cuối trang',
    crop: 'ảnh bị cắt xén',
    columns: 'văn bản chia cột',
    headers: 'một phần đầu trang hoặc chân trang',
    tableStyle: 'màu nền, chữ đậm theo kiểu bảng có sẵn',
    floatingTable: 'bảng nổi',
    textDirection: 'chữ xoay dọc',
    sections: 'nhiều kiểu trang trong một tệp',
    inlineImages: 'ảnh nằm giữa dòng chữ',
    tallRow: 'hàng bảng cao hơn một trang',
    overlap: 'nội dung nằm chồng lên nhau',
    paper: 'khổ giấy lạ, dùng tạm A4',
    missingFonts: 'phông chữ không có trên máy này',
    imageFormat: 'ảnh dạng EMF, WMF hoặc TIFF',
    rotation: 'nội dung xoay nghiêng',
    charts: 'biểu đồ',
    tooManyPages: 'các trang sau trang 300',
    pageBorders: 'viền trang',
    truncated: 'phần sau của văn bản quá dài',
    formulas: 'kết quả mới của những công thức QOR không tính được (mở tệp bằng Excel để có số đúng)',
    tableFormulas:
      'kết quả mới của công thức trong bảng (mở tệp bằng Word, nhấn Ctrl+A rồi F9 để có số đúng)',
    listFormulas:
      'công thức ở những dòng sau của danh sách (công thức ở dòng đầu lấy số liệu ở dòng khác, cần thêm dấu $, ví dụ $B$1)',
    listCopies:
      'những dòng thêm của danh sách ở chỗ chép lại danh sách bằng công thức, như liên 2 (cần thêm công thức cho các dòng đó trong tệp mẫu)',
    listRows:
      'thứ tự đúng của danh sách có mỗi mục chiếm hai hàng, như tên thuốc và cách dùng (cần đưa mỗi mục về một hàng trong tệp mẫu)',
    listOldLines:
      'bước bỏ những dòng có thể là của bản cũ, vẫn nằm trên giấy và trong tổng (nếu không cần, hãy xóa chúng trong tệp mẫu)',
    otherPeriod: 'tháng và số liệu của kỳ này ở những chỗ còn ghi của kỳ khác (hãy sửa trong tệp mẫu)',
  } satisfies Record<string, string> & Record<WarningCode, string>,
};
