/*
 * Draws one week of the month calendar from a layout that is already worked out: seven columns of
 * days, bars with their lanes, and the number of tasks per day that got no bar. Clicking a day
 * selects it through the planner, clicking a bar opens its task through the UI store, and the
 * button for the remaining tasks hands its day to onMore. Days are addressed by their position in
 * the week, which ties the days, the segments and the hidden counts together.
 */
import type { CalendarRow, CalendarSegment, CalendarState } from '@qor/core/calendar';
import { progressColorVar } from '@qor/core/colors';
import { formatDay } from '@qor/core/formats';
import { type CSSProperties, memo } from 'react';
import { subtaskPercent } from '../../../client/task-state';
import { useUiStore } from '../../../client/ui-state';
import { uiTexts } from '../../../texts/ui-texts';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import type { IconName } from '../../../ui/icons';
import type { DashboardPlanner } from '../use-dashboard-planner';
import type { CalendarTask } from './calendar-tasks';
import './calendar.css';

/** All that a bar can't show: "Nộp tờ khai · Đang làm · 50% · 02/03/2026 → 09/03/2026". */
function calendarBarTitle({ task, state, from, until }: CalendarTask): string {
  // Null leaves the percentage out, whereas 0 still appears as "0%".
  const percent = subtaskPercent(task);
  // Without a due date there is no real end to name, so only the first day is given.
  const span = task.dueDate
    ? uiTexts.calendar.span(formatDay(from), formatDay(until))
    : uiTexts.calendar.undatedFrom(formatDay(from));
  return [task.title, uiTexts.task.states[state], percent !== null && `${percent}%`, span]
    .filter(Boolean)
    .join(' · ');
}

/**
 * Tasks with exactly this priority get an exclamation mark until they are done.
 */
const HIGH_PRIORITY = 3;
/**
 * A state missing here simply has no icon.
 */
const BAR_ICONS: Partial<Record<CalendarState, IconName>> = { overdue: 'warning', done: 'check' };

/** The bar of a task within one week. Its tooltip is also its accessible name. */
const CalendarBarSegment = memo(function CalendarBarSegment({
  segment,
}: {
  segment: CalendarSegment<CalendarTask>;
}) {
  const openTask = useUiStore((state) => state.openTask);
  // isStart and isEnd tell whether the bar's ends fall in this segment; the due time is drawn only
  // on the one with the end.
  const { item, lane, first, last, isStart, isEnd } = segment;
  const { task, state } = item;
  const title = calendarBarTitle(item);
  const icon = BAR_ICONS[state];
  // Turns positions counted from 0 into grid lines counted from 1, with an exclusive end. A bar
  // from first 0 to last 6 gets "1 / 8" and fills the week; one with first and last 3 gets "4 /
  // 5", a single day. Lane 2 lands in row 3.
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
 * Expects a YYYY-MM-DD date, of which slice(8) leaves the day: "2026-03-02" shows as 2. The count
 * is only spoken, as part of the hidden text.
 */
function CalendarDayCell({ date, count, isOutside, isToday, isSelected, onSelect }: CalendarDayCellProps) {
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

type Week = CalendarRow<CalendarTask>;

interface CalendarWeekRowProps {
  week: Week;
  planner: DashboardPlanner;
  /**
   * Receives the date, not the position in the week.
   */
  onMore(day: string): void;
}

/** Each task of a day either has a bar in its week or is among the hidden ones. */
function countTasks({ segments, hidden }: Week, day: number): number {
  // Both ends of a segment are inclusive. For day 2, bars over 0 to 3 and 2 to 2 count while one
  // over 4 to 6 doesn't; with hidden[2] at 1 the total is 3.
  return segments.filter(({ first, last }) => first <= day && day <= last).length + hidden[day]!;
}

/** Three layers: the days, the bars over them, and what found no room below those. */
export function CalendarWeekRow({ week, planner, onMore }: CalendarWeekRowProps) {
  // The month is a prefix of its dates, such as "2026-03", which is how a day like "2026-04-01" is
  // recognised as outside it.
  const { month, today, selected, select } = planner;
  const { days, segments, hidden } = week;
  // The bars are keyed by task id, so a task may have only one segment in a week. The buttons of
  // the last layer set their column themselves: days with nothing hidden draw none, and the others
  // would slide to the left without it.
  return (
    <div className="calendar-week">
      <div className="calendar-week__layer">
        {days.map((date, day) => (
          <CalendarDayCell
            key={date}
            date={date}
            count={countTasks(week, day)}
            isOutside={!date.startsWith(month)}
            isToday={date === today}
            isSelected={date === selected}
            onSelect={select}
          />
        ))}
      </div>
      <div className="calendar-week__layer calendar-week__layer--bars">
        {segments.map((segment) => (
          <CalendarBarSegment key={segment.item.task.id} segment={segment} />
        ))}
      </div>
      <div className="calendar-week__layer calendar-week__layer--more">
        {days.map(
          (date, day) =>
            hidden[day]! > 0 && (
              <button
                key={date}
                type="button"
                className="calendar-week__more"
                style={{ gridColumn: day + 1 }}
                onClick={() => onMore(date)}
              >
                <span className="visually-hidden">
                  {uiTexts.calendar.moreOn(formatDay(date), hidden[day]!)}
                </span>
                <span aria-hidden="true">{uiTexts.calendar.more(hidden[day]!)}</span>
              </button>
            ),
        )}
      </div>
    </div>
  );
}
