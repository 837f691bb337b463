/*
 * Stores the options chosen for a task, once each classification and option is found to belong to
 * the task's workspace and to each other. `changeChoices` lets `applyChoices` write first, then
 * compares its answer with the options in `task`, which must therefore have been read before the
 * call.
 */
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { TaskFields } from '@qor/core/payloads';
import type { TaskOptionRecord } from '../../../shared/records/tasks';
import { requireOwned } from '../workspaces/owned-records';
import type { TaskContext } from './task-context';
import type { TaskKey } from './task-repository';

export type Choices = NonNullable<TaskFields['classify']>;

interface Classification {
  workspaceId: string;
  name: string;
}

interface Option extends Classification {
  id: string;
  classificationId: string;
}

/** One option of a classification at most; null leaves the task without any. */
export function applyChoices({ db, repository }: TaskContext, task: TaskKey, choices: Choices) {
  // Each choice is checked and written before the next one is looked at, so an error in the second
  // comes after the first was stored.
  return choices.map(({ classificationId, optionId }) => {
    const { name } = requireOwned<Classification>(db, 'classifications', classificationId, task.workspaceId);
    const option =
      optionId === null
        ? null
        : requireOwned<Option>(db, 'classification_options', optionId, task.workspaceId);
    // Sharing a workspace is not enough: an option of one classification could otherwise be stored
    // under another.
    if (option && option.classificationId !== classificationId) {
      throw new DomainError(ErrorCode.VALIDATION, 'The option belongs to another classification');
    }
    repository.setOption(task, classificationId, optionId);
    return { classificationId, name, option };
  });
}

/** The same with an entry in the history for each choice that differs from the one before. */
export function changeChoices(
  context: TaskContext,
  task: TaskKey & { options: readonly TaskOptionRecord[] },
  choices: Choices,
): void {
  for (const { classificationId, name, option } of applyChoices(context, task, choices)) {
    const before = task.options.find((earlier) => earlier.classificationId === classificationId);
    // No option before and null now are both undefined here, so nothing is recorded.
    if (before?.id === option?.id) continue;
    // An option "High" of "Priority" becomes "Priority: High"; null stands for no option on that
    // side of the change.
    const described = (chosen: { name: string } | null | undefined) =>
      chosen ? `${name}: ${chosen.name}` : null;
    context.repository.addHistory(task, 'classification', described(before), described(option));
  }
}
