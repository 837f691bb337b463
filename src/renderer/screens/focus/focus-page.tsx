import { NothingHere } from '../../shell/nothing-here';
import { uiTexts } from '../../texts/ui-texts';

export function FocusPage() {
  return <NothingHere title={uiTexts.nav.focus} />;
}
