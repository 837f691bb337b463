/*
 * Turns the chosen filters into labelled chips, each with the patch that takes its filter away. It
 * only reads the filters and the workspace; applying a reset is up to the caller.
 */
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { uiTexts } from '../../../texts/ui-texts';
import type { TaskFilters } from './task-filters';

export interface TaskFilterChip {
  key: string;
  label: string;
  /** Takes the filter away. */
  reset: Partial<TaskFilters>;
}

const nameOf = (records: readonly { id: string; name: string }[], id: string | undefined) =>
  records.find((record) => record.id === id)?.name;

/** The chosen filters in words. What is no longer in the workspace has none. */
export function activeFilterChips(filters: TaskFilters, workspace: WorkspaceDetails): TaskFilterChip[] {
  const { statusId, priority, term, tagId, options } = filters;
  // Filters that aren't set get a falsy label here and are sorted out at the end. The order of the
  // rows is the order of the chips.
  const chips: [key: string, label: string | undefined, reset: Partial<TaskFilters>][] = [
    ['status', nameOf(workspace.statuses, statusId), { statusId: '' }],
    ['priority', priority && uiTexts.task.priorities[Number(priority)], { priority: '' }],
    ['term', term && uiTexts.task.terms[term], { term: '' }],
    ['tag', nameOf(workspace.tags, tagId), { tagId: '' }],
    ...workspace.classifications.map(({ id, name, options: choices }): (typeof chips)[number] => {
      // `others` holds the choices of the remaining classifications, so dropping one chip leaves
      // those alone.
      const { [id]: chosen, ...others } = options;
      const option = nameOf(choices, chosen);
      return [id, option && `${name}: ${option}`, { options: others }];
    }),
  ];
  return chips.flatMap(([key, label, reset]) => (label ? [{ key, label, reset }] : []));
}
