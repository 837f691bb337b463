import { NothingHere } from '../../ui/nothing-here';

export function BatchGeneratePage() {
  return <NothingHere />;
}
