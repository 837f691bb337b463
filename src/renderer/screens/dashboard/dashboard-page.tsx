/*
 * Draws the dashboard, either for all workspaces on the start screen or for one workspace in its
 * tab. Both entry points hand DashboardBody a load function; the body queries the overview with
 * it, makes one planner for the period and the selected day, and spreads the cards over columns by
 * the settings and the window width. DashboardCardView then turns each card name into its
 * component. A missing workspaceId is what marks the overview of all workspaces, and it changes
 * both the labels and the choice of cards.
 */
import type { DashboardCard } from '@qor/core/dashboard';
import { formatFullDate } from '@qor/core/formats';
import { type ReactNode, useState } from 'react';
import type { DashboardOverview } from '../../../shared/records/dashboard';
import { ipcClient } from '../../client/ipc-client';
import { useMediaQuery } from '../../client/use-media-query';
import { useToday } from '../../client/use-now';
import { useSettings } from '../../client/use-settings';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { PeriodPicker } from '../shared/period-picker';
import { useInView } from '../shared/use-in-view';
import { useTimedQuery } from '../shared/use-timed-query';
import { useWorkspace } from '../workspace/workspace-context';
import { DayAgendaCard } from './calendar/day-agenda';
import { MonthCalendarCard } from './calendar/month-calendar-card';
import { cardColumns } from './card-order';
import { ActivityCard } from './cards/activity-card';
import { DashboardCharts } from './cards/dashboard-charts';
import { DocumentsCard } from './cards/documents-card';
import {
  ClassificationProgressCard,
  ProgressDoughnutCard,
  WorkspaceProgressCard,
} from './cards/progress-cards';
import { RunningTasksCard, UpcomingCard } from './cards/task-cards';
import { DashboardCustomizeDialog } from './dashboard-customize-dialog';
import { StatTilesLoader } from './stat-tiles';
import { type DashboardPlanner, useDashboardPlanner } from './use-dashboard-planner';
import './dashboard.css';

interface DashboardCardViewProps {
  card: DashboardCard;
  /**
   * Made once in DashboardBody and handed down, so that the cards that take it follow the same
   * period and selected day.
   */
  planner: DashboardPlanner;
  /**
   * Of this, the switch below reads only the upcoming tasks and the chart series; the stat tiles
   * get their share in DashboardBody.
   */
  data: DashboardOverview;
  workspaceId?: string;
}

/**
 * Each card name needs a case here: without one the function runs past the switch and returns
 * undefined instead of an element.
 */
function DashboardCardView({ card, planner, data, workspaceId }: DashboardCardViewProps) {
  const showWorkspace = !workspaceId;
  switch (card) {
    case 'calendar':
      return <MonthCalendarCard planner={planner} showWorkspace={showWorkspace} />;
    case 'running':
      return <RunningTasksCard planner={planner} showWorkspace={showWorkspace} />;
    // The tasks are already loaded with the overview, so OnceNear puts off only the mounting of
    // the card, not the query for its data.
    case 'upcoming':
      return (
        <OnceNear>
          <UpcomingCard tasks={data.upcoming} showWorkspace={showWorkspace} />
        </OnceNear>
      );
    case 'documents':
      return (
        <OnceNear>
          <DocumentsCard workspaceId={workspaceId} />
        </OnceNear>
      );
    case 'charts':
      return (
        <OnceNear>
          <DashboardCharts series={data.series} />
        </OnceNear>
      );
    case 'progress':
      return <ProgressDoughnutCard planner={planner} />;
    case 'agenda':
      return <DayAgendaCard planner={planner} showWorkspace={showWorkspace} />;
    case 'breakdown':
      // The early return also narrows workspaceId to a string, which the card for a single
      // workspace is given below.
      if (!workspaceId) return <WorkspaceProgressCard planner={planner} />;
      return <ClassificationProgressCard planner={planner} workspaceId={workspaceId} />;
    case 'activity':
      return (
        <OnceNear>
          <ActivityCard workspaceId={workspaceId} />
        </OnceNear>
      );
  }
}

interface DashboardBodyProps {
  load(): Promise<DashboardOverview>;
  /** Absent on the overview of all workspaces. */
  workspaceId?: string;
}

function DashboardBody({ load, workspaceId }: DashboardBodyProps) {
  // The callers write load inline, so it is a new function on each render. The string beside it
  // stays equal until the workspace changes; the overview of all workspaces uses the empty string.
  const query = useTimedQuery(load, workspaceId ?? '');
  // Loads the month while the rest is on its way: it takes longest.
  const planner = useDashboardPlanner(workspaceId);
  const columns = cardColumns(useSettings().settings, useMediaQuery('(min-width: 1152px)'));
  const [isCustomizing, setIsCustomizing] = useState(false);

  // Columns are keyed by name and cards by their own name. A new order within a column therefore
  // keeps the cards mounted with their state, while a card that lands in another column is mounted
  // anew.
  return (
    <QueryView query={query} skeleton={<Skeleton style={{ height: '32rem' }} />}>
      {(data) => (
        <div className="dashboard">
          <div className="dashboard__bar">
            <PeriodPicker period={planner.period} />
            <Button variant="ghost" onClick={() => setIsCustomizing(true)}>
              <Icon name="settings" />
              {uiTexts.dashboard.customize.open}
            </Button>
          </div>
          <StatTilesLoader planner={planner} dueSoon={data.dueSoon} focus={data.focus} />
          <div className={classes('dashboard__columns', columns.length > 1 && 'dashboard__columns--two')}>
            {columns.map(({ name, cards }) => (
              <div key={name} className="dashboard__column">
                {cards.map((card) => (
                  <DashboardCardView
                    key={card}
                    card={card}
                    planner={planner}
                    data={data}
                    workspaceId={workspaceId}
                  />
                ))}
              </div>
            ))}
          </div>
          {isCustomizing && <DashboardCustomizeDialog onClose={() => setIsCustomizing(false)} />}
        </div>
      )}
    </QueryView>
  );
}

/** The start screen: the work of all workspaces. */
export function OverviewPage() {
  return (
    <>
      <header className="overview-header">
        <h1>{uiTexts.nav.overview}</h1>
        <p className="overview-header__date">{formatFullDate(useToday())}</p>
      </header>
      <DashboardBody load={() => ipcClient.dashboard.overview()} />
    </>
  );
}

/**
 * The id is passed twice for two purposes: load asks for the figures of this workspace, and the
 * prop makes the planner and the cards keep to it.
 */
export function WorkspaceDashboardTab() {
  const { id: workspaceId } = useWorkspace();
  return (
    <DashboardBody load={() => ipcClient.dashboard.workspace({ workspaceId })} workspaceId={workspaceId} />
  );
}

/** For the cards that usually lie below the fold: they load and draw nothing until the user comes near them. */
function OnceNear({ children }: { children: ReactNode }) {
  const [ref, wasInView] = useInView();
  // The children are only elements until they are returned here, so their hooks and queries don't
  // run before that. The ref sits on the placeholder because it is what stands in the page until
  // then.
  return wasInView ? children : <Skeleton ref={ref} isStill style={{ height: '20rem' }} />;
}
