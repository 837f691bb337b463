import { useUiStore } from '../../client/ui-state';
import { NothingHere } from '../../shell/nothing-here';
import { uiTexts } from '../../texts/ui-texts';
import { Modal } from '../../ui/modal';

export function NewDocumentDialog() {
  const closeDialog = useUiStore((state) => state.closeDialog);
  return (
    <Modal title={uiTexts.search.documents} placement="top" onClose={closeDialog}>
      <NothingHere />
    </Modal>
  );
}
