import { ActivitySubject } from '@qor/core/activity';
import { isValidDateKey } from '@qor/core/dates';
import { formatDay } from '@qor/core/formats';
import type { ActivityEntry } from '../../../shared/records/activity';
import type { HistoryEntry } from '../../../shared/records/history';
import { entryOf } from '../../texts/entry-of';
import { uiTexts } from '../../texts/ui-texts';

export type Change = Pick<HistoryEntry, 'action' | 'oldValue' | 'newValue'>;

/** Of tasks and of documents. */
const DATE_ACTIONS: ReadonlySet<string> = new Set([
  'start',
  'due',
  'document_date',
  'submitted_on',
  'completed_on',
  'expires_on',
]);

/** The history keeps "2026-03-05" or "2026-03-05 09:00". */
function dateText(value: string): string {
  const [date = '', ...time] = value.split(' ');
  return isValidDateKey(date) ? [formatDay(date), ...time].join(' ') : value;
}

function taskValue(action: string, value: string | null): string {
  if (!value) return uiTexts.common.none;
  if (DATE_ACTIONS.has(action)) return dateText(value);
  return (action === 'priority' && uiTexts.task.priorities[Number(value)]) || value;
}

/** One line of a task's history: "Ưu tiên: Không → Cao". */
export function describeTaskChange({ action, oldValue, newValue }: Change): string {
  const label = entryOf(uiTexts.history, action) ?? action;
  if (action === 'attachment_added') return `${label}: ${newValue}`;
  if (action === 'attachment_removed') return `${label}: ${oldValue}`;
  if (action === 'created' || (!oldValue && !newValue)) return label;
  return `${label}: ${taskValue(action, oldValue)} → ${taskValue(action, newValue)}`;
}

function documentValue(action: string, value: string): string {
  if (action === 'status') return entryOf(uiTexts.document.statuses, value) ?? value;
  return DATE_ACTIONS.has(action) ? dateText(value) : value;
}

/** One line of a document's history: "Trạng thái: Nháp → Đã trình", "Loại: Công văn", "Loại: Công văn → Không có". */
export function describeDocumentChange({ action, oldValue, newValue }: Change): string {
  const label = entryOf(uiTexts.document.actions, action) ?? action;
  const values = [oldValue, newValue].flatMap((value) => (value ? [documentValue(action, value)] : []));
  if (oldValue && !newValue && action !== 'file_removed') values.push(uiTexts.common.none);
  return values.length > 0 ? `${label}: ${values.join(' → ')}` : label;
}

/** What was done, in a list where tasks and documents stand side by side. */
export function describeActivity(entry: Change & Pick<ActivityEntry, 'subject'>): string {
  if (entry.subject === ActivitySubject.TASK) return describeTaskChange(entry);
  return entry.action === 'created' ? uiTexts.activity.documentCreated : describeDocumentChange(entry);
}
