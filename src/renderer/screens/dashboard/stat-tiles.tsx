/*
 * Loads and draws the row of figures at the top of the dashboard. StatTilesLoader waits for the
 * planner's period query and adds the figures that the page has already loaded; StatTilesRow works
 * out the shares and notes; StatTile draws each figure. The row takes plain values and no query,
 * so it can be rendered without a planner.
 */
import { minutesOf } from '@qor/core/formats';
import type { DashboardOverview, WorkCounts } from '../../../shared/records/dashboard';
import type { TaskList } from '../../../shared/records/tasks';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';
import type { IconName } from '../../ui/icons';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import type { DashboardPlanner, DashboardUnit } from './use-dashboard-planner';
import './dashboard.css';

interface StatTileProps {
  icon: IconName;
  label: string;
  value: string | number;
  note?: string | null;
  /** Something to look into. */
  isAlert?: boolean;
  /** Percent; more than 100 fills the bar. */
  progress?: number | null;
}

/**
 * The bar depends on a check against null and not on truth, so that a share of 0 still shows an
 * empty track. The note is left out when it is null or empty.
 */
function StatTile({ icon, label, value, note, isAlert = false, progress = null }: StatTileProps) {
  return (
    <div className={classes('stat-tile', isAlert && 'stat-tile--alert')}>
      <p className="stat-tile__label">{label}</p>
      <p className="stat-tile__value">
        {value}
        <span className="stat-tile__icon">
          <Icon name={icon} />
        </span>
      </p>
      {progress !== null && (
        <span className="stat-tile__track">
          <span className="stat-tile__fill" style={{ width: `${Math.min(100, progress)}%` }} />
        </span>
      )}
      {note && <p className="stat-tile__note">{note}</p>}
    </div>
  );
}

const texts = uiTexts.dashboard;

interface StatTilesRowProps {
  counts: WorkCounts;
  running: TaskList;
  unit: DashboardUnit;
  dueSoon: number;
  focus: DashboardOverview['focus'];
}

export function StatTilesRow({ counts, running, unit, dueSoon, focus }: StatTilesRowProps) {
  const { total, todo, inProgress, done, overdue } = counts;
  // The same rounded number serves the note and the bar, so 1 of 3 reads 33% and fills 33%. Zero
  // work is caught first, since 0 / 0 is NaN.
  const doneShare = total === 0 ? 0 : Math.round((done / total) * 100);
  const minutes = minutesOf(focus.todayMs);
  // Any goal above 0 gives a bar of minutes / goal: 30 of 120 minutes fill 25%. At 0 the progress
  // is null, and the bar goes away altogether.
  const goal = focus.goalMinutes;
  return (
    <div className="stat-tiles">
      <StatTile icon="list" label={texts.totals[unit]} value={total} note={texts.waiting(todo)} />
      <StatTile
        icon="play"
        label={texts.inProgress}
        value={inProgress}
        note={running.total > 0 ? texts.runningNote(running.total) : null}
      />
      <StatTile icon="check" label={texts.done} value={done} note={`${doneShare}%`} progress={doneShare} />
      <StatTile icon="warning" label={texts.overdue} value={overdue} isAlert={overdue > 0} />
      <StatTile icon="bell" label={texts.dueSoon} value={dueSoon} note={texts.dueSoonNote} />
      <StatTile
        icon="clock"
        label={texts.focusToday}
        value={`${minutes}′`}
        note={goal > 0 ? texts.goal(goal) : texts.noGoal}
        progress={goal > 0 ? (minutes / goal) * 100 : null}
      />
    </div>
  );
}

interface StatTilesLoaderProps extends Pick<DashboardOverview, 'dueSoon' | 'focus'> {
  planner: DashboardPlanner;
}

/**
 * The rest parameter holds exactly dueSoon and focus, the two props besides the planner, and is
 * spread into the row as it is.
 */
export function StatTilesLoader({ planner, ...figures }: StatTilesLoaderProps) {
  return (
    <QueryView query={planner.progress} skeleton={<Skeleton style={{ height: '6rem' }} />}>
      {({ counts, running }) => (
        <StatTilesRow counts={counts} running={running} unit={planner.period.unit} {...figures} />
      )}
    </QueryView>
  );
}
