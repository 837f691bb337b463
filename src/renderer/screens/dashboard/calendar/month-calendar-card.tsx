/*
 * Shows the month as a grid of week rows, with steps between months in the title bar, the filters
 * above and a line of explanation below. Data, filters and the selected day all come from the
 * planner; only the day whose dialog is open is kept here. A week row reports such a day through
 * onMore, and closing the dialog clears it.
 */
import { formatMonth } from '@qor/core/formats';
import { useState } from 'react';
import './calendar.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { IconButton } from '../../../ui/icon-button';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import { Skeleton } from '../../../ui/skeleton';
import type { DashboardPlanner } from '../use-dashboard-planner';
import { CalendarToolbar } from './calendar-toolbar';
import { CalendarWeekRow } from './calendar-week-row';
import { DayAgendaDialog } from './day-agenda';

interface MonthCalendarCardProps {
  planner: DashboardPlanner;
  showWorkspace: boolean;
}

export function MonthCalendarCard({ planner, showWorkspace }: MonthCalendarCardProps) {
  // Neighbouring months can share a week, so the rows below carry the month in their key: the week
  // of 1 April gets a new row when the calendar moves from March to April.
  const { month, tasks, weeks, hiddenCount, view } = planner;
  // Null means that no dialog is open. The day is kept apart from the planner's selection, so
  // opening the dialog here does not select it.
  const [openDay, setOpenDay] = useState<string | null>(null);
  // The sentence explains the current mode. The number of tasks that were not loaded is added only
  // when it is above 0.
  const rule = uiTexts.calendar.rules[view.mode];
  return (
    <Section title={uiTexts.calendar.title} actions={<MonthSteps planner={planner} />}>
      <QueryView query={tasks} skeleton={<Skeleton style={{ height: '44rem' }} />}>
        {() => (
          <div className="month-calendar">
            <CalendarToolbar view={view} showWorkspace={showWorkspace} />
            <div className="month-calendar__grid">
              <div className="month-calendar__weekdays">
                {uiTexts.calendar.weekdays.map((weekday) => (
                  <span key={weekday}>{weekday}</span>
                ))}
              </div>
              {weeks.map((week) => (
                <CalendarWeekRow
                  key={`${month} ${week.days[0]}`}
                  week={week}
                  planner={planner}
                  onMore={setOpenDay}
                />
              ))}
            </div>
            <p className="muted small">
              {hiddenCount > 0 ? `${rule} ${uiTexts.calendar.hidden(hiddenCount)}` : rule}
            </p>
          </div>
        )}
      </QueryView>
      {openDay && (
        <DayAgendaDialog
          date={openDay}
          planner={planner}
          showWorkspace={showWorkspace}
          onClose={() => setOpenDay(null)}
        />
      )}
    </Section>
  );
}

/**
 * The steps only call the planner, and the month shown is whatever it then gives back.
 */
function MonthSteps({ planner: { month, shift, selectToday } }: { planner: DashboardPlanner }) {
  return (
    <>
      <IconButton icon="left" label={uiTexts.calendar.previous} onClick={() => shift(-1)} />
      <span className="month-calendar__month" aria-live="polite">
        {formatMonth(month)}
      </span>
      <IconButton icon="right" label={uiTexts.calendar.next} onClick={() => shift(1)} />
      <Button variant="secondary" onClick={selectToday}>
        {uiTexts.calendar.today}
      </Button>
    </>
  );
}
