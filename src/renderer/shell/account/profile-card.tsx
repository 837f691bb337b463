/*
 * Frames the profile form with a title and a hint, and passes the profile through unchanged;
 * loading and saving happen elsewhere.
 */
import type { Profile } from '@qor/core/account';
import { uiTexts } from '../../texts/ui-texts';
import { Section } from '../../ui/section';
import { ProfileForm } from './profile-form';

export function ProfileCard({ profile }: { profile: Profile }) {
  return (
    <Section title={uiTexts.account.profile} className="form-card">
      <p className="muted">{uiTexts.account.profileHint}</p>
      <ProfileForm profile={profile} />
    </Section>
  );
}
