/*
 * Edits the values of a choice list, which can be typed, pasted as a column of cells, moved by one
 * place or removed. Each edit is passed on as a function of the current values and not as a
 * finished list, so that edits in quick succession can build on each other. The whole resulting
 * list is then sent over IPC. Adding is the one edit that can meet the size limit, and it cuts off
 * what doesn't fit.
 */
import { moved } from '@qor/core/item-lists';
import type { ClipboardEvent } from 'react';
import type { ChoiceListRecord } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { IconButton } from '../../../ui/icon-button';
import { TextInput } from '../../../ui/inputs';
import { dropRepeatedClick } from '../../shared/drop-repeated-click';
import { useAddLine } from '../../shared/use-add-line';
import { MAX_ITEM_LENGTH, MAX_LIST_ITEMS, splitListItems } from './list-items';
import './choice-lists.css';

interface ChoiceListItemsProps {
  label: string;
  /** No text stands in it twice. */
  items: readonly string[];
  /**
   * Takes a function because the items on screen may be older than the last click; the handlers
   * work on the `now` they are given.
   */
  change(next: (items: string[]) => string[]): unknown;
}

/**
 * The text is both the React key of an item and the way to find it in the list, which is why it
 * has to be unique: removing a value filters out everything equal to it. Clicks are caught in the
 * capture phase, so dropRepeatedClick sees them before the buttons do.
 */
function ChoiceListItems({ label, items, change }: ChoiceListItemsProps) {
  return (
    <ol className="choice-list-items" aria-label={label} onClickCapture={dropRepeatedClick}>
      {items.map((item, index) => (
        <li key={item} className="choice-list-items__item">
          <span className="choice-list-items__number">{index + 1}</span>
          <span className="choice-list-items__text one-line" title={item}>
            {item}
          </span>
          <IconButton
            icon="up"
            label={uiTexts.choiceList.moveUp(item)}
            disabled={index === 0}
            onClick={() => change((now) => moved(now, item, -1))}
          />
          <IconButton
            icon="down"
            label={uiTexts.choiceList.moveDown(item)}
            disabled={index === items.length - 1}
            onClick={() => change((now) => moved(now, item, 1))}
          />
          <IconButton
            icon="close"
            label={uiTexts.choiceList.removeItem(item)}
            onClick={() => change((now) => now.filter((other) => other !== item))}
          />
        </li>
      ))}
    </ol>
  );
}

/** Edits the values of a list that every template of its workspace can offer. Each change is saved at once. */
export function ChoiceListEditor({
  list: { id, name, items },
  autoFocus,
}: {
  list: ChoiceListRecord;
  autoFocus?: boolean;
}) {
  const run = useAction();
  const change = useQuickChanges(items, (next) =>
    run(async () => {
      await ipcClient.choiceLists.update({ id, items: next });
      // Reached only when the update has gone through; a rejected call leaves the function before
      // this line.
      return true;
    }),
  );
  // The cut is made at the end, so values already in the list stay and the surplus of the new ones
  // is lost: with room for two, adding five keeps the first two.
  const add = (added: readonly string[]) => change((now) => [...now, ...added].slice(0, MAX_LIST_ITEMS));
  const { form, input } = useAddLine(async (text) => {
    // A typed line is split the same way as pasted text, so it may yield more than one value.
    await add(splitListItems(text));
    return true;
  }, id);
  // A full list disables the field and the button, and the hint below gives the limit instead of
  // the advice on pasting.
  const isFull = items.length >= MAX_LIST_ITEMS;

  /** A column of cells becomes that many values; anything else is pasted as usual. */
  function onPaste(event: ClipboardEvent): void {
    const pasted = splitListItems(event.clipboardData.getData('text/plain'));
    // With no value or just one the browser pastes as it normally does, so the text lands in the
    // field and can still be changed before it is added.
    if (pasted.length < 2) return;
    // Keeps the same text from also being put into the field.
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
          autoFocus={autoFocus}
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
