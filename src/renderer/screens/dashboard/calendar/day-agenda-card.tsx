/*
 * Shows the agenda of the day selected in the planner as a card, with a button to add a task to
 * that day. The title follows the selection and has its own wording for today.
 */
import { formatWeekdayDate } from '@qor/core/formats';
import './day-agenda-card.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Section } from '../../../ui/section';
import type { DashboardPlanner } from '../use-dashboard-planner';
import { AddToDayButton } from './add-to-day-button';
import { DayAgenda } from './day-agenda';

interface DayAgendaCardProps {
  planner: DashboardPlanner;
  showWorkspace: boolean;
}

/**
 * The key on DayAgenda makes React mount it anew for each day, so its local state doesn't carry
 * over.
 */
export function DayAgendaCard({ planner, showWorkspace }: DayAgendaCardProps) {
  const { selected, today } = planner;
  const day = formatWeekdayDate(selected);
  return (
    <Section
      title={selected === today ? uiTexts.calendar.todayTitle(day) : day}
      actions={<AddToDayButton date={selected} />}
    >
      <DayAgenda
        key={selected}
        planner={planner}
        date={selected}
        showWorkspace={showWorkspace}
        className="day-agenda-card__list"
      />
    </Section>
  );
}
