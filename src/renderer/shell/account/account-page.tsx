/*
 * Shows the user's profile for editing, and below it what is known of the app and computer. The
 * profile is read through a query, and the form sends every change straight to the main process as
 * a small patch, so there is no save button. The device card runs its own queries and stands
 * outside the profile's query view, so neither part waits for the other.
 */
import type { Profile, ProfilePatch } from '@qor/core/account';
import { formatFileSize } from '@qor/core/formats';
import { PROFILE_FIELD_LIMITS } from '@qor/core/limits';
import type { ReactNode } from 'react';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { useQuery } from '../../client/use-query';
import { entryOf } from '../../texts/entry-of';
import { uiTexts } from '../../texts/ui-texts';
import { ColorPicker } from '../../ui/color-picker';
import { CommitInput } from '../../ui/commit-input';
import { Field } from '../../ui/field';
import { Link } from '../../ui/link';
import { QueryView } from '../../ui/query-view';
import { Section } from '../../ui/section';
import { Skeleton } from '../../ui/skeleton';
import { UserAvatar } from '../../ui/user-avatar';
import { FactList } from '../settings/fact-list';
import './account.css';
import '../../ui/form-page.css';

/**
 * The order here is the order on screen. Each name is used as a key of the profile, of the texts
 * and of the length limits, so a new field needs an entry in all three.
 */
const FIELDS = ['displayName', 'email', 'phone', 'organization', 'department', 'jobTitle'] as const;

function ProfileForm({ profile }: { profile: Profile }) {
  const run = useAction();
  // A patch names only what was changed: a new phone goes out as { phone: '0900' }, and the other
  // fields aren't sent along with the values this render happens to hold.
  const update = (patch: ProfilePatch) =>
    run(async () => {
      await ipcClient.account.updateProfile(patch);
      return true;
    });
  return (
    <>
      <div className="profile-form__look">
        <UserAvatar profile={profile} className="profile-form__avatar" />
        <ColorPicker value={profile.color} onChange={(color) => update({ color })} />
      </div>
      <div className="form-card__grid">
        {FIELDS.map((field) => (
          <Field key={field} label={uiTexts.account[field]}>
            <CommitInput
              value={profile[field]}
              maxLength={PROFILE_FIELD_LIMITS[field]}
              onCommit={(text) => update({ [field]: text })}
            />
          </Field>
        ))}
      </div>
    </>
  );
}

function ProfileCard({ profile }: { profile: Profile }) {
  return (
    <Section title={uiTexts.account.profile} className="form-card">
      <p className="muted">{uiTexts.account.profileHint}</p>
      <ProfileForm profile={profile} />
    </Section>
  );
}

function DeviceInfoCard() {
  const { data: info } = useQuery(() => ipcClient.app.info(), 'info');
  const { data: storage } = useQuery(() => ipcClient.storage.get(), 'storage');
  // Archived workspaces don't count: with one open and one archived the card says 1.
  const workspaceCount = useAppState(
    ({ workspaces }) => workspaces.filter(({ isArchived }) => !isArchived).length,
  );
  // Version and platform come from this answer, so the card stays away until it is there.
  if (!info) return null;

  const { account } = uiTexts;
  // A platform without a text of its own appears under its raw name.
  const facts: [string, ReactNode][] = [
    [account.version, info.version],
    [account.platform, entryOf(account.platforms, info.platform) ?? info.platform],
    [account.workspaces, workspaceCount],
  ];
  // The size is an extra: while it is loading, or when it can't be read, the card does without
  // this row.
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
