import { NothingHere } from '../../shell/nothing-here';

export function WorkspaceTemplatesTab() {
  return <NothingHere />;
}
