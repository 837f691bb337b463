/*
 * Lets the user choose the order of the task list from four fixed choices. The pair type ties each
 * value to TaskSort, so a misspelt one does not compile.
 */
import { uiTexts } from '../../../texts/ui-texts';
import { CaptionedSelect } from './captioned-select';
import type { TaskSort } from './task-filters';

const { sorts } = uiTexts.task;
const SORT_CHOICES: readonly (readonly [TaskSort, string])[] = [
  ['due', sorts.due],
  ['priority', sorts.priority],
  ['created', sorts.created],
  ['updated', sorts.updated],
];

export function TaskSortSelect({ value, onChange }: { value: TaskSort; onChange(value: TaskSort): void }) {
  return (
    <CaptionedSelect caption={uiTexts.task.sortBy} options={SORT_CHOICES} value={value} onChange={onChange} />
  );
}
