/*
 * Offers two selects for a task list, one for how tasks are grouped and one for how they are
 * sorted. Both are controlled by the parent through value and onChange, and both are drawn by the
 * same captioned select. Grouping shows its caption, while sorting leaves it to screen readers and
 * the tooltip.
 */
import { useId } from 'react';
import type { ClassificationRecord } from '../../../../shared/records/workspaces';
import { uiTexts } from '../../../texts/ui-texts';
import { classes } from '../../../ui/classes';
import { Select } from '../../../ui/inputs';
import type { TaskSort } from './task-filters';
import type { TaskGrouping } from './task-groups';
import './task-list.css';

interface CaptionedSelectProps<Value extends string> {
  caption: string;
  /** Without it the caption is heard, not seen. */
  showCaption?: boolean;
  /**
   * These pairs are the source of the values that the change handler casts to Value, so each must
   * be a real Value.
   */
  options: readonly (readonly [value: Value, text: string])[];
  value: Value;
  onChange(value: Value): void;
}

/** A choice in a tool bar, as wide as what is chosen. */
function CaptionedSelect<Value extends string>({
  caption,
  showCaption = false,
  options,
  value,
  onChange,
}: CaptionedSelectProps<Value>) {
  // Links label and select; a fixed id would clash once both selects are on one screen.
  const selectId = useId();
  return (
    <div className="captioned-select">
      <label
        htmlFor={selectId}
        className={classes('captioned-select__caption', !showCaption && 'visually-hidden')}
      >
        {caption}
      </label>
      <Select
        id={selectId}
        title={caption}
        value={value}
        onChange={({ target }) => onChange(target.value as Value)}
      >
        {options.map(([optionValue, text]) => (
          <option key={optionValue} value={optionValue}>
            {text}
          </option>
        ))}
      </Select>
    </div>
  );
}

interface TaskGroupSelectProps {
  value: TaskGrouping;
  onChange(value: TaskGrouping): void;
  classifications: readonly ClassificationRecord[];
}

/**
 * The classifications stand between the fixed entries 'time' and 'none', with their ids as values.
 * A workspace with two of them thus offers four groupings.
 */
export function TaskGroupSelect({ value, onChange, classifications }: TaskGroupSelectProps) {
  return (
    <CaptionedSelect
      caption={uiTexts.task.groupBy}
      showCaption
      options={[
        ['time', uiTexts.task.groupByTime],
        ...classifications.map(({ id, name }): [string, string] => [id, name]),
        ['none', uiTexts.task.groupByNone],
      ]}
      value={value}
      onChange={onChange}
    />
  );
}

const { sorts } = uiTexts.task;
/**
 * The order here is the order in the menu. The texts depend on no props, so the pairs are built
 * once when the module loads.
 */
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
