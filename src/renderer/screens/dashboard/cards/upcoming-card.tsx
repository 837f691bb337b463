/*
 * Shows the upcoming tasks it is given, in their given order, through TaskRows. It loads nothing
 * itself, and an empty list leaves the section in place with a text.
 */
import type { TaskRecord } from '../../../../shared/records/tasks';
import { uiTexts } from '../../../texts/ui-texts';
import { Section } from '../../../ui/section';
import { TaskRows } from './task-rows';

interface UpcomingCardProps {
  tasks: readonly TaskRecord[];
  showWorkspace: boolean;
}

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
