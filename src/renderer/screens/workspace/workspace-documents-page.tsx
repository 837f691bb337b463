import { NothingHere } from '../../ui/nothing-here';

export function WorkspaceDocumentsTab() {
  return <NothingHere />;
}
