import { NothingHere } from '../../shell/nothing-here';
import { uiTexts } from '../../texts/ui-texts';

export function ReportsPage() {
  return <NothingHere title={uiTexts.nav.reports} />;
}
