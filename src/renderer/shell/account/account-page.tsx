import { uiTexts } from '../../texts/ui-texts';
import { NothingHere } from '../nothing-here';

export function AccountPage() {
  return <NothingHere title={uiTexts.nav.account} />;
}
