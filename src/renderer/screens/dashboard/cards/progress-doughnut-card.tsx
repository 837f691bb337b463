/*
 * Shows the work of the chosen period as a doughnut divided by state. The planner supplies both
 * halves: its period names the card, and its progress query delivers the counts that segmentsOf
 * turns into segments.
 */
import type { CalendarState } from '@qor/core/calendar';
import { progressColorVar } from '@qor/core/colors';
import { formatDay } from '@qor/core/formats';
import type { WorkCounts } from '../../../../shared/records/dashboard';
import './progress-doughnut-card.css';
import { periodLabel } from '../../../texts/period-label';
import { uiTexts } from '../../../texts/ui-texts';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import { DoughnutChart } from '../../shared/doughnut-chart';
import type { DashboardPlanner } from '../use-dashboard-planner';

/**
 * The position in this list sets the position in the chart. WorkCounts also has a total, which is
 * left out here because it would count the work twice.
 */
const STATE_COUNTS: readonly (readonly [state: CalendarState, count: keyof WorkCounts])[] = [
  ['in_progress', 'inProgress'],
  ['todo', 'todo'],
  ['overdue', 'overdue'],
  ['done', 'done'],
];

/**
 * Reads one count for each pair, so a further state needs just another pair above, with its label
 * in the texts.
 */
const segmentsOf = (counts: WorkCounts) =>
  STATE_COUNTS.map(([state, count]) => ({
    key: state,
    label: uiTexts.task.states[state],
    value: counts[count],
    color: progressColorVar(state),
  }));

export function ProgressDoughnutCard({ planner }: { planner: DashboardPlanner }) {
  // A single day is formatted as a date, while the other units get their label from periodLabel.
  const { unit, day } = planner.period;
  return (
    <Section
      title={uiTexts.dashboard.progress[unit]}
      actions={
        <span className="progress-card__period">
          {unit === 'day' ? formatDay(day) : periodLabel(unit, day)}
        </span>
      }
    >
      <QueryView query={planner.progress}>
        {({ counts }) => (
          <DoughnutChart segments={segmentsOf(counts)} totalLabel={uiTexts.dashboard.monthTotal} />
        )}
      </QueryView>
      <p className="progress-card__rule">{uiTexts.dashboard.periodRule}</p>
    </Section>
  );
}
