/** A step names the drawing that goes with it. */
export interface GuideStep {
  readonly picture: 'pick' | 'name' | 'edit' | 'save' | 'use';
  readonly title: string;
  readonly points: readonly string[];
}

const SAVE_POINTS = [
  'Bấm Lưu hoặc nhấn Ctrl+S. Dấu * cạnh tên mẫu cho biết còn thay đổi chưa lưu.',
  'Mỗi lần lưu tạo một phiên bản để quay lại khi cần.',
];
const USE_POINTS = [
  'Bấm Tạo tờ trình, điền biểu mẫu, xem trước rồi in hoặc lưu.',
  'Cần nhiều tờ cùng mẫu thì dùng Tạo hàng loạt: mỗi dòng là một tờ trình.',
];

const WORD_STEPS: readonly GuideStep[] = [
  {
    picture: 'pick',
    title: 'Chọn chỗ cần điền',
    points: [
      'Bấm vào chỗ trống hoặc đoạn chữ trên trang để đặt ô nhập ở đó.',
      'Chỗ trống dạng (….) được tìm sẵn: bấm Thêm tất cả để tạo ô nhập cho mọi chỗ.',
      'Chỗ ghi sẵn {{họ tên}} trong tệp được nhận tự động.',
    ],
  },
  {
    picture: 'name',
    title: 'Đặt tên và kiểu nhập',
    points: [
      'Đặt tên để biết cần điền gì, ví dụ Họ và tên.',
      'Chọn kiểu nhập: chữ, số, số tiền, thời gian, hoặc chọn từ danh sách.',
    ],
  },
  {
    picture: 'edit',
    title: 'Sửa chữ và bảng (khi cần)',
    points: [
      'Mở Chỉnh sửa văn bản, bảng để sửa chữ, thêm đoạn hoặc bảng ngay tại đây.',
      'Tệp gốc trên máy bạn không thay đổi.',
    ],
  },
  { picture: 'save', title: 'Bấm Lưu', points: SAVE_POINTS },
  { picture: 'use', title: 'Tạo tờ trình', points: USE_POINTS },
];

const EXCEL_STEPS: readonly GuideStep[] = [
  {
    picture: 'pick',
    title: 'Chọn ô cần điền',
    points: [
      'Bấm vào ô trên trang tính để đặt ô nhập ở đó.',
      'Tệp có nhiều trang tính thì mỗi trang là một mẫu riêng; trang không dùng có thể tắt.',
    ],
  },
  {
    picture: 'name',
    title: 'Đặt tên và kiểu nhập',
    points: [
      'Đặt tên để biết cần điền gì, ví dụ Họ và tên, rồi chọn kiểu nhập.',
      'Bảng có nhiều dòng: đánh dấu Lặp lại theo dòng cho dòng thứ nhất, khi tạo tờ trình sẽ thêm dòng được.',
    ],
  },
  {
    picture: 'edit',
    title: 'Sửa bảng (khi cần)',
    points: [
      'Mở Chỉnh sửa bảng để sửa chữ, kẻ viền, thêm dòng hoặc cột.',
      'Công thức bắt đầu bằng dấu =, ví dụ =SUM(E5:E9).',
    ],
  },
  { picture: 'save', title: 'Bấm Lưu', points: SAVE_POINTS },
  { picture: 'use', title: 'Tạo tờ trình', points: USE_POINTS },
];

export const templateGuide = {
  open: 'Hướng dẫn',
  title: 'Hướng dẫn làm mẫu',
  step: (step: number, steps: number) => `Bước ${step}/${steps}`,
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
