/*
 * Lists the app version, the platform, the number of workspaces in use and the storage taken up.
 * Two queries and the app state feed it independently; the card appears with the app info, and the
 * storage row joins once its own answer is there.
 */
import { formatFileSize } from '@qor/core/formats';
import type { ReactNode } from 'react';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { entryOf } from '../../texts/entry-of';
import { uiTexts } from '../../texts/ui-texts';
import { Link } from '../../ui/link';
import { Section } from '../../ui/section';
import { FactList } from '../settings/fact-list';
import './device-info-card.css';

export function DeviceInfoCard() {
  const { data: info } = useQuery(() => ipcClient.app.info(), 'info');
  const { data: storage } = useQuery(() => ipcClient.storage.get(), 'storage');
  // Recomputed from the app state, so archiving a workspace lowers the number without a query
  // here.
  const workspaceCount = useAppState(
    ({ workspaces }) => workspaces.filter(({ isArchived }) => !isArchived).length,
  );
  if (!info) return null;

  const { account } = uiTexts;
  const facts: [string, ReactNode][] = [
    [account.version, info.version],
    [account.platform, entryOf(account.platforms, info.platform) ?? info.platform],
    [account.workspaces, workspaceCount],
  ];
  // Added last, so the rows above keep their places when the size comes late.
  if (storage) {
    facts.push([
      account.storage,
      <span key="size" className="device-info__storage">
        {formatFileSize(storage.totalBytes)}
        <Link to="/settings?tab=storage" className="device-info__link">
          {account.storageDetails}
        </Link>
      </span>,
    ]);
  }
  return (
    <Section title={account.device}>
      <FactList facts={facts} />
    </Section>
  );
}
