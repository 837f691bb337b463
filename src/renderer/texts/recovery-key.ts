/**
 * Wording for the moment a recovery key is handed over. It tells the user that QOR keeps no copy,
 * and that a new machine also needs a backup file.
 */
export const recoveryKey = {
  title: 'Lưu khóa khôi phục của bạn',
  body: 'Khóa này giúp mở lại dữ liệu khi bạn cài lại Windows, đổi máy hoặc quên mật khẩu. Sang máy mới còn cần một tệp sao lưu cất ở nơi khác, như USB hoặc ổ đĩa khác. QOR không giữ bản sao: nếu mất cả thiết bị lẫn khóa này, không ai có thể khôi phục dữ liệu.',
  hint: 'Hãy in ra (Ctrl+P) hoặc lưu trong trình quản lý mật khẩu, không lưu cùng thiết bị này.',
  confirm: 'Tôi đã lưu khóa khôi phục ở nơi an toàn',
  done: 'Hoàn tất',
  saving: 'Đang lưu khóa vào Windows…',
};
