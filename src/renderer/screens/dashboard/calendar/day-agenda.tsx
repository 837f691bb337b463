import { useMemo } from 'react';
import './day-agenda.css';
import { uiTexts } from '../../../texts/ui-texts';
import { classes } from '../../../ui/classes';
import type { DashboardPlanner } from '../use-dashboard-planner';
import { AgendaTaskList } from './agenda-task-list';
import { CollapsibleGroup } from './collapsible-group';

interface DayAgendaProps {
  planner: DashboardPlanner;
  date: string;
  showWorkspace: boolean;
  className?: string;
}

/** What is due on a day, and what else is going on. */
export function DayAgenda({ planner, date, showWorkspace, className }: DayAgendaProps) {
  const { agendaOn, tasks } = planner;
  const { due, running, undated } = useMemo(() => agendaOn(date), [agendaOn, date]);
  if (!tasks.data) return null;
  const isFree = due.length === 0;
  const list = { showWorkspace, onHide: planner.view.hideTask };

  return (
    <div className={classes('day-agenda', className)}>
      {isFree && running.length === 0 && undated.length === 0 && (
        <p className="muted">{uiTexts.calendar.dayEmpty}</p>
      )}
      {!isFree && (
        <section>
          <h3 className="day-agenda__title">{uiTexts.calendar.dueGroup(due.length)}</h3>
          <AgendaTaskList items={due} isDueDay {...list} />
        </section>
      )}
      {running.length > 0 && (
        <CollapsibleGroup title={uiTexts.calendar.runningGroup(running.length)} isOpenAtFirst={isFree}>
          <AgendaTaskList items={running} {...list} />
        </CollapsibleGroup>
      )}
      {undated.length > 0 && (
        <CollapsibleGroup title={uiTexts.calendar.undatedGroup(undated.length)} isOpenAtFirst={isFree}>
          <AgendaTaskList items={undated} {...list} />
        </CollapsibleGroup>
      )}
    </div>
  );
}
