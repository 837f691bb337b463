/*
 * Draws the running and the upcoming tasks of the dashboard as two cards over one shared list.
 * RunningTasksCard takes its tasks from the planner's progress query, while UpcomingCard gets them
 * as a prop. Both hand them to TaskRows, which applies the same display options to all rows.
 */
import type { ComponentProps } from 'react';
import type { TaskRecord } from '../../../../shared/records/tasks';
import { uiTexts } from '../../../texts/ui-texts';
import { Section } from '../../../ui/section';
import { TaskRow } from '../../tasks/task-row';
import type { DashboardPlanner } from '../use-dashboard-planner';

/**
 * Takes the props of TaskRow except the task itself, so an option added there can be passed
 * through here without a change.
 */
interface TaskRowsProps extends Omit<ComponentProps<typeof TaskRow>, 'task'> {
  tasks: readonly TaskRecord[];
}

function TaskRows({ tasks, ...row }: TaskRowsProps) {
  return (
    <ul>
      {tasks.map((task) => (
        <TaskRow key={task.id} task={task} {...row} />
      ))}
    </ul>
  );
}

interface RunningTasksCardProps {
  planner: DashboardPlanner;
  showWorkspace: boolean;
}

/** Long work that goes on through the period without being counted in its figures. */
export function RunningTasksCard({ planner, showWorkspace }: RunningTasksCardProps) {
  // Read without QueryView, so the card stays away, title included, until there is something to
  // show.
  const running = planner.progress.data?.running;
  if (!running?.total) return null;
  // What the total counts beyond the listed items; at 0 the note is left out.
  const rest = running.total - running.items.length;
  return (
    <Section title={uiTexts.dashboard.running}>
      <p className="muted small">{uiTexts.dashboard.runningRule}</p>
      <TaskRows tasks={running.items} showWorkspace={showWorkspace} showSpan />
      {rest > 0 && <p className="muted small">{uiTexts.dashboard.runningMore(rest)}</p>}
    </Section>
  );
}

interface UpcomingCardProps {
  tasks: readonly TaskRecord[];
  showWorkspace: boolean;
}

/**
 * Unlike the running tasks, an empty list keeps the section and shows a text.
 */
export function UpcomingCard({ tasks, showWorkspace }: UpcomingCardProps) {
  return (
    <Section title={uiTexts.dashboard.upcoming}>
      {tasks.length > 0 ? (
        <TaskRows tasks={tasks} showWorkspace={showWorkspace} />
      ) : (
        <p className="muted">{uiTexts.dashboard.upcomingEmpty}</p>
      )}
    </Section>
  );
}
