import type { Profile, ProfilePatch } from '@qor/core/account';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { ColorPicker } from '../../ui/color-picker';
import { CommitInput } from '../../ui/commit-input';
import { Field } from '../../ui/field';
import { UserAvatar } from '../../ui/user-avatar';
import './profile-form.css';

/** The most characters of each text, in the order of the form. */
const PROFILE_FIELD_LIMITS = Object.freeze([
  ['displayName', 80],
  ['email', 254],
  ['phone', 30],
  ['organization', 120],
  ['department', 120],
  ['jobTitle', 120],
] as const);

export function ProfileForm({ profile }: { profile: Profile }) {
  const run = useAction();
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
        {PROFILE_FIELD_LIMITS.map(([field, maxLength]) => (
          <Field key={field} label={uiTexts.account[field]}>
            <CommitInput
              value={profile[field]}
              maxLength={maxLength}
              onCommit={(text) => update({ [field]: text })}
            />
          </Field>
        ))}
      </div>
    </>
  );
}
