import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { Modal } from '../../ui/modal';
import { NewWorkspaceForm } from './new-workspace-form';

export function NewWorkspaceDialog() {
  const closeDialog = useUiStore((state) => state.closeDialog);
  return (
    <Modal title={uiTexts.nav.newWorkspace} onClose={closeDialog}>
      <NewWorkspaceForm onCreated={closeDialog} />
    </Modal>
  );
}
