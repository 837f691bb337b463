/*
 * Draws the progress of the planner's period in three ways: a doughnut by state, a row for each
 * workspace, and rows for the options of one classification. The three cards read the same
 * planner.progress query, so they show figures of one answer. Both kinds of rows go through
 * ProgressRow. For a classification, withUnclassified first compares the options with the overall
 * counts and adds what they leave out.
 */
import type { CalendarState } from '@qor/core/calendar';
import { progressColorVar } from '@qor/core/colors';
import { formatDay } from '@qor/core/formats';
import { useState } from 'react';
import type { ClassificationProgress, WorkCounts, WorkProgress } from '../../../../shared/records/dashboard';
import { periodLabel } from '../../../texts/period-label';
import { uiTexts } from '../../../texts/ui-texts';
import { ColorDot } from '../../../ui/color-dot';
import { Select } from '../../../ui/inputs';
import { Link } from '../../../ui/link';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import { DoughnutChart } from '../../shared/doughnut-chart';
import type { DashboardPlanner } from '../use-dashboard-planner';
import './cards.css';

/**
 * Links a calendar state to the field of WorkCounts that holds its number, as the spellings can
 * differ: 'in_progress' is read from inProgress. The order here is the order of the segments.
 */
const STATE_COUNTS: readonly (readonly [state: CalendarState, count: keyof WorkCounts])[] = [
  ['in_progress', 'inProgress'],
  ['todo', 'todo'],
  ['overdue', 'overdue'],
  ['done', 'done'],
];

const segmentsOf = (counts: WorkCounts) =>
  STATE_COUNTS.map(([state, count]) => ({
    key: state,
    label: uiTexts.task.states[state],
    value: counts[count],
    color: progressColorVar(state),
  }));

export function ProgressDoughnutCard({ planner }: { planner: DashboardPlanner }) {
  // The title and the label come from the planner's period and not from the answer, so they can be
  // shown before the figures arrive.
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

/** How far the work of one workspace or option has come. */
function ProgressRow({ item }: { item: Omit<WorkProgress, 'id'> }) {
  // A total of 0 ends the width expression at 0 and avoids 0 / 0, which would give "NaN%". With 3
  // done of 4 the bar is 75% wide. The overdue figure is left out when it is 0.
  const { name, color, total, done, overdue } = item;
  return (
    <span className="progress-row">
      <span className="progress-row__line">
        <ColorDot color={color} />
        <span className="progress-row__name one-line" title={name}>
          {name}
        </span>
        {overdue > 0 && (
          <span className="progress-row__overdue">
            {`${overdue} ${uiTexts.dashboard.overdue.toLowerCase()}`}
          </span>
        )}
        <span className="muted">{`${done}/${total}`}</span>
      </span>
      <span className="progress-row__track">
        <span className="progress-row__fill" style={{ width: `${total && (done / total) * 100}%` }} />
      </span>
    </span>
  );
}

/**
 * The workspaces keep the order of the answer, and the whole row is the link to its workspace.
 */
export function WorkspaceProgressCard({ planner }: { planner: DashboardPlanner }) {
  return (
    <Section title={uiTexts.dashboard.byWorkspace}>
      <QueryView query={planner.progress}>
        {({ workspaces }) =>
          workspaces.map((workspace) => (
            <Link key={workspace.id} to={`/w/${workspace.id}`} className="workspace-progress">
              <ProgressRow item={workspace} />
            </Link>
          ))
        }
      </QueryView>
    </Section>
  );
}

/**
 * These names are read from the options as well as from the counts, so both types need them. Their
 * order must match the destructuring in withUnclassified.
 */
const FIGURES = ['total', 'done', 'overdue'] as const;

/** The options of a classification, and the work that has none of them. */
export function withUnclassified(options: readonly WorkProgress[], counts: WorkCounts): WorkProgress[] {
  // Starts from the overall figure and takes away the share of each option: a total of 10 with
  // options of 4 and 3 leaves 3. The map returns three numbers, so the defaults of 0 serve the
  // type checker and do not change a result.
  const [total = 0, done = 0, overdue = 0] = FIGURES.map((figure) =>
    options.reduce((rest, option) => rest - option[figure], counts[figure]),
  );
  // Just the total decides: if the options cover it, or add up to more, no row is added whatever
  // done and overdue leave. The copy gives the caller an array of its own.
  if (total <= 0) return [...options];
  // The list uses this id as a React key beside the ids of the real options, so it must differ
  // from them.
  const rest = {
    id: 'none',
    name: uiTexts.dashboard.unclassified,
    color: 'slate',
    total,
    done,
    overdue,
  } as const;
  return [...options, rest];
}

interface ClassificationProgressListProps {
  items: readonly ClassificationProgress[];
  /** Of all the work that the options divide. */
  counts: WorkCounts;
  workspaceId: string;
}

function ClassificationProgressList({ items, counts, workspaceId }: ClassificationProgressListProps) {
  // Null until the user picks one, so the first classification shows at the start.
  const [chosenId, setChosenId] = useState<string | null>(null);
  // Looked up again on each render, which replaces a choice that has left items by the first one
  // without resetting the state.
  const shown = items.find(({ id }) => id === chosenId) ?? items[0];
  if (!shown)
    return (
      <>
        <p className="muted">{uiTexts.dashboard.noClassifications}</p>
        <Link to={`/w/${workspaceId}/settings`} className="card-link">
          {uiTexts.classification.manage}
        </Link>
      </>
    );
  // A picker with one choice would be of no use, so a single classification shows its name as
  // text.
  return (
    <>
      {items.length > 1 ? (
        <Select
          aria-label={uiTexts.dashboard.byClassification}
          value={shown.id}
          onChange={({ target }) => setChosenId(target.value)}
        >
          {items.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
      ) : (
        <p className="muted small">{shown.name}</p>
      )}
      {withUnclassified(shown.options, counts).map((option) => (
        <ProgressRow key={option.id} item={option} />
      ))}
    </>
  );
}

interface ClassificationProgressCardProps {
  planner: DashboardPlanner;
  workspaceId: string;
}

/**
 * The counts must come from the same answer as the classifications, or the remainder for
 * unclassified work would be wrong.
 */
export function ClassificationProgressCard({ planner, workspaceId }: ClassificationProgressCardProps) {
  return (
    <Section title={uiTexts.dashboard.byClassification}>
      <QueryView query={planner.progress}>
        {({ classifications, counts }) => (
          <ClassificationProgressList items={classifications} counts={counts} workspaceId={workspaceId} />
        )}
      </QueryView>
    </Section>
  );
}
