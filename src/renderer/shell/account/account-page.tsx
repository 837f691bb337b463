import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import '../../ui/form-page.css';
import { DeviceInfoCard } from './device-info-card';
import { ProfileCard } from './profile-card';

export function AccountPage() {
  const account = useQuery(() => ipcClient.account.get(), 'account');
  return (
    <div className="form-page">
      <h1>{uiTexts.account.title}</h1>
      <QueryView query={account} skeleton={<Skeleton style={{ height: '22rem' }} />}>
        {({ profile }) => <ProfileCard profile={profile} />}
      </QueryView>
      <DeviceInfoCard />
    </div>
  );
}
