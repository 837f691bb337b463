import type { CalendarRow } from '@qor/core/calendar';
import { formatDay } from '@qor/core/formats';
import './calendar-week-row.css';
import { uiTexts } from '../../../texts/ui-texts';
import type { DashboardPlanner } from '../use-dashboard-planner';
import { CalendarBarSegment } from './calendar-bar-segment';
import { CalendarDayCell } from './calendar-day-cell';
import type { CalendarTask } from './calendar-tasks';

type Week = CalendarRow<CalendarTask>;

interface CalendarWeekRowProps {
  week: Week;
  planner: DashboardPlanner;
  onMore(day: string): void;
}

/** Each task of a day either has a bar in its week or is among the hidden ones. */
function countTasks({ segments, hidden }: Week, day: number): number {
  return segments.filter(({ first, last }) => first <= day && day <= last).length + hidden[day]!;
}

/** Three layers: the days, the bars over them, and what found no room below those. */
export function CalendarWeekRow({ week, planner, onMore }: CalendarWeekRowProps) {
  const { month, today, selected, select } = planner;
  const { days, segments, hidden } = week;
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
