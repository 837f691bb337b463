import type { TaskDetails } from '../../shared/records/tasks';
import type { WorkspaceDetails } from '../../shared/records/workspaces';

/** An open task of the accounting office below, due in March 2026. */
export function taskDetails(fields: Partial<TaskDetails> = {}): TaskDetails {
  // Nothing is derived from the given fields. A task with the status 'doing' also needs its
  // statusName, statusCategory and statusColor, and one with subtasks needs its own subtaskTotal
  // and subtaskDone.
  return {
    id: 'task',
    workspaceId: 'office',
    parentId: null,
    parentTitle: null,
    statusId: 'todo',
    statusName: 'Cần làm',
    statusCategory: 'todo',
    statusColor: 'slate',
    seriesId: null,
    title: 'Nộp tờ khai thuế GTGT',
    code: '',
    priority: 0,
    startDate: '2026-03-10',
    dueDate: '2026-03-20',
    dueTime: null,
    recurrence: null,
    completedAt: null,
    pinnedAt: null,
    sortOrder: 0,
    createdAt: 0,
    updatedAt: 0,
    notes: '',
    hasNotes: false,
    workspaceName: 'Kế toán An Bình',
    workspaceColor: 'teal',
    tags: [],
    options: [],
    subtaskTotal: 0,
    subtaskDone: 0,
    attachmentCount: 0,
    reminders: [],
    subtasks: [],
    ...fields,
  };
}

export function workspaceDetails(fields: Partial<WorkspaceDetails> = {}): WorkspaceDetails {
  return {
    id: 'office',
    name: 'Kế toán An Bình',
    kind: 'company',
    color: 'teal',
    description: '',
    isArchived: false,
    syncEnabled: true,
    statuses: [
      { id: 'todo', name: 'Cần làm', category: 'todo', color: 'slate' },
      { id: 'doing', name: 'Đang làm', category: 'in_progress', color: 'blue' },
      { id: 'done', name: 'Xong', category: 'done', color: 'green' },
    ],
    tags: [],
    classifications: [],
    documentStatuses: [],
    documentTypes: [],
    ...fields,
  };
}
