/*
 * Draws one day of the month grid as a button that reports its date when pressed. The bare number
 * is for the eye only; a hidden text gives screen readers the full date and the task count.
 */
import { formatDay } from '@qor/core/formats';
import './calendar-day-cell.css';
import { uiTexts } from '../../../texts/ui-texts';
import { classes } from '../../../ui/classes';

interface CalendarDayCellProps {
  date: string;
  count: number;
  /** Belongs to the month before or after. */
  isOutside: boolean;
  isToday: boolean;
  isSelected: boolean;
  onSelect(date: string): void;
}

/**
 * The date must have the form YYYY-MM-DD: slice(8) takes "09" from "2026-03-09", and Number drops
 * the leading zero to show 9.
 */
export function CalendarDayCell({
  date,
  count,
  isOutside,
  isToday,
  isSelected,
  onSelect,
}: CalendarDayCellProps) {
  return (
    <button
      type="button"
      className={classes('calendar-day', isOutside && 'calendar-day--outside')}
      aria-pressed={isSelected}
      aria-current={isToday ? 'date' : undefined}
      onClick={() => onSelect(date)}
    >
      <span className="visually-hidden">{uiTexts.calendar.day(formatDay(date), count)}</span>
      <span aria-hidden="true" className="calendar-day__number">
        {Number(date.slice(8))}
      </span>
    </button>
  );
}
