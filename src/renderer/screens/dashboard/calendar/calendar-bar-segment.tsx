/*
 * Draws the part of a task's bar that falls in one week as a button that opens the task. The
 * segment gives the columns and lane, which become a grid position, while the task's state picks
 * colour, icon and style. The visible text is hidden from assistive technology, since the title
 * already names the button.
 */
import type { CalendarSegment, CalendarState } from '@qor/core/calendar';
import { progressColorVar } from '@qor/core/colors';
import { type CSSProperties, memo } from 'react';
import './calendar-bar-segment.css';
import { useUiStore } from '../../../client/ui-state';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import type { IconName } from '../../../ui/icons';
import { calendarBarTitle } from './calendar-bar-title';
import type { CalendarTask } from './calendar-tasks';

/**
 * Compared for equality, and the mark is left off once the task is done.
 */
const HIGH_PRIORITY = 3;
/**
 * States without an entry get no icon.
 */
const BAR_ICONS: Partial<Record<CalendarState, IconName>> = { overdue: 'warning', done: 'check' };

/** The bar of a task within one week. Its tooltip is also its accessible name. */
export const CalendarBarSegment = memo(function CalendarBarSegment({
  segment,
}: {
  segment: CalendarSegment<CalendarTask>;
}) {
  const openTask = useUiStore((state) => state.openTask);
  const { item, lane, first, last, isStart, isEnd } = segment;
  const { task, state } = item;
  const title = calendarBarTitle(item);
  const icon = BAR_ICONS[state];
  // Columns count from 0 and last is inclusive, whereas grid lines count from 1 and the end line
  // is exclusive. With first 2 and last 4 this gives "3 / 6", which fills the third to fifth
  // columns; lane 0 becomes row 1.
  const style = {
    gridColumn: `${first + 1} / ${last + 2}`,
    gridRow: lane + 1,
    '--bar': progressColorVar(state),
  } as CSSProperties;
  return (
    <button
      type="button"
      className={classes(
        'calendar-bar',
        isStart && 'calendar-bar--start',
        isEnd && 'calendar-bar--end',
        state === 'done' && 'calendar-bar--done',
        !task.dueDate && 'calendar-bar--undated',
      )}
      style={style}
      title={title}
      onClick={() => openTask(task.id)}
    >
      <span aria-hidden="true" className="calendar-bar__text">
        {icon && <Icon name={icon} size={12} className="calendar-bar__icon" />}
        {task.priority === HIGH_PRIORITY && state !== 'done' && <b className="calendar-bar__urgent">!</b>}
        <span className="calendar-bar__title one-line">{task.title}</span>
        {isEnd && task.dueTime && <span className="calendar-bar__time">{task.dueTime}</span>}
      </span>
    </button>
  );
});
