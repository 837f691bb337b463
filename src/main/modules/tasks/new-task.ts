/*
 * Creates a task together with its tags, choices, reminders and first history entry. insertTask
 * first settles status, tags and schedule, which may throw, then writes the task row and at last
 * the records that need its id. status-change.ts calls it with an id of its own for the next
 * occurrence of a series and for the stages copied to it.
 */
import { dayOf } from '@qor/core/dates';
import { notFound } from '@qor/core/errors';
import type { TaskFields } from '@qor/core/payloads';
import { StatusCategory } from '@qor/core/tasks';
import { normalizeSearchText } from '@qor/core/text';
import { derivedId, insertRecord, nextSortOrder } from '../../database/records';
import { requireOwned } from '../workspaces/owned-records';
import { applyChoices } from './classify';
import { resolveSchedule, storedSchedule } from './schedule';
import type { TaskContext } from './task-context';
import { replaceReminders } from './task-reminders';
import type { StatusRow } from './task-repository';

export interface NewTask extends TaskFields {
  /** A new one when left out. */
  id?: string;
  workspaceId: string;
  parentId?: string | null | undefined;
  seriesId?: string | null | undefined;
  title: string;
}

/** What searches look through. */
export function searchText({ title, code, notes }: { title: string; code: string; notes: string }): string {
  return normalizeSearchText(`${title} ${code} ${notes}`);
}

export function requireTags({ db }: TaskContext, workspaceId: string, tagIds: readonly string[]): void {
  for (const tagId of tagIds) requireOwned(db, 'tags', tagId, workspaceId);
}

function chosenStatus({ db, repository }: TaskContext, { workspaceId, statusId }: NewTask): StatusRow {
  if (statusId !== undefined) return requireOwned<StatusRow>(db, 'task_statuses', statusId, workspaceId);
  const status = repository.firstStatus(workspaceId, StatusCategory.TODO);
  if (!status) throw notFound('task_statuses');
  return status;
}

/** Adds a task of the user or an occurrence of a series, with everything that belongs to it. */
export function insertTask(context: TaskContext, input: NewTask): string {
  const { db, repository } = context;
  const { workspaceId, parentId = null, seriesId = null, title, code = '', notes = '', priority = 0 } = input;
  const { tagIds = [], classify = [], reminders = [] } = input;
  // Read once, so that completion, creation and reminders all work from the same instant.
  const now = context.now();
  const status = chosenStatus(context, input);
  requireTags(context, workspaceId, tagIds);
  // With null for the stored schedule, missing dates are filled in as for a new task: without a
  // start and a due date it starts today.
  const schedule = resolveSchedule(null, input, dayOf(now));

  const values = {
    id: input.id,
    workspaceId,
    parentId,
    statusId: status.id,
    seriesId,
    title,
    code,
    notes,
    priority,
    ...storedSchedule(schedule),
    completedAt: status.category === StatusCategory.DONE ? now : null,
    sortOrder: nextSortOrder(db, 'tasks', 'workspace_id = ?', workspaceId),
    searchText: searchText({ title, code, notes }),
  };
  const id = insertRecord(db, 'tasks', values, now);
  const task = { id, workspaceId };
  repository.replaceTags(task, tagIds);
  applyChoices(context, task, classify);
  // Reminder ids follow from the task id and the index, so two computers that make the same next
  // occurrence also give its reminders equal ids.
  replaceReminders(repository, id, reminders, schedule, now, (index) => derivedId(id, 'reminder', index));
  repository.addHistory(task, 'created', null, title);
  return id;
}
