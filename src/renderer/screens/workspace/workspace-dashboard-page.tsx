import { NothingHere } from '../../shell/nothing-here';

export function WorkspaceDashboardTab() {
  return <NothingHere />;
}
