import { NothingHere } from '../../shell/nothing-here';
import { uiTexts } from '../../texts/ui-texts';

export function ActivityPage() {
  return <NothingHere title={uiTexts.activity.title} />;
}
