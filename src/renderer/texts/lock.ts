/**
 * Wording for two ways in: the password, or the recovery key when Windows can no longer open the
 * store's key. Leaving `newPassword` blank is announced as ending password protection.
 */
export const lock = {
  title: 'QOR đang khóa',
  password: 'Mật khẩu',
  unlock: 'Mở khóa',
  forgot: 'Quên mật khẩu? Dùng khóa khôi phục',
  recoveryTitle: 'Cần khóa khôi phục',
  recoveryBody:
    'Windows không còn mở được khóa của kho dữ liệu này (thường do cài lại hệ điều hành hoặc chép dữ liệu từ máy khác). Nhập khóa khôi phục để tiếp tục.',
  recoveryKey: 'Khóa khôi phục',
  newPassword: 'Mật khẩu mới (từ 8 ký tự; để trống thì QOR không còn mật khẩu)',
  recover: 'Khôi phục truy cập',
  withoutPassword: 'QOR hiện không có mật khẩu. Hãy đặt lại trong Cài đặt, Bảo mật nếu cần.',
};
