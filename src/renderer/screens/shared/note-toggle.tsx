import { useState } from 'react';
import './pickers.css';
import { classes } from '../../ui/classes';
import { CommitInput } from '../../ui/commit-input';

interface NoteToggleProps {
  value: string;
  /** The accessible name of the editor. */
  label: string;
  /** What the button does, for assistive technology. */
  editLabel: string;
  placeholder: string;
  maxLength: number;
  onCommit(text: string): unknown;
}

/** Notes are continued more often than begun anew. Not made anew for each drawing, which would move the caret. */
const putCaretAtEnd = (field: HTMLTextAreaElement | null) => field?.setSelectionRange(-1, -1);

/** A note to read; a click turns it into an editor for good. */
export function NoteToggle({ value, label, editLabel, placeholder, maxLength, onCommit }: NoteToggleProps) {
  const [isEditing, setIsEditing] = useState(false);
  if (isEditing)
    return (
      <CommitInput
        as="textarea"
        ref={putCaretAtEnd}
        autoFocus
        rows={3}
        aria-label={label}
        value={value}
        maxLength={maxLength}
        onCommit={onCommit}
      />
    );
  return (
    <button
      type="button"
      className={classes('note-toggle', !value && 'note-toggle--empty')}
      onClick={() => setIsEditing(true)}
    >
      <span className="visually-hidden">{editLabel} </span>
      <span className="note-toggle__text few-lines">{value || placeholder}</span>
    </button>
  );
}
