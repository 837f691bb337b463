/*
 * Draws a one-line form that creates a task from the typed title. The period on screen decides the
 * rest: a past one draws no form, a future one lends its bounds as start and due date, and one
 * that is neither sends no dates.
 */
import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { formatDay } from '@qor/core/formats';
import './task-list.css';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Icon } from '../../../ui/icon';
import { TextInput } from '../../../ui/inputs';
import { useAddLine } from '../../shared/use-add-line';
import { useWorkspacePeriod } from '../workspace-context';

interface QuickAddTaskProps {
  workspaceId: string;
  /** Without a status the task is yet to be done. */
  statusId?: string;
}

/** Adds tasks to the period on screen, one per line. Nothing is added to the past. */
export function QuickAddTask({ workspaceId, statusId }: QuickAddTaskProps) {
  const run = useAction();
  const { bounds, isPast, isFuture } = useWorkspacePeriod();
  // Null unless the period lies ahead. The dates that are sent and the placeholder that announces
  // the due day both hang on it, so they agree.
  const future = isFuture ? bounds : null;
  const { form, input } = useAddLine(
    (title) =>
      run(() =>
        ipcClient.tasks.create({
          workspaceId,
          title,
          ...(statusId && { statusId }),
          ...(future && { startDate: future.from, dueDate: future.to }),
        }),
      ),
    `${workspaceId} ${statusId}`,
  );
  // Must stay below the hooks, as React needs the same hooks called on each render.
  if (isPast) return null;

  const placeholder = future ? uiTexts.task.quickAddDue(formatDay(future.to)) : uiTexts.task.quickAdd;
  return (
    <form className="quick-add-task" {...form}>
      <Icon name="plus" />
      <TextInput maxLength={MAX_TITLE_LENGTH} placeholder={placeholder} aria-label={placeholder} {...input} />
    </form>
  );
}
