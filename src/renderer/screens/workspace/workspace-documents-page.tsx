import { NothingHere } from '../../shell/nothing-here';

export function WorkspaceDocumentsTab() {
  return <NothingHere />;
}
