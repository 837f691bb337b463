/**
 * Supplies the wording for creating, setting up, archiving, syncing, backing up and deleting a
 * workspace. Many texts spell out consequences: switching sync off applies to all paired machines,
 * deletion can reach them too, and restoring a workspace backup adds a new workspace instead of
 * overwriting. These sentences are promises to the user, so a change in that behaviour must be
 * matched here. `kinds`, `tabs` and `statusCategories` are keyed by code, so rename a key only
 * together with its lookups.
 */
export const workspace = {
  kinds: {
    personal: 'Cá nhân',
    company: 'Công ty',
    freelance: 'Freelance',
    project: 'Dự án',
    custom: 'Tùy chỉnh',
  },
  kind: 'Loại',
  description: 'Mô tả',
  create: 'Tạo không gian',
  archive: 'Lưu trữ',
  unarchive: 'Bỏ lưu trữ',
  // `count` is the number of reminders held back; the sentence says they wait until the workspace
  // is unarchived, not that they are dropped.
  remindersWait: (count: number) =>
    `Đã lưu trữ. ${count} lời nhắc đang chờ sẽ không báo cho đến khi bỏ lưu trữ.`,
  syncEnabled: 'Đồng bộ với các máy đã ghép',
  syncEnabledHint:
    'Tắt thì không gian này không được gửi sang và không nhận thay đổi từ máy khác; áp dụng cho mọi máy đã ghép.',
  namePlaceholder: 'Ví dụ: Công ty ABC',
  remove: 'Xóa không gian',
  removeConfirm:
    'Xóa không gian này cùng toàn bộ công việc và giấy tờ bên trong? Bạn chỉ có thể lấy lại bằng cách khôi phục bản sao lưu.',
  removeEverywhere:
    'Nếu máy này đã ghép với máy khác, không gian cũng bị xóa ở đó. Muốn giữ lại ở đó, hãy tắt “Đồng bộ với các máy đã ghép” của nó trước khi xóa.',
  tabs: {
    dashboard: 'Tổng quan',
    list: 'Danh sách',
    board: 'Bảng công việc',
    documents: 'Giấy tờ',
    templates: 'Mẫu',
    settings: 'Thiết lập',
  },
  personalNote:
    'Mỗi người có một không gian cá nhân duy nhất: có thể đổi tên và màu, không thể xóa hay lưu trữ.',
  general: 'Thông tin chung',
  statuses: 'Trạng thái công việc',
  tags: 'Nhãn (tag)',
  addStatus: 'Thêm trạng thái',
  addTag: 'Thêm nhãn',
  removeTag: 'Xóa nhãn này? Mọi công việc đang gắn nó vẫn còn, chỉ mất nhãn này.',
  documentStatuses: 'Trạng thái giấy tờ riêng',
  documentStatusesHint:
    'Đặt tên trạng thái theo cách làm việc của bạn, ví dụ "Chờ kế toán". Mỗi trạng thái riêng tương ứng một trạng thái có sẵn để tính ngày và thống kê.',
  addDocumentStatus: 'Thêm trạng thái giấy tờ',
  baseStatus: 'Tương ứng với',
  // `statusName` is the displayed name of the built-in status, not its code, since it is printed
  // unchanged.
  standsFor: (statusName: string) => `Tương ứng: ${statusName}`,
  // Pass the name of the status that documents fall back to, not of the one being removed.
  removeDocumentStatus: (statusName: string) =>
    `Xóa trạng thái này? Giấy tờ đang dùng nó vẫn còn, và trở về trạng thái ${statusName}.`,
  backup: 'Sao lưu không gian này',
  backupHint:
    'Tạo một tệp mã hóa chỉ chứa không gian này: công việc, giấy tờ, mẫu và tệp. Khôi phục sẽ thêm thành một không gian mới, không đè lên dữ liệu có sẵn.',
  backupNow: 'Sao lưu không gian',
  backupPassphraseHint:
    'Không bắt buộc, nhưng cần nếu muốn mở trên máy khác mà không có khóa khôi phục của máy này. Tối thiểu 8 ký tự.',
  backedUp: 'Đã sao lưu không gian',
  documentTypes: 'Loại giấy tờ',
  addDocumentType: 'Thêm loại giấy tờ',
  removeDocumentType: 'Xóa loại này? Giấy tờ vẫn còn, chỉ trở thành chưa phân loại.',
  moveTasksTo: 'Chuyển công việc sang',
  removeStatus: 'Xóa trạng thái',
  moveUp: 'Lên',
  moveDown: 'Xuống',
  statusCategories: { todo: 'Chờ', in_progress: 'Đang làm', done: 'Hoàn thành' },
};
