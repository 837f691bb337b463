import { NothingHere } from '../../shell/nothing-here';

export function WorkspaceTaskList() {
  return <NothingHere />;
}
