import { useUiStore } from '../../client/ui-state';
import { NothingHere } from '../../shell/nothing-here';
import { uiTexts } from '../../texts/ui-texts';
import { Modal } from '../../ui/modal';

export function DocumentDrawer(_: { documentId: string }) {
  const closeDocument = useUiStore((state) => state.closeDocument);
  return (
    <Modal title={uiTexts.search.documents} placement="right" width={560} onClose={closeDocument}>
      <NothingHere />
    </Modal>
  );
}
