import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { Modal } from '../../ui/modal';
import { NothingHere } from '../../ui/nothing-here';

export function NewDocumentDialog() {
  const closeDialog = useUiStore((state) => state.closeDialog);
  return (
    <Modal title={uiTexts.search.documents} placement="top" onClose={closeDialog}>
      <NothingHere />
    </Modal>
  );
}
