/*
 * Puts the classification breakdown in a titled section. It sends no request of its own: it reads
 * the planner's progress query and passes on classifications and counts from the same answer, so
 * the options and the overall figures they are compared with match.
 */
import { uiTexts } from '../../../texts/ui-texts';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import type { DashboardPlanner } from '../use-dashboard-planner';
import { ClassificationProgressList } from './classification-progress-list';

interface ClassificationProgressCardProps {
  planner: DashboardPlanner;
  workspaceId: string;
}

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
