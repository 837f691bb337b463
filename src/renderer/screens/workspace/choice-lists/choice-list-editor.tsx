import type { ClipboardEvent } from 'react';
import type { ChoiceListRecord } from '../../../../shared/records/workspaces';
import './choice-list-editor.css';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { TextInput } from '../../../ui/inputs';
import { useAddLine } from '../../shared/use-add-line';
import { ChoiceListItems } from './choice-list-items';
import { MAX_ITEM_LENGTH, MAX_LIST_ITEMS, splitListItems } from './list-items';

/** Edits the values of a list that every template of its workspace can offer. Each change is saved at once. */
export function ChoiceListEditor({ list: { id, name, items } }: { list: ChoiceListRecord }) {
  const run = useAction();
  const change = useQuickChanges(items, (next) =>
    run(async () => {
      await ipcClient.choiceLists.update({ id, items: next });
      return true;
    }),
  );
  const add = (added: readonly string[]) => change((now) => [...now, ...added].slice(0, MAX_LIST_ITEMS));
  const { form, input } = useAddLine(async (text) => {
    await add(splitListItems(text));
    return true;
  });
  const isFull = items.length >= MAX_LIST_ITEMS;

  /** A column of cells becomes that many values; anything else is pasted as usual. */
  function onPaste(event: ClipboardEvent): void {
    const pasted = splitListItems(event.clipboardData.getData('text/plain'));
    if (pasted.length < 2) return;
    event.preventDefault();
    void add(pasted);
  }

  return (
    <div className="choice-list-editor">
      {items.length > 0 && (
        <ChoiceListItems label={uiTexts.choiceList.itemsOf(name)} items={items} change={change} />
      )}
      <form className="choice-list-editor__form" {...form}>
        <TextInput
          aria-label={uiTexts.choiceList.addItemTo(name)}
          placeholder={uiTexts.choiceList.addItem}
          maxLength={MAX_ITEM_LENGTH}
          disabled={isFull}
          onPaste={onPaste}
          {...input}
        />
        <Button type="submit" variant="secondary" disabled={isFull || !input.value.trim()}>
          {uiTexts.common.add}
        </Button>
      </form>
      <p className="muted small">
        {isFull ? uiTexts.choiceList.full(MAX_LIST_ITEMS) : uiTexts.choiceList.pasteHint}
      </p>
    </div>
  );
}
