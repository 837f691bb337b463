import { NothingHere } from '../../shell/nothing-here';
import { uiTexts } from '../../texts/ui-texts';

export function OverviewPage() {
  return <NothingHere title={uiTexts.nav.overview} />;
}
