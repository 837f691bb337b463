/*
 * Checks the wording of history lines for tasks and documents, and of the list that mixes both.
 */
import { expect, it } from 'vitest';
import { describeActivity, describeDocumentChange, describeTaskChange } from './history-texts';

/**
 * Null stands for a side of the change that has no value.
 */
const change = (action: string, oldValue: string | null = null, newValue: string | null = null) => ({
  action,
  oldValue,
  newValue,
});

// Priority "0" is a value with a name of its own, while null reads as "Không có". An action
// without a known label is told by its raw name and values.
it.each([
  [change('created', null, 'Nộp tờ khai'), 'Tạo công việc'],
  [change('priority', '0', '3'), 'Ưu tiên: Không → Cao'],
  [change('due', null, '2026-03-20 14:30'), 'Hạn: Không có → 20/03/2026 14:30'],
  [change('attachment_removed', 'tờ khai.pdf'), 'Xóa đính kèm: tờ khai.pdf'],
  [change('notes'), 'Sửa ghi chú'],
  [change('from a later version', 'a', 'b'), 'from a later version: a → b'],
])('tells a change of a task: %j', (entry, text) => {
  expect(describeTaskChange(entry)).toBe(text);
  expect(describeActivity({ ...entry, subject: 'task' })).toBe(text);
});

// Unlike a task, a document leaves out a missing old value, and names a missing new one only when
// something was removed. A removed file shows just its name.
it.each([
  [change('status', 'draft', 'submitted'), 'Trạng thái: Nháp → Đã trình'],
  [change('expires_on', null, '2026-03-07'), 'Hết hiệu lực: 07/03/2026'],
  [change('expires_on', '2026-03-07'), 'Hết hiệu lực: 07/03/2026 → Không có'],
  [change('file_removed', 'tờ trình.pdf'), 'Xóa tệp: tờ trình.pdf'],
  [change('deleted'), 'Xóa'],
])('tells a change of a document: %j', (entry, text) => {
  expect(describeDocumentChange(entry)).toBe(text);
});

it('names a new document as one where tasks stand beside it', () => {
  expect(describeActivity({ ...change('created', null, 'Tờ trình'), subject: 'document' })).toBe(
    'Tạo giấy tờ',
  );
});
