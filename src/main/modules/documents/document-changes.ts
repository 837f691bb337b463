import type { DocumentWithNotes } from '../../../shared/records/documents';
import type { RecordedChange } from '../activity/history-rows';

/** The fields whose values the history keeps, in the order in which it tells them. */
const TRACKED = {
  title: 'title',
  number: 'number',
  status: 'status',
  documentDate: 'document_date',
  submittedOn: 'submitted_on',
  completedOn: 'completed_on',
  expiresOn: 'expires_on',
} as const;

/** What a reference to another record is told by. */
const REFERENCES = [
  { action: 'type', id: 'typeId', name: 'typeName' },
  { action: 'custom_status', id: 'customStatusId', name: 'customStatusName' },
  { action: 'task', id: 'taskId', name: 'taskTitle' },
] as const;

export function changesBetween(before: DocumentWithNotes, after: DocumentWithNotes): RecordedChange[] {
  const changes: RecordedChange[] = [];
  for (const [key, action] of Object.entries(TRACKED)) {
    const oldValue = before[key as keyof typeof TRACKED];
    const newValue = after[key as keyof typeof TRACKED];
    if (oldValue !== newValue) changes.push({ action, oldValue, newValue });
  }
  for (const { action, id, name } of REFERENCES) {
    if (before[id] !== after[id]) changes.push({ action, oldValue: before[name], newValue: after[name] });
  }
  // Notes are long: only that they changed is kept.
  if (before.notes !== after.notes) changes.push({ action: 'notes' });
  return changes;
}
