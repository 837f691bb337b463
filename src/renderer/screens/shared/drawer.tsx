/*
 * Holds the parts of a drawer: a title to edit, a list of reminders and a history that unfolds.
 * None of them keeps records itself: data comes in through props, with functions that put an entry
 * into words, and edits and removals go back through callbacks.
 */
import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { formatDateTime } from '@qor/core/formats';
import { memo } from 'react';
import type { HistoryEntry } from '../../../shared/records/history';
import './drawer.css';
import { uiTexts } from '../../texts/ui-texts';
import { CommitInput } from '../../ui/commit-input';
import { Icon } from '../../ui/icon';
import { IconButton } from '../../ui/icon-button';

interface DrawerTitleProps {
  label: string;
  value: string;
  onCommit(title: string): unknown;
}

/** One paragraph that is as high as it needs: long titles are read here. */
export function DrawerTitle({ label, value, onCommit }: DrawerTitleProps) {
  return (
    <CommitInput
      as="textarea"
      required
      rows={1}
      className="drawer-title"
      aria-label={label}
      maxLength={MAX_TITLE_LENGTH}
      value={value}
      onKeyDown={(event) => {
        // Enter would otherwise put a line break into the title.
        if (event.key === 'Enter') event.preventDefault();
      }}
      // A pasted text may have lines.
      onCommit={(text) => onCommit(text.replace(/\s*\n\s*/g, ' '))}
    />
  );
}

/**
 * Generic, so that `describe` and `onRemove` get back the caller's own type of reminder.
 */
interface ReminderListProps<Reminder> {
  reminders: readonly Reminder[];
  describe(reminder: Reminder): string;
  /**
   * Gets the text that `describe` returned, so that each button can name the reminder it removes.
   */
  removeLabel(description: string): string;
  onRemove(reminder: Reminder): void;
}

/**
 * Asks only for an id, which keys the rows, and for `firedAt`, which is null until the reminder
 * has fired.
 */
export function ReminderList<Reminder extends { id: string; firedAt: number | null }>({
  reminders,
  describe,
  removeLabel,
  onRemove,
}: ReminderListProps<Reminder>) {
  // Without reminders there is no empty list in the page.
  if (reminders.length === 0) return null;
  return (
    <ul className="drawer-reminders">
      {reminders.map((reminder) => {
        // Kept apart from the fired mark, which is shown in the row but left out of the button's
        // label.
        const text = describe(reminder);
        return (
          <li key={reminder.id} className="drawer-reminders__item">
            <Icon name="bell" size={14} />
            <span className="drawer-reminders__text">
              {reminder.firedAt === null ? text : `${text} · ${uiTexts.reminder.fired}`}
            </span>
            <IconButton icon="close" label={removeLabel(text)} onClick={() => onRemove(reminder)} />
          </li>
        );
      })}
    </ul>
  );
}

interface DrawerHistoryProps {
  title: string;
  items: readonly HistoryEntry[];
  describe(entry: HistoryEntry): string;
}

/**
 * Drawn again only when a prop changes by identity. A caller that passes a new `describe` or
 * `items` at each drawing loses the benefit, and one that changes `items` in place won't see the
 * new entries. Entries appear in the order given.
 */
export const DrawerHistory = memo(function DrawerHistory({ title, items, describe }: DrawerHistoryProps) {
  return (
    <details className="drawer-history">
      <summary className="drawer-history__summary">
        <Icon name="right" />
        {title}
      </summary>
      <ul>
        {items.map((entry) => (
          <li key={entry.id} className="drawer-history__item">
            <span className="drawer-history__text">{describe(entry)}</span>
            <span className="muted small">{formatDateTime(entry.createdAt)}</span>
          </li>
        ))}
      </ul>
    </details>
  );
});
