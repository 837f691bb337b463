import { NothingHere } from '../../shell/nothing-here';

export function WorkspaceSettingsPage() {
  return <NothingHere />;
}
