import { NothingHere } from '../../shell/nothing-here';

export function WorkspaceBoard() {
  return <NothingHere />;
}
