import { useUiStore } from '../../client/ui-state';
import { NothingHere } from '../../shell/nothing-here';
import { uiTexts } from '../../texts/ui-texts';
import { Modal } from '../../ui/modal';

export function TaskDrawer(_: { taskId: string }) {
  const closeTask = useUiStore((state) => state.closeTask);
  return (
    <Modal title={uiTexts.search.tasks} placement="right" width={560} onClose={closeTask}>
      <NothingHere />
    </Modal>
  );
}
