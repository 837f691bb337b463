/*
 * Puts the about cards together. The app card loads its own data and isn't held back by the
 * details query, whose skeleton stands in for the cards below it.
 */
import { hasLegalDetails } from '@qor/core/developer';
import { ipcClient } from '../../../client/ipc-client';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { QueryView } from '../../../ui/query-view';
import { Skeleton } from '../../../ui/skeleton';
import { AboutAppCard } from './about-app-card';
import { AboutDeveloperCard } from './about-developer-card';
import { AboutLegalCard } from './about-legal-card';
import './about-settings-tab.css';

export function AboutSettingsTab() {
  // One answer feeds both cards and the footer. The footer takes the business name, or the
  // developer's name if that is empty; the legal card is left out unless `hasLegalDetails` agrees.
  const details = useQuery(() => ipcClient.about.get(), 'about');
  return (
    <>
      <AboutAppCard />
      <QueryView query={details} skeleton={<Skeleton style={{ height: '16rem' }} />}>
        {({ developer, fetchedAt, isOffline }) => (
          <>
            <AboutDeveloperCard developer={developer} fetchedAt={fetchedAt} isOffline={isOffline} />
            {hasLegalDetails(developer) && <AboutLegalCard legal={developer.legal} />}
            <p className="about-footer">
              {uiTexts.about.footer(new Date().getFullYear(), developer.legal.businessName || developer.name)}
            </p>
          </>
        )}
      </QueryView>
    </>
  );
}
