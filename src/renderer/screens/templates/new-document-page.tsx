import { NothingHere } from '../../shell/nothing-here';

export function NewDocumentPage() {
  return <NothingHere />;
}
