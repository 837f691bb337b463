import { DASHBOARD_CARDS, type DashboardColumn, orderedCards } from '@qor/core/dashboard';
import { useState } from 'react';
import type { DashboardOverview } from '../../../shared/records/dashboard';
import './dashboard-body.css';
import { useSettings } from '../../client/use-settings';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { PeriodPicker } from '../shared/period-picker';
import { DashboardCardView } from './dashboard-card-view';
import { DashboardCustomizeDialog } from './dashboard-customize-dialog';
import { StatTilesLoader } from './figures/stat-tiles-loader';
import { useDashboardPlanner } from './use-dashboard-planner';

const COLUMNS = Object.keys(DASHBOARD_CARDS) as DashboardColumn[];

interface DashboardBodyProps {
  data: DashboardOverview;
  /** Absent on the overview of all workspaces. */
  workspaceId?: string;
}

export function DashboardBody({ data, workspaceId }: DashboardBodyProps) {
  const planner = useDashboardPlanner(workspaceId);
  const { dashboardOrder, dashboardHidden } = useSettings().settings;
  const [isCustomizing, setIsCustomizing] = useState(false);
  const columns = COLUMNS.map((column) => ({
    column,
    cards: orderedCards(column, dashboardOrder).filter((card) => !dashboardHidden.includes(card)),
  }));

  return (
    <div className="dashboard">
      <div className="dashboard__bar">
        <PeriodPicker period={planner.period} />
        <Button variant="ghost" onClick={() => setIsCustomizing(true)}>
          <Icon name="settings" />
          {uiTexts.dashboard.customize.open}
        </Button>
      </div>
      <StatTilesLoader planner={planner} dueSoon={data.dueSoon} focus={data.focus} />
      <div className="dashboard__cards">
        {columns.map(
          ({ column, cards }) =>
            cards.length > 0 && (
              <div key={column} className="dashboard__column">
                {cards.map((card) => (
                  <div key={card} className={`dashboard__card dashboard__card--${card}`}>
                    <DashboardCardView card={card} planner={planner} data={data} workspaceId={workspaceId} />
                  </div>
                ))}
              </div>
            ),
        )}
      </div>
      {isCustomizing && <DashboardCustomizeDialog onClose={() => setIsCustomizing(false)} />}
    </div>
  );
}
