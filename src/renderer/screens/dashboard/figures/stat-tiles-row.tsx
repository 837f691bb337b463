/*
 * Turns the counts of a period and today's focus time into a row of six tiles. The shares are
 * worked out here, and StatTile only caps the width of the bar.
 */
import { minutesOf } from '@qor/core/formats';
import type { DashboardOverview, WorkCounts } from '../../../../shared/records/dashboard';
import type { TaskList } from '../../../../shared/records/tasks';
import './stat-tiles-row.css';
import { uiTexts } from '../../../texts/ui-texts';
import type { DashboardUnit } from '../use-dashboard-planner';
import { StatTile } from './stat-tile';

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
  // Without the check, no work would give 0 / 0 and the note would read NaN%. With 2 of 3 done the
  // share is 66.67, rounded to 67.
  const doneShare = total === 0 ? 0 : Math.round((done / total) * 100);
  const minutes = minutesOf(focus.todayMs);
  // A goal of 0 counts as no goal: the tile then shows another note and no bar, which also avoids
  // a division by zero.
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
