/*
 * Offers the ways to group the task list in a captioned select: by time first, then one choice for
 * each classification, then no grouping. A classification's id is its option value, which
 * taskGroups later looks up among the classifications.
 */
import type { ClassificationRecord } from '../../../../shared/records/workspaces';
import { uiTexts } from '../../../texts/ui-texts';
import { CaptionedSelect } from './captioned-select';
import type { TaskGrouping } from './task-groups';

interface TaskGroupSelectProps {
  value: TaskGrouping;
  onChange(value: TaskGrouping): void;
  classifications: readonly ClassificationRecord[];
}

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
