/*
 * Gives the user a sentence for each failure the program can name. The keys in capitals are error
 * codes, so the code that arrives with a failure selects its text; the remaining keys are phrases
 * that screens use by name. Each text says what went wrong and, where the user can do something
 * about it, what to try next. Every value is a plain string without parameters, so details such as
 * a file's name or a waiting time have to be shown beside it.
 */
import { MAX_TEMPLATE_BYTES } from '@qor/core/limits';

/**
 * A key in capitals has to match its error code letter for letter, because the lookup goes by that
 * string. INTERNAL carries the general wording for unexpected errors. The template size is worked
 * out from the shared limit when the module loads: a limit of 10,485,760 bytes would read "10 MB",
 * and one that isn't a multiple of 2 ** 20 would show a fraction. The other figures, such as 100
 * MB for a file, 4 GB for a workspace and 50 devices, are written into the sentences and have to
 * be changed by hand along with the limits they quote.
 */
export const errors = {
  VALIDATION: 'Dữ liệu nhập chưa hợp lệ.',
  NOT_FOUND: 'Mục này không còn tồn tại.',
  START_AFTER_DUE: 'Ngày bắt đầu phải trước hoặc trùng với hạn.',
  CONFLICT: 'Không thể thực hiện: tên đã được dùng hoặc dữ liệu vừa thay đổi.',
  LOCKED: 'QOR đang khóa.',
  INVALID_STATE: 'Không thể thực hiện thao tác này lúc này.',
  WRONG_SECRET:
    'Mật khẩu hoặc khóa khôi phục không đúng. Hãy kiểm tra bộ gõ tiếng Việt và phím Caps Lock rồi nhập lại.',
  TOO_MANY_ATTEMPTS:
    'Sai quá nhiều lần. Vui lòng chờ rồi thử lại. Hãy kiểm tra bộ gõ tiếng Việt và phím Caps Lock.',
  BACKUP_INVALID: 'Tệp sao lưu bị hỏng hoặc không phải của QOR. Dữ liệu hiện tại không bị ảnh hưởng.',
  BACKUP_TOO_NEW: 'Tệp sao lưu được tạo từ phiên bản QOR mới hơn. Hãy cập nhật ứng dụng.',
  FILE_TOO_LARGE: 'Tệp quá lớn (tối đa 100 MB).',
  FILE_UNREADABLE: 'Không đọc được tệp này.',
  FILE_CORRUPTED: 'Tệp trong QOR bị hỏng hoặc bị thiếu.',
  FILE_NOT_ARRIVED:
    'Tệp này chưa về đến máy này. QOR sẽ tự lấy tệp từ máy kia khi cả hai máy cùng mở QOR trong một mạng.',
  PRINTER_MISSING: 'Máy in này không còn trên máy. Hãy chọn máy in khác.',
  PRINT_FAILED: 'Không in được. Hãy kiểm tra máy in rồi thử lại.',
  TEMPLATE_INVALID: 'Tệp này không phải tệp Excel hoặc Word hợp lệ.',
  TEMPLATE_UNSUPPORTED:
    'Chỉ dùng được tệp .xlsx và .docx. Tệp có macro hoặc đặt mật khẩu: hãy lưu lại thành .xlsx / .docx trước.',
  workbookOnly: 'Chỉ dùng được tệp .xlsx. Tệp có macro hoặc đặt mật khẩu: hãy lưu lại thành .xlsx trước.',
  TEMPLATE_OLD_FORMAT:
    'Tệp .doc và .xls là định dạng cũ. Hãy mở bằng Word hoặc Excel, chọn Lưu thành (Save As) rồi chọn .docx hoặc .xlsx.',
  SHEET_EDIT: 'Không sửa được bảng như vậy.',
  TEMPLATE_TOO_LARGE: `Tệp quá lớn để làm mẫu (tối đa ${MAX_TEMPLATE_BYTES / 2 ** 20} MB).`,
  TEMPLATE_TOO_SLOW: 'Tệp này mất quá nhiều thời gian để đọc nên QOR đã dừng lại. Hãy thử lại sau ít phút.',
  TEMPLATE_CELL: 'Có vị trí của mẫu không ghi được. Hãy xem lại vị trí các ô nhập trong mẫu.',
  TEMPLATE_VALUES: 'Có ô còn thiếu hoặc nhập chưa đúng. Hãy xem các ô được đánh dấu.',
  KEY_NOT_SAVED: 'Windows chưa lưu được khóa bảo vệ của máy này. Hãy chờ một chút rồi thử lại.',
  DISK_FULL: 'Ổ đĩa đã đầy. Hãy giải phóng dung lượng rồi thử lại.',
  DATABASE_DAMAGED:
    'Dữ liệu trên máy này bị hỏng một phần nên không sao lưu được nữa. Hãy khôi phục bản sao lưu gần nhất trong Cài đặt, Sao lưu. Nếu QOR không mở được: thoát hẳn QOR, đổi tên thư mục data/vault, mở lại rồi khôi phục từ màn hình đầu tiên.',
  FILE_IN_USE:
    'Tệp này đang mở trong một chương trình khác, hoặc chỉ cho đọc. Hãy đóng tệp rồi lưu lại, hoặc lưu với tên khác.',
  FOLDER_READ_ONLY: 'Thư mục này không cho ghi tệp. Hãy chọn thư mục khác.',
  FOLDER_MISSING: 'Thư mục này không còn nữa. Hãy kiểm tra ổ đĩa hoặc chọn thư mục khác.',
  LAN_UNAVAILABLE: 'Máy này chưa có nơi bảo vệ khóa của Windows nên không kết nối thiết bị được.',
  LAN_UNREACHABLE:
    'Không kết nối được thiết bị đó. Kiểm tra hai máy cùng một mạng, máy kia đang mở QOR, và tường lửa cho phép QOR.',
  LAN_NOT_LOCAL: 'Chỉ kết nối được thiết bị trong mạng nội bộ (ví dụ 192.168.x.x hoặc 10.x.x.x).',
  LAN_NOT_PAIRABLE:
    'Máy kia chưa cho phép ghép. Trên máy đó, mở Cài đặt → Thiết bị và bấm Cho phép tìm thấy và ghép.',
  LAN_WRONG_CODE: 'Mã kết nối không đúng hoặc đã hết hạn. Hãy xem lại mã trên máy kia.',
  LAN_LOCKED_OUT: 'Nhập sai quá nhiều lần. Máy kia tạm khóa việc ghép, hãy thử lại sau.',
  LAN_REJECTED: 'Máy kia đã từ chối, hoặc không ai trả lời.',
  LAN_NOT_TRUSTED: 'Hai máy chưa ghép với nhau, hoặc máy kia đã gỡ máy này. Hãy ghép lại.',
  LAN_NOT_RECEIVING: 'Máy kia đang tắt nhận không gian từ thiết bị đã ghép.',
  LAN_CHANGED_DEVICE:
    'Ở địa chỉ đó bây giờ là một máy khác. Hãy để máy kia hiện lên khi tìm thiết bị rồi thử lại.',
  LAN_TOO_LARGE: 'Không gian này quá lớn để gửi qua mạng (tối đa 4 GB).',
  LAN_TOO_MANY: 'Đã ghép tối đa 50 thiết bị. Hãy gỡ bớt một thiết bị.',
  LAN_VERSION: 'Hai máy đang dùng hai phiên bản QOR khác nhau. Hãy cập nhật QOR trên cả hai máy.',
  LAN_TIMEOUT: 'Máy kia không trả lời kịp. Hãy thử lại.',
  LAN_PROTOCOL: 'Thiết bị kia trả lời không đúng cách. Hai máy cần dùng cùng phiên bản QOR.',
  UPDATE_UNAVAILABLE: 'Bản QOR này chưa có kênh cập nhật. Hãy tải bản mới từ nơi bạn nhận QOR.',
  UPDATE_OFFLINE: 'Không kết nối được máy chủ cập nhật. Kiểm tra mạng rồi thử lại.',
  UPDATE_INVALID:
    'Bản cập nhật tải về không đúng chữ ký hoặc bị hỏng nên đã bị bỏ đi. QOR hiện tại không bị ảnh hưởng.',
  UPDATE_NOT_READY: 'Bản cập nhật chưa tải xong.',
  UPDATE_BACKUP_FAILED: 'Không sao lưu được dữ liệu nên chưa cập nhật. Hãy kiểm tra ổ đĩa rồi thử lại.',
  RESTART_REQUIRED: 'QOR vừa được cập nhật. Hãy thoát hẳn QOR rồi mở lại.',
  ACCOUNT_OFFLINE: 'Không kết nối được máy chủ tài khoản QOR. Kiểm tra mạng rồi thử lại.',
  ACCOUNT_UNAVAILABLE: 'Máy chủ tài khoản QOR đang bận hoặc bảo trì. Hãy thử lại sau ít phút.',
  INTERNAL: 'Có lỗi ngoài dự kiến. Dữ liệu đã lưu không bị ảnh hưởng.',
  crashTitle: 'Giao diện gặp lỗi',
  crashBody: 'Dữ liệu của bạn vẫn an toàn. Hãy tải lại giao diện.',
  reload: 'Tải lại',
};
