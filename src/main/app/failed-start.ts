/*
 * Turns an error that kept the window from opening into a message for the user: the state of the
 * data, what can be done, and where the log lies. The error itself is examined first, and the
 * computer's browsers only when it explains nothing. While one message is up, further calls get
 * its promise and open no second box.
 */
import { ErrorCode } from '@qor/core/errors';
import { isDiskFull } from '../base/file-errors';
import type { AppPaths } from '../base/paths';
import { OldBrowserError } from '../platform/browser/launch-browser';
import { browserPaths } from '../platform/browser-path';
import type { MessageBoxes } from '../platform/port';

function stateAfter(error: unknown, { vault }: AppPaths): string {
  // The optional chaining lets null and undefined through, as anything may be thrown. This is the
  // one answer that does not end with `state`.
  if ((error as { code?: unknown } | null)?.code === ErrorCode.FILE_CORRUPTED) {
    return `Dữ liệu trong QOR bị hỏng hoặc bị thiếu. QOR chưa thay đổi gì.\nĐể dùng lại một bản sao lưu, hãy đổi tên thư mục ${vault} rồi mở lại QOR.`;
  }
  const state = 'Dữ liệu của bạn chưa bị thay đổi.';
  if (isDiskFull(error)) return `Ổ đĩa đã đầy. Hãy giải phóng dung lượng rồi thử lại.\n${state}`;
  if (error instanceof OldBrowserError) {
    return `Trình duyệt trên máy này quá cũ để QOR hiện cửa sổ. Hãy cập nhật Microsoft Edge hoặc Google Chrome rồi mở lại QOR.\n${state}`;
  }
  if (browserPaths().length > 0) return state;
  return `Máy này chưa có trình duyệt nào để QOR hiện cửa sổ. Hãy cài Microsoft Edge hoặc Google Chrome rồi mở lại QOR.\n${state}`;
}

let showing: Promise<void> | null = null;

/** Says why there is no window. Whoever clicks an icon that opens nothing does so several times, and reads it once. */
export function tellFailedStart(messages: MessageBoxes, error: unknown, paths: AppPaths): Promise<void> {
  const text = `${stateAfter(error, paths)}\nChi tiết được ghi tại: ${paths.logs}`;
  // The right side runs only while nothing is showing. Clearing in `finally` lets a later failure
  // be told even if the box itself failed.
  showing ??= messages.showError('QOR không thể khởi động', text).finally(() => {
    showing = null;
  });
  return showing;
}
