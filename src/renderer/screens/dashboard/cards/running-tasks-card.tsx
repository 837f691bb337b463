/*
 * Lists the running tasks that come with the planner's progress answer, and says how many more
 * there are. It renders nothing while that answer is missing or has none.
 */
import { uiTexts } from '../../../texts/ui-texts';
import { Section } from '../../../ui/section';

import type { DashboardPlanner } from '../use-dashboard-planner';
import { TaskRows } from './task-rows';

interface RunningTasksCardProps {
  planner: DashboardPlanner;
  showWorkspace: boolean;
}

/** Long work that goes on through the period without being counted in its figures. */
export function RunningTasksCard({ planner, showWorkspace }: RunningTasksCardProps) {
  const running = planner.progress.data?.running;
  if (!running?.total) return null;
  // The list may be shorter than the total: with a total of 12 and 5 items, the note speaks of 7
  // more.
  const rest = running.total - running.items.length;
  return (
    <Section title={uiTexts.dashboard.running}>
      <p className="muted small">{uiTexts.dashboard.runningRule}</p>
      <TaskRows tasks={running.items} showWorkspace={showWorkspace} showSpan />
      {rest > 0 && <p className="muted small">{uiTexts.dashboard.runningMore(rest)}</p>}
    </Section>
  );
}
