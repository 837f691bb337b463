import { NothingHere } from '../../ui/nothing-here';

export function WorkspaceTemplatesTab() {
  return <NothingHere />;
}
