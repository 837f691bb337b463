import { NothingHere } from '../../shell/nothing-here';
import { uiTexts } from '../../texts/ui-texts';

export function DocumentsPage() {
  return <NothingHere title={uiTexts.nav.documents} />;
}
