/*
 * Explains why a task list shows nothing. Filters come first as the reason, with a button to clear
 * them, whatever other periods hold; only without filters does the text tell an empty period from
 * no tasks at all. The hint is left out for a past period.
 */
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { EmptyState } from '../../../ui/empty-state';
import { useWorkspacePeriod } from '../workspace-context';

interface TaskListEmptyProps {
  isFiltered: boolean;
  /** Other periods hold tasks. */
  hasOthers: boolean;
  onClear(): void;
}

export function TaskListEmpty({ isFiltered, hasOthers, onClear }: TaskListEmptyProps) {
  const { isPast } = useWorkspacePeriod();
  if (isFiltered)
    return (
      <EmptyState title={uiTexts.task.noMatch}>
        <Button variant="secondary" onClick={onClear}>
          {uiTexts.task.clearFilters}
        </Button>
      </EmptyState>
    );
  return (
    <EmptyState
      title={hasOthers ? uiTexts.task.emptyPeriod : uiTexts.task.empty}
      hint={!isPast && uiTexts.task.emptyHint}
    />
  );
}
