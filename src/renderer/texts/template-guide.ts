/** A step names the drawing that goes with it. */
export interface GuideStep {
  /**
   * Both guides below use each of these five names once and in this order. A new name widens what
   * a step may ask for, so it needs a drawing too.
   */
  readonly picture: 'pick' | 'name' | 'edit' | 'save' | 'use';
  readonly title: string;
  /**
   * Separate sentences, each readable without the others; the guides below give two or three to a
   * step.
   */
  readonly points: readonly string[];
}

/**
 * Shared by the Word and Excel guides, so the wording must stay true for both kinds of template.
 */
const SAVE_POINTS = [
  'Thay đổi chỉ có hiệu lực sau khi bấm Lưu hoặc nhấn Ctrl+S.',
  'Dấu * cạnh tên mẫu cho biết còn thay đổi chưa lưu. Khi đó QOR sẽ hỏi trước khi bạn rời đi.',
];
/**
 * Also shared by both guides. It names two buttons in quoted wording, so renaming either one
 * elsewhere means changing it here.
 */
const USE_POINTS = [
  'Bấm Lưu và tạo tờ trình, điền biểu mẫu, xem trước rồi in hoặc lưu.',
  'Cần nhiều tờ cùng mẫu thì dùng Tạo hàng loạt: mỗi dòng là một tờ trình.',
];

/**
 * The Word path. Unlike the Excel one, it tells of dotted blanks that are found in advance and of
 * placing a field on a stretch of text. Button names are repeated inside the sentences as plain
 * text, so they don't follow a renamed label.
 */
const WORD_STEPS: readonly GuideStep[] = [
  {
    picture: 'pick',
    title: 'Chọn chỗ cần điền',
    points: [
      'Ở chế độ Chọn ô nhập, bấm vào chỗ trống hoặc đoạn chữ để đặt ô nhập ở đó.',
      'Chỗ trống dạng (….) được tìm sẵn: bấm Thêm tất cả để tạo ô nhập cho mọi chỗ.',
      'Chỗ ghi sẵn {{họ tên}} trong tệp được nhận tự động.',
    ],
  },
  {
    picture: 'name',
    title: 'Đặt tên và kiểu nhập',
    points: [
      'Bấm vào một ô nhập trong danh sách để mở và đặt tên, ví dụ Họ và tên.',
      'Chọn kiểu nhập: chữ, số, số tiền, thời gian, hoặc chọn từ danh sách.',
      'Tùy chọn thêm có tự điền và căn chỉnh.',
    ],
  },
  {
    picture: 'edit',
    title: 'Sửa chữ và bảng (khi cần)',
    points: [
      'Mở Chỉnh sửa văn bản, bảng để sửa chữ, thêm đoạn hoặc bảng ngay tại đây.',
      'Sửa nhầm thì nhấn Ctrl+Z. Tệp gốc trên máy bạn không thay đổi.',
    ],
  },
  { picture: 'save', title: 'Bấm Lưu', points: SAVE_POINTS },
  { picture: 'use', title: 'Tạo tờ trình', points: USE_POINTS },
];

/**
 * The Excel path keeps the same five steps but speaks of cells, of one template for each
 * worksheet, of formulas, and of filling in the first table row and letting it repeat.
 */
const EXCEL_STEPS: readonly GuideStep[] = [
  {
    picture: 'pick',
    title: 'Chọn ô cần điền',
    points: [
      'Ở chế độ Chọn ô nhập, bấm vào ô trên trang tính để đặt ô nhập ở đó.',
      'Ô ghi sẵn {{họ tên}} trong tệp được nhận tự động.',
      'Tệp có nhiều trang tính thì mỗi trang là một mẫu riêng.',
    ],
  },
  {
    picture: 'name',
    title: 'Đặt tên và kiểu nhập',
    points: [
      'Bấm vào một ô nhập trong danh sách để mở, đặt tên và chọn kiểu nhập.',
      'Tùy chọn thêm có tự điền, căn chỉnh và Lặp lại theo dòng.',
      'Bảng có nhiều dòng thì chỉ cần làm dòng thứ nhất và cho lặp lại.',
    ],
  },
  {
    picture: 'edit',
    title: 'Sửa bảng (khi cần)',
    points: [
      'Mở Chỉnh sửa bảng để sửa chữ, kẻ viền, thêm dòng hoặc cột.',
      'Công thức bắt đầu bằng dấu =, ví dụ =SUM(E5:E9).',
      'Sửa nhầm thì nhấn Ctrl+Z.',
    ],
  },
  { picture: 'save', title: 'Bấm Lưu', points: SAVE_POINTS },
  { picture: 'use', title: 'Tạo tờ trình', points: USE_POINTS },
];

/**
 * Gathers both guides with the wording around them. `sample` holds the text of a small example
 * document.
 */
export const templateGuide = {
  open: 'Hướng dẫn',
  title: 'Hướng dẫn làm mẫu',
  // Both numbers are printed as given, so `step` counts from one: `step(2, 5)` gives "Bước 2/5".
  step: (step: number, steps: number) => `Bước ${step}/${steps}`,
  // Counts from one as well, to agree with `step`.
  go: (step: number) => `Xem bước ${step}`,
  previous: 'Bước trước',
  next: 'Bước tiếp theo',
  done: 'Đã hiểu',
  sample: {
    title: 'TỜ TRÌNH',
    labels: ['Họ và tên:', 'Phòng ban:', 'Lý do:'],
    name: 'Họ và tên',
    cell: 'Nội dung',
    value: 'Nguyễn Thị Ánh',
  },
  word: WORD_STEPS,
  excel: EXCEL_STEPS,
};
