import { uiTexts } from '../../texts/ui-texts';
import { NothingHere } from '../../ui/nothing-here';

export function DocumentsPage() {
  return <NothingHere title={uiTexts.nav.documents} />;
}
