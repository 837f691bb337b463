/*
 * Holds the wording of the about screen, with functions where a value goes into the sentence. The
 * slogan is taken from the welcome texts, so both places show the same one.
 */
import { SLOGAN } from './welcome';

export const about = {
  version: (version: string) => `Phiên bản ${version}`,
  channels: { beta: 'Bản thử nghiệm', stable: 'Bản chính thức' },
  developer: 'Nhà phát triển',
  developerName: 'Người phát triển',
  email: 'Email hỗ trợ',
  phone: 'Điện thoại / Zalo',
  website: 'Website',
  sendEmail: 'Gửi email',
  openZalo: 'Mở Zalo',
  openWebsite: 'Mở website',
  // Lower-cased by Vietnamese rules because the label lands mid-sentence: "Email hỗ trợ" gives
  // "Sao chép email hỗ trợ".
  copyValue: (label: string) => `Sao chép ${label.toLocaleLowerCase('vi')}`,
  supportHint: 'Khi cần hỗ trợ, hãy gửi kèm phiên bản QOR đang dùng ở trên.',
  // Expects a moment already formatted for reading; it is inserted as it stands.
  savedAt: (moment: string) =>
    `Không kết nối được máy chủ QOR. Đang hiện thông tin đã lưu lúc ${moment}; QOR sẽ cập nhật khi có mạng.`,
  builtIn: 'Không kết nối được máy chủ QOR. Đang hiện thông tin có sẵn trong ứng dụng.',
  legal: 'Thông tin pháp lý',
  legalFields: {
    businessName: 'Đơn vị kinh doanh',
    taxCode: 'Mã số thuế',
    address: 'Địa chỉ',
    registration: 'Giấy chứng nhận đăng ký kinh doanh',
  },
  tagline: 'Sổ làm việc của người văn phòng',
  slogan: SLOGAN,
  summary:
    'QOR giúp người làm văn phòng quản lý công việc, giấy tờ, mẫu và báo cáo ở cùng một nơi. Dữ liệu được mã hóa và nằm trên máy tính của bạn.',
  footer: (year: number, name: string) => `© ${year} ${name}`,
};
