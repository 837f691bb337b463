/*
 * Supplies Vietnamese office texts for made-up tasks, steps and notes. Patterns are picked from
 * fixed lists and their placeholders filled with further picks, all drawn from the caller's random
 * source. The same seed and the same order of calls therefore give the same texts.
 */
import type { Random } from './random';

/**
 * The length of a list takes part in every pick, so adding an entry changes what a seed gives. A
 * draw of 0.9 picks index 14 of these 16 names, but index 15 of 17.
 */
export const CLIENTS = [
  'Công ty TNHH Minh Phát',
  'Công ty CP Xây dựng Đại Thành',
  'Nhà hàng Hương Quê',
  'Hộ kinh doanh Bà Sáu',
  'Công ty TNHH Thương mại và Dịch vụ Vận tải Hoàng Long',
  'Phòng khám Nha khoa Nụ Cười',
  'Công ty TNHH MTV Nông sản Đắk Lắk',
  'Trường Mầm non Hoa Sen',
  'Công ty CP In ấn và Bao bì Tân Tiến',
  'Cửa hàng vật liệu Ngọc Ánh',
  'Công ty TNHH Phần mềm Sao Khuê',
  'Hợp tác xã Rau sạch Củ Chi',
  'Công ty TNHH Nội thất Gỗ Việt',
  'Tiệm vàng Kim Oanh',
  'Công ty CP Dược phẩm An Khang',
  'Xưởng may Thanh Xuân',
] as const;

const PEOPLE = ['chị Lan', 'anh Tuấn', 'chị Hằng', 'anh Đức', 'cô Phượng', 'anh Quốc Bảo', 'chị Thu Thủy'];

/**
 * A placeholder may stand only once in a pattern, because filled replaces just the first one of
 * each kind. A name that filled doesn't know would stay in the title, braces included.
 */
const TITLES = [
  'Nộp tờ khai thuế GTGT {month} cho {client}',
  'Lập bảng lương {month}',
  'Gọi {person}',
  'Thu phí dịch vụ {month} của {client}',
  'Đối chiếu công nợ với {client}',
  'Hạch toán sổ phụ ngân hàng {month} – {client}',
  'Báo tăng lao động cho {client}, {number} người',
  'Gia hạn chữ ký số của {client}',
  'Kiểm kê quỹ tiền mặt',
  'Họp giao ban',
  'Gửi hóa đơn số {number} cho {person}',
  'Đăng ký giảm trừ gia cảnh cho nhân viên mới của {client}',
  'Soạn hợp đồng dịch vụ kế toán với {client}',
  'Trả lời công văn của chi cục thuế về hóa đơn {number}',
  'Mua văn phòng phẩm',
  'Xin {person} bổ sung chứng từ thanh toán qua ngân hàng của các hóa đơn trên 20 triệu đồng trong {month}',
  'Rà soát toàn bộ hóa đơn đầu vào {month} của {client}, đối chiếu với bảng kê mua vào và tờ khai đã nộp, lập danh sách hóa đơn sai mã số thuế hoặc thiếu chữ ký để yêu cầu nhà cung cấp điều chỉnh',
  'Chuẩn bị hồ sơ quyết toán thuế TNDN của {client}: báo cáo tài chính, sổ cái, bảng khấu hao, biên bản kiểm kê',
  'Đối chiếu bảo hiểm xã hội {month} (C12)',
  'In và đóng sổ {month}',
];

const PERSONAL_TITLES = [
  'Đóng học phí cho con',
  'Khám răng',
  'Đăng kiểm xe máy',
  'Gửi tiền cho bố mẹ',
  'Mua vé tàu về quê',
  'Gia hạn thẻ bảo hiểm y tế của cả nhà trước khi hết hạn vào cuối tháng',
  'Sửa vòi nước',
  'Họp phụ huynh',
];

/**
 * Used as they are: nothing in this module fills them, so they carry no placeholders.
 */
export const MONTHLY_TITLES = [
  'Nộp thuế GTGT và thuế TNCN hằng tháng',
  'Chuyển lương nhân viên',
  'Đóng bảo hiểm xã hội',
  'Sao lưu sổ sách',
  'Thanh toán tiền thuê văn phòng',
];

const STEPS = [
  'Nhận chứng từ',
  'Kiểm tra hóa đơn',
  'Nhập liệu',
  'Đối chiếu số dư',
  'Trình {person} duyệt',
  'Ký số và nộp',
  'Lưu hồ sơ',
  'Gửi bản sao cho khách hàng qua thư điện tử',
];

const SENTENCES = [
  'Khách hẹn gửi đủ chứng từ trước thứ Sáu.',
  'Số liệu lệch 1.250.000 đồng so với sổ cái, cần xem lại phiếu chi.',
  'Đã gọi hai lần nhưng chưa gặp được người phụ trách.',
  'Lưu ý mức thuế suất 8% áp dụng cho một số mặt hàng.',
  'Bản gốc để ở tủ số 3, ngăn trên cùng.',
  'Chờ kế toán trưởng xác nhận rồi mới nộp.',
  'Hạn cuối theo quy định là ngày 20, nên làm sớm vì cổng nộp thuế hay quá tải.',
];

function filled(pattern: string, random: Random, month: number): string {
  // The functions run only where their placeholder occurs, so a pattern uses up only the draws it
  // needs. The draws follow the order of these calls, not of the text: "Gửi hóa đơn số {number}
  // cho {person}" picks the person first. Swapping two calls would change the texts of a seed.
  return pattern
    .replace('{month}', `tháng ${month}`)
    .replace('{client}', () => random.pick(CLIENTS))
    .replace('{person}', () => random.pick(PEOPLE))
    .replace('{number}', () => String(random.between(2, 480)));
}

export const taskTitle = (random: Random, month: number) => filled(random.pick(TITLES), random, month);
export const personalTitle = (random: Random) => random.pick(PERSONAL_TITLES);
/**
 * The month is a mere filler, as no step mentions one.
 */
export const stepTitle = (random: Random) => filled(random.pick(STEPS), random, 1);

export function notes(random: Random): string {
  // The number of sentences is drawn first, then each sentence by itself, so notes are never empty
  // and may repeat a sentence.
  return Array.from({ length: random.between(1, 12) }, () => random.pick(SENTENCES)).join('\n');
}
