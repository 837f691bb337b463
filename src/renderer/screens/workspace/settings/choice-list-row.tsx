/*
 * Shows one choice list as a row that unfolds into its editor. Closed, it shows the name and the
 * first items; open, the name turns into an input that saves when committed. The parent owns the
 * open state and the row only reports a toggle, while renaming and removing go straight to the
 * main process through save.
 */
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import type { ChoiceListRecord } from '../../../../shared/records/workspaces';
import './choice-list-row.css';
import { ipcClient } from '../../../client/ipc-client';
import { useSave } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { CommitInput } from '../../../ui/commit-input';
import { IconButton } from '../../../ui/icon-button';
import { ChoiceListEditor } from '../choice-lists/choice-list-editor';
import { RemoveButton } from './remove-button';

/**
 * A list of six items previews the first four, while the count beside them still says six.
 */
const PREVIEW_ITEMS = 4;

interface ChoiceListRowProps {
  list: ChoiceListRecord;
  isOpen: boolean;
  onToggle(): void;
}

export function ChoiceListRow({ list, isOpen, onToggle }: ChoiceListRowProps) {
  // Renaming and removing share this wrapper, and neither uses the result of its call.
  const save = useSave();
  // The wide button that shows the name repeats the toggle for the mouse. It is kept out of the
  // tab order, so the keyboard meets only the icon button, which also carries aria-expanded.
  const { id, name, items } = list;
  const removeLabel = uiTexts.choiceList.remove(name);
  return (
    <li className="choice-list-row">
      <div className="choice-list-row__head">
        <IconButton
          icon={isOpen ? 'down' : 'right'}
          label={uiTexts.choiceList.open(name)}
          aria-expanded={isOpen}
          onClick={onToggle}
        />
        {isOpen ? (
          <CommitInput
            required
            aria-label={uiTexts.choiceList.name}
            maxLength={MAX_NAME_LENGTH}
            value={name}
            onCommit={(text) => save(() => ipcClient.choiceLists.update({ id, name: text }))}
          />
        ) : (
          <button type="button" className="choice-list-row__open" tabIndex={-1} onClick={onToggle}>
            <span className="choice-list-row__name">{name}</span>
            <span className="choice-list-row__items one-line">
              {items.slice(0, PREVIEW_ITEMS).join(', ')}
            </span>
          </button>
        )}
        <span className="choice-list-row__count">{uiTexts.choiceList.count(items.length)}</span>
        <RemoveButton
          label={removeLabel}
          question={{
            title: removeLabel,
            body: uiTexts.choiceList.removeConfirm,
            confirmLabel: uiTexts.common.remove,
          }}
          onRemove={() => save(() => ipcClient.choiceLists.remove({ id }))}
        />
      </div>
      {isOpen && <ChoiceListEditor list={list} />}
    </li>
  );
}
