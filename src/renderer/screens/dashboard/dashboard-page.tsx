import { formatFullDate } from '@qor/core/formats';
import './dashboard-page.css';
import { ipcClient } from '../../client/ipc-client';
import { useToday } from '../../client/use-now';
import { uiTexts } from '../../texts/ui-texts';
import { DashboardBody } from './dashboard-body';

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
