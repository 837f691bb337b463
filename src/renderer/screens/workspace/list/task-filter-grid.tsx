/*
 * Draws the selects for status, priority, term and tag, and one for each classification of the
 * workspace. It keeps no state: values come from `filters`, and each choice goes back through
 * setFilter as a patch. The tag select is left out when the workspace has no tags.
 */
import { TASK_TERMS } from '@qor/core/tasks';
import { uiTexts } from '../../../texts/ui-texts';
import { FilterSelect } from '../../../ui/filter-select';
import type { TaskFilterProps } from './task-filter-bar';
import type { TaskFilters } from './task-filters';

type Choices = readonly (readonly [value: string, text: string])[];

/**
 * Each value is the index of its name as a string, so reordering the texts would change what a
 * chosen priority means.
 */
const PRIORITY_CHOICES: Choices = uiTexts.task.priorities.map((name, priority) => [String(priority), name]);
const TERM_CHOICES: Choices = TASK_TERMS.map((term) => [term, uiTexts.task.terms[term]]);

/**
 * Brings records into the pairs of value and text that FilterSelect is given, with the id as
 * value.
 */
const choicesOf = (records: readonly { id: string; name: string }[]): Choices =>
  records.map(({ id, name }) => [id, name]);

export function TaskFilterGrid({ id, filters, setFilter, workspace }: TaskFilterProps & { id: string }) {
  const { statuses, tags, classifications } = workspace;

  // Options are one nested object, so a single choice is sent together with the others. With { a:
  // '1' }, choosing '5' for 'b' sends { a: '1', b: '5' }, and an empty choice for 'a' sends {}.
  function chooseOption(classificationId: string, optionId: string): void {
    const { [classificationId]: _, ...others } = filters.options;
    setFilter({ options: optionId ? { ...others, [classificationId]: optionId } : others });
  }

  return (
    <div id={id} className="task-filter-grid">
      <FilterSelect
        label={uiTexts.task.anyStatus}
        value={filters.statusId}
        options={choicesOf(statuses)}
        onChange={(statusId) => setFilter({ statusId })}
      />
      <FilterSelect
        label={uiTexts.task.anyPriority}
        value={filters.priority}
        options={PRIORITY_CHOICES}
        onChange={(priority) => setFilter({ priority: priority as TaskFilters['priority'] })}
      />
      <FilterSelect
        label={uiTexts.task.anyTerm}
        value={filters.term}
        options={TERM_CHOICES}
        onChange={(term) => setFilter({ term: term as TaskFilters['term'] })}
      />
      {tags.length > 0 && (
        <FilterSelect
          label={uiTexts.task.anyTag}
          value={filters.tagId}
          options={choicesOf(tags)}
          onChange={(tagId) => setFilter({ tagId })}
        />
      )}
      {classifications.map((classification) => (
        <FilterSelect
          key={classification.id}
          label={uiTexts.task.anyOption(classification.name)}
          value={filters.options[classification.id] ?? ''}
          options={choicesOf(classification.options)}
          onChange={(optionId) => chooseOption(classification.id, optionId)}
        />
      ))}
    </div>
  );
}
