import { uiTexts } from '../../texts/ui-texts';
import { NothingHere } from '../../ui/nothing-here';

export function ActivityPage() {
  return <NothingHere title={uiTexts.activity.title} />;
}
