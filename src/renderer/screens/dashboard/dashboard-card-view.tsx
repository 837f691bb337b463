/*
 * Maps the name of a card to the component that draws it and passes on what that component needs.
 * Some cards live on the planner and follow the chosen period, upcoming and charts take their part
 * of the loaded overview, and documents and activity load their own data by workspace.
 */
import type { DashboardCard } from '@qor/core/dashboard';
import type { DashboardOverview } from '../../../shared/records/dashboard';
import { DayAgendaCard } from './calendar/day-agenda-card';
import { MonthCalendarCard } from './calendar/month-calendar-card';
import { ActivityCard } from './cards/activity-card';
import { ClassificationProgressCard } from './cards/classification-progress-card';
import { DashboardCharts } from './cards/dashboard-charts';
import { DocumentsCard } from './cards/documents-card';
import { ProgressDoughnutCard } from './cards/progress-doughnut-card';
import { RunningTasksCard } from './cards/running-tasks-card';
import { UpcomingCard } from './cards/upcoming-card';
import { WorkspaceProgressCard } from './cards/workspace-progress-card';
import type { DashboardPlanner } from './use-dashboard-planner';

interface DashboardCardViewProps {
  card: DashboardCard;
  planner: DashboardPlanner;
  data: DashboardOverview;
  workspaceId?: string;
}

export function DashboardCardView({ card, planner, data, workspaceId }: DashboardCardViewProps) {
  // On the overview of all workspaces the rows have to say where they belong; within one workspace
  // that would be the same on each row.
  const showWorkspace = !workspaceId;
  // There is no default, so a name without a case ends in undefined. A new card needs its own case
  // here.
  switch (card) {
    case 'calendar':
      return <MonthCalendarCard planner={planner} showWorkspace={showWorkspace} />;
    case 'running':
      return <RunningTasksCard planner={planner} showWorkspace={showWorkspace} />;
    case 'upcoming':
      return <UpcomingCard tasks={data.upcoming} showWorkspace={showWorkspace} />;
    case 'documents':
      return <DocumentsCard workspaceId={workspaceId} />;
    case 'charts':
      return <DashboardCharts series={data.series} />;
    case 'progress':
      return <ProgressDoughnutCard planner={planner} />;
    case 'agenda':
      return <DayAgendaCard planner={planner} showWorkspace={showWorkspace} />;
    case 'breakdown':
      // The overview compares workspaces, a single workspace compares its classification options.
      // The check also narrows workspaceId to a string, which the classification card requires.
      if (!workspaceId) return <WorkspaceProgressCard planner={planner} />;
      return <ClassificationProgressCard planner={planner} workspaceId={workspaceId} />;
    case 'activity':
      return <ActivityCard workspaceId={workspaceId} />;
  }
}
