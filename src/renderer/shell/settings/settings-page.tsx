import { uiTexts } from '../../texts/ui-texts';
import { NothingHere } from '../nothing-here';

export function SettingsPage() {
  return <NothingHere title={uiTexts.nav.settings} />;
}
