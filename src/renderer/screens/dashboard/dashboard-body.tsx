/*
 * Lays out a whole dashboard, for one workspace or for all: a bar with the period picker, the
 * figures, and the cards in columns. Two sources feed it, the overview from load and the planner,
 * which holds the chosen period and its progress. The one planner goes to the picker, the figures
 * and the cards, so they agree on the period. The settings and the window width decide the
 * columns.
 */
import { useState } from 'react';
import type { DashboardOverview } from '../../../shared/records/dashboard';
import './dashboard-body.css';
import { useMediaQuery } from '../../client/use-media-query';
import { useSettings } from '../../client/use-settings';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { PeriodPicker } from '../shared/period-picker';
import { useTimedQuery } from '../shared/use-timed-query';
import { cardColumns } from './card-columns';
import { DashboardCardView } from './dashboard-card-view';
import { DashboardCustomizeDialog } from './dashboard-customize-dialog';
import { StatTilesLoader } from './figures/stat-tiles-loader';
import { useDashboardPlanner } from './use-dashboard-planner';

interface DashboardBodyProps {
  load(): Promise<DashboardOverview>;
  /** Absent on the overview of all workspaces. */
  workspaceId?: string;
}

export function DashboardBody({ load, workspaceId }: DashboardBodyProps) {
  // The caller decides what load fetches; the second argument changes with the workspace and has
  // to match that choice.
  const query = useTimedQuery(load, workspaceId ?? '');
  // Loads the month while the rest is on its way: it takes longest.
  const planner = useDashboardPlanner(workspaceId);
  // Computed on each render, so a change in the settings or a window crossing 1152 pixels arranges
  // the cards anew. The hooks stay outside the render function below, where they would run just
  // when QueryView calls it.
  const columns = cardColumns(useSettings().settings, useMediaQuery('(min-width: 1152px)'));
  // The dialog is mounted just while this is true, so each opening starts with fresh state.
  const [isCustomizing, setIsCustomizing] = useState(false);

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
