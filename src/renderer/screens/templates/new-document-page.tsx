import { NothingHere } from '../../ui/nothing-here';

export function NewDocumentPage() {
  return <NothingHere />;
}
