/** Also shown on the about page. */
export const SLOGAN = 'Mọi việc, mọi giấy tờ, gọn trong máy của bạn.';

/**
 * `slogan` reuses the constant above, so a new wording is entered only once.
 */
export const welcome = {
  title: 'QOR',
  body: 'Công việc của bạn được mã hóa và lưu ngay trên thiết bị này. Không cần tài khoản, không cần Internet.',
  start: 'Bắt đầu',
  restore: 'Khôi phục từ bản sao lưu',
  slogan: SLOGAN,
};
