/*
 * Lists the progress of the workspaces, with each row linking to its workspace. The figures come
 * from the planner's progress query, so they follow the period chosen for the whole dashboard, and
 * ProgressRow does the drawing.
 */
import { Link } from '../../../ui/link';
import './workspace-progress-card.css';
import { uiTexts } from '../../../texts/ui-texts';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import type { DashboardPlanner } from '../use-dashboard-planner';
import { ProgressRow } from './progress-row';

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
