import { NothingHere } from '../../shell/nothing-here';

export function BatchGeneratePage() {
  return <NothingHere />;
}
