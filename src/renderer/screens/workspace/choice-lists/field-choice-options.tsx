/*
 * Lets a designer take a field's choices either from lines typed for that field or from a shared
 * list of the workspace. The parent owns the draft and receives patches through onChange; the
 * component itself only remembers whether the list dialog is wanted. The entry for a new list
 * creates one from the typed options, links the field to it and asks for the dialog. Preview and
 * dialog both depend on finding the linked record in `lists`, so they appear once the new list has
 * arrived there.
 */
import type { TemplateField } from '@qor/core/template-fields';
import { useState } from 'react';
import type { ChoiceListRecord } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Checkbox } from '../../../ui/checkbox';
import { Chip } from '../../../ui/chip';
import { Field } from '../../../ui/field';
import { Select, TextArea } from '../../../ui/inputs';
import { Modal } from '../../../ui/modal';
import { useWorkspace } from '../workspace-context';
import { ChoiceListEditor } from './choice-list-editor';
import { itemsOfOptionText, uniqueListName } from './list-items';
import '../../../ui/overlays.css';
import './choice-lists.css';

function ChoiceListDialog({ list, onClose }: { list: ChoiceListRecord; onClose(): void }) {
  return (
    <Modal title={uiTexts.choiceList.edit(list.name)} onClose={onClose}>
      <ChoiceListEditor list={list} autoFocus />
      <div className="confirm-dialog__buttons">
        <Button onClick={onClose}>{uiTexts.choiceList.done}</Button>
      </div>
    </Modal>
  );
}

const LIST_PREVIEW_ITEMS = 8;
const texts = uiTexts.template.choice;

/** The first values of the shared list that a field offers. */
function LinkedChoiceList({ items, onEdit }: { items: readonly string[]; onEdit(): void }) {
  // Zero or negative for up to 8 items, and then the closing line is left out. With 11 items, 8
  // chips are drawn and the line tells of 3 more.
  const more = items.length - LIST_PREVIEW_ITEMS;
  return (
    <>
      {items.length > 0 ? (
        <ul className="field-choice-options__values" aria-label={texts.values}>
          {items.slice(0, LIST_PREVIEW_ITEMS).map((item) => (
            <li key={item}>
              <Chip>
                <span className="one-line">{item}</span>
              </Chip>
            </li>
          ))}
          {more > 0 && <li className="muted small">{texts.more(more)}</li>}
        </ul>
      ) : (
        <p className="muted small">{texts.empty}</p>
      )}
      <Button variant="secondary" onClick={onEdit}>
        {texts.edit}
      </Button>
    </>
  );
}

/**
 * Shares the select's values with the list ids; choose() tests for it before it reads a value as
 * an id.
 */
const NEW_LIST_OPTION = 'new';

/** What the designer edits of a field that offers a choice. */
export interface ChoiceFieldDraft extends Pick<TemplateField, 'label' | 'listId' | 'allowsOther'> {
  /** The field's own options, one per line. They stay while a shared list stands in for them. */
  optionText: string;
}

interface FieldChoiceOptionsProps {
  field: ChoiceFieldDraft;
  /** The shared lists of the workspace. */
  lists: readonly ChoiceListRecord[];
  onChange(patch: Partial<ChoiceFieldDraft>): void;
}

export function FieldChoiceOptions({ field, lists, onChange }: FieldChoiceOptionsProps) {
  const { id: workspaceId } = useWorkspace();
  const run = useAction();
  const [isEditing, setIsEditing] = useState(false);
  // Undefined when no list is linked and also when listId names a list that isn't in `lists`. In
  // both cases the field's own options are shown.
  const linked = lists.find(({ id }) => id === field.listId);

  async function shareOptions(): Promise<void> {
    const name = uniqueListName(field.label, lists);
    const items = itemsOfOptionText(field.optionText);
    const list = await run(() => ipcClient.choiceLists.create({ workspaceId, name, items }));
    // Without a created list the draft stays untouched, and the select, which is bound to
    // `linked`, goes on showing the earlier source.
    if (!list) return;
    onChange({ listId: list.id });
    // The record may not be in `lists` yet. The dialog also waits for `linked`, so it opens when
    // both are there.
    setIsEditing(true);
  }

  // The entry for the field's own options has an empty value, which becomes a null listId. The
  // patch leaves optionText out, so typed options survive a switch to a shared list and back.
  function choose(value: string): void {
    if (value === NEW_LIST_OPTION) void shareOptions();
    else onChange({ listId: value || null });
  }

  return (
    <div className="field-choice-options">
      <Field label={texts.from}>
        <Select value={linked?.id ?? ''} onChange={({ target }) => choose(target.value)}>
          <option value="">{texts.own}</option>
          {lists.length > 0 && (
            <optgroup label={texts.shared}>
              {lists.map(({ id, name, items }) => (
                <option key={id} value={id}>
                  {texts.listName(name, items.length)}
                </option>
              ))}
            </optgroup>
          )}
          <option value={NEW_LIST_OPTION}>{texts.create}</option>
        </Select>
      </Field>
      {linked ? (
        <LinkedChoiceList items={linked.items} onEdit={() => setIsEditing(true)} />
      ) : (
        <Field label={uiTexts.template.options}>
          <TextArea
            rows={3}
            value={field.optionText}
            // The list that it named may have been removed meanwhile.
            onChange={({ target }) => onChange({ optionText: target.value, listId: null })}
          />
        </Field>
      )}
      <Checkbox
        label={texts.allowsOther}
        hint={texts.allowsOtherHint}
        checked={field.allowsOther}
        onChange={({ target }) => onChange({ allowsOther: target.checked })}
      />
      {linked && isEditing && <ChoiceListDialog list={linked} onClose={() => setIsEditing(false)} />}
    </div>
  );
}
