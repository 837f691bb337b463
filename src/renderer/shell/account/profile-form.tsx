/*
 * Edits the profile piece by piece: a picked colour or a committed text goes to the main process
 * at once, each as its own patch. The form keeps no copy of the profile, so what it shows follows
 * the prop it is given.
 */
import type { Profile, ProfilePatch } from '@qor/core/account';
import { PROFILE_LENGTHS } from '@qor/core/limits';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { ColorPicker } from '../../ui/color-picker';
import { CommitInput } from '../../ui/commit-input';
import { Field } from '../../ui/field';
import { UserAvatar } from '../../ui/user-avatar';
import './profile-form.css';

const FIELDS = ['displayName', 'email', 'phone', 'organization', 'department', 'jobTitle'] as const;

export function ProfileForm({ profile }: { profile: Profile }) {
  const run = useAction();
  // The one way out for all changes. The colour picker sends { color }, a text field sends its own
  // name as the key, such as { email: '...' }.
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
              maxLength={PROFILE_LENGTHS[field]}
              onCommit={(text) => update({ [field]: text })}
            />
          </Field>
        ))}
      </div>
    </>
  );
}
