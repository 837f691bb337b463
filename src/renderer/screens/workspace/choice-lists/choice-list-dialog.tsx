/*
 * Shows the editor of a choice list in a modal. Its button only closes the modal, as the editor
 * saves each change by itself and leaves nothing to confirm.
 */
import type { ChoiceListRecord } from '../../../../shared/records/workspaces';
import '../../../ui/overlays.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Modal } from '../../../ui/modal';
import { ChoiceListEditor } from './choice-list-editor';

export function ChoiceListDialog({ list, onClose }: { list: ChoiceListRecord; onClose(): void }) {
  return (
    <Modal title={uiTexts.choiceList.edit(list.name)} onClose={onClose}>
      <ChoiceListEditor list={list} />
      <div className="confirm-dialog__buttons">
        <Button onClick={onClose}>{uiTexts.choiceList.done}</Button>
      </div>
    </Modal>
  );
}
