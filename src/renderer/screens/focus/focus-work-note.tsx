import { MAX_NOTES_LENGTH } from '@qor/core/limits';
import type { TaskWithNotes } from '../../../shared/records/tasks';
import { uiTexts } from '../../texts/ui-texts';
import { NoteToggle } from '../shared/note-toggle';
import { useTaskActions } from '../tasks/use-task-actions';

/** Made anew for each task, so that what was typed never moves on to another one. */
export function FocusWorkNote({ task: { id, title, notes } }: { task: TaskWithNotes }) {
  const { update } = useTaskActions();
  return (
    <NoteToggle
      key={id}
      value={notes}
      label={uiTexts.focus.workNote(title)}
      editLabel={uiTexts.focus.editWorkNote(title)}
      placeholder={uiTexts.focus.addWorkNote}
      maxLength={MAX_NOTES_LENGTH}
      onCommit={(text) => update(id, { notes: text })}
    />
  );
}
