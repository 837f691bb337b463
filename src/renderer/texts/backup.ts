/**
 * Holds the wording for making, listing, checking and restoring backups. Plain strings are shown
 * as they are; functions insert names, counts and times that the caller has already prepared, and
 * do no rounding or date formatting. Two kinds of restore are worded apart: a backup of one
 * workspace is added beside the existing data, while a full one replaces it.
 */
export const backup = {
  workspaceNote: (workspaceName: string) =>
    `Bản sao lưu này chỉ chứa không gian ${workspaceName}. QOR sẽ thêm nó thành một không gian mới; dữ liệu hiện có không thay đổi.`,
  workspaceNeedsVault:
    'Bản sao lưu này chỉ chứa một không gian. Hãy bắt đầu QOR trước, rồi khôi phục trong Cài đặt, Sao lưu.',
  addWorkspace: 'Thêm không gian này',
  workspaceAdded: (workspaceName: string) => `Đã thêm không gian ${workspaceName}`,
  now: 'Sao lưu ngay',
  exportTo: 'Xuất bản sao lưu di động',
  restore: 'Khôi phục',
  openFolder: 'Mở thư mục sao lưu',
  auto: 'Tự động sao lưu',
  interval: 'Chu kỳ',
  keep: 'Số bản tự động giữ lại',
  maxSize: 'Tổng dung lượng tối đa',
  unlimited: 'Không giới hạn',
  limitNote:
    'Vượt số bản hoặc dung lượng thì bản tự động cũ nhất được xóa, luôn giữ ít nhất 2 bản mới nhất. Bản bạn tự tạo không bao giờ bị xóa tự động.',
  // Below 24 the number stays in hours: 12 gives "12 giờ". From 24 on it becomes days, so 24 gives
  // "1 ngày" and 48 gives "2 ngày". The division isn't rounded, so intervals of a day or more
  // should be multiples of 24.
  hours: (hours: number) => (hours < 24 ? `${hours} giờ` : `${hours / 24} ngày`),
  list: 'Các bản sao lưu trên máy này',
  empty: 'Chưa có bản sao lưu nào.',
  automatic: 'Tự động',
  manual: 'Thủ công',
  sameDisk:
    'Các bản này nằm cùng ổ đĩa với dữ liệu. Hãy xuất thêm bản sao lưu ra USB hoặc ổ đĩa khác để phòng hỏng ổ.',
  passphrase: 'Mật khẩu cho bản sao lưu (không bắt buộc, từ 8 ký tự)',
  passphraseHint: 'Khóa khôi phục luôn mở được bản sao lưu. Đặt thêm mật khẩu nếu muốn mở bằng cách khác.',
  created: 'Đã tạo bản sao lưu',
  // About files left out while a backup is made. A count of 0 would still give a sentence, so the
  // caller decides whether to show it.
  missing: (count: number) => `${count} tệp đính kèm bị thiếu nên không có trong bản sao lưu.`,
  progress: (percent: number) => `Đang sao lưu… ${percent}%`,
  openSettings: 'Xem phần Sao lưu',
  noticeTitle: 'Sao lưu cần bạn xem lại',
  // Null means that there is no automatic backup to point to, so the text doesn't say "no longer"
  // and names no time. Otherwise since is the readable time of the newest one.
  stopped: (since: string | null) =>
    since === null
      ? 'QOR không tự động sao lưu được.'
      : `QOR không tự động sao lưu được nữa. Bản tự động mới nhất: ${since}.`,
  folderFailed: 'Không ghi được vào thư mục sao lưu. Hãy kiểm tra ổ đĩa và quyền ghi của thư mục đó.',
  // Unlike the text for missing files, this one is about files that have vanished from this
  // computer, and it sends the user to the backup that still has them.
  lostFiles: (count: number) =>
    `${count} tệp đính kèm đã biến mất khỏi máy này, có thể do phần mềm diệt virus. QOR giữ lại bản sao lưu cuối cùng còn các tệp đó; hãy lấy tệp lại từ phần mềm diệt virus hoặc từ bản sao lưu đó.`,
  chooseFile: 'Chọn tệp sao lưu',
  unlockWith: 'Mở bằng',
  recoveryKey: 'Khóa khôi phục',
  usePassphrase: 'Mật khẩu bản sao lưu',
  verify: 'Kiểm tra bản sao lưu',
  verifying: 'Đang giải mã và kiểm tra…',
  verified: 'Bản sao lưu hợp lệ',
  createdAt: 'Thời điểm sao lưu',
  // Counts of 2, 40, 7 and 3 give "2 không gian, 40 công việc, 7 giấy tờ, 3 tệp". Vietnamese nouns
  // don't change with the number, so 1 needs no form of its own.
  summary: (counts: { workspaces: number; tasks: number; documents: number; attachments: number }) =>
    `${counts.workspaces} không gian, ${counts.tasks} công việc, ${counts.documents} giấy tờ, ${counts.attachments} tệp`,
  // About files found broken or absent inside the backup being checked; the rest can still be
  // restored, so it is a warning and not a refusal.
  damaged: (count: number) =>
    `${count} tệp đính kèm bị hỏng hoặc thiếu trong bản sao lưu này. Phần còn lại vẫn khôi phục được.`,
  replaceWarning:
    'Dữ liệu hiện tại sẽ được thay bằng bản sao lưu. QOR giữ dữ liệu cũ trong thư mục vault.previous-… để phòng khi cần. Mật khẩu mở khóa sẽ được gỡ, hãy đặt lại sau khi khôi phục. Khóa khôi phục cũng trở thành khóa của bản sao lưu: nếu máy này đang có khóa khác, khóa đó sẽ không mở được dữ liệu đã khôi phục.',
  pairedWarning:
    'Nếu máy này đã ghép với máy khác, những gì máy kia đã xóa sẽ lại biến mất sau khi khôi phục, và những gì máy kia đã thêm hoặc sửa sau bản sao lưu này sẽ trở lại. Muốn lấy lại một không gian đã xóa, hãy khôi phục từ bản sao lưu riêng của không gian đó. Nếu chưa có bản riêng: ngắt mạng, khôi phục bản này, sao lưu không gian đó trong phần cài đặt của nó, rồi khôi phục từ bản vừa tạo.',
  apply: 'Khôi phục dữ liệu này',
  restored: 'Đã khôi phục dữ liệu',
};
