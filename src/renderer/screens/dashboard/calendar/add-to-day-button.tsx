/*
 * A plus button that opens the new task dialog with the given day already filled in as its due
 * date.
 */
import { useUiStore } from '../../../client/ui-state';
import { uiTexts } from '../../../texts/ui-texts';
import { IconButton } from '../../../ui/icon-button';

export function AddToDayButton({ date }: { date: string }) {
  const openDialog = useUiStore((state) => state.openDialog);
  return (
    <IconButton
      icon="plus"
      label={uiTexts.calendar.addToDay}
      onClick={() => openDialog('newTask', { dueDate: date })}
    />
  );
}
