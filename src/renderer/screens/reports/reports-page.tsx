import { uiTexts } from '../../texts/ui-texts';
import { NothingHere } from '../../ui/nothing-here';

export function ReportsPage() {
  return <NothingHere title={uiTexts.nav.reports} />;
}
