/*
 * Manages the choice lists of a workspace: it queries them, draws a row for each and adds new ones
 * from a typed name or a suggestion. The section holds the id of the open list and passes each row
 * its state, so opening one closes another. Both ways of adding go through the same create
 * function, which opens the new list for editing at once.
 */
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { useState } from 'react';
import type { ChoiceListRecord } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useAction, useSave } from '../../../client/use-action';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { CommitInput } from '../../../ui/commit-input';
import { Icon } from '../../../ui/icon';
import { IconButton } from '../../../ui/icon-button';
import { Section } from '../../../ui/section';
import { ChoiceListEditor } from '../choice-lists/choice-list-editor';
import { AddNameForm, NameSuggestions, RemoveButton } from './named-items';
import './workspace-settings.css';

const PREVIEW_ITEMS = 4;

/**
 * The row has no open state of its own; it shows what isOpen says and asks for a change through
 * onToggle.
 */
interface ChoiceListRowProps {
  list: ChoiceListRecord;
  isOpen: boolean;
  onToggle(): void;
}

function ChoiceListRow({ list, isOpen, onToggle }: ChoiceListRowProps) {
  const save = useSave();
  const { id, name, items } = list;
  // Serves both as the label of the remove button and as the title of the question.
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

export function ChoiceListsSettings({ workspaceId }: { workspaceId: string }) {
  const run = useAction();
  // Until the first answer arrives the lists count as empty, so the section shows the form without
  // any rows. The workspace's id is the key, so another workspace gets its own query.
  const { data: lists = [] } = useQuery(() => ipcClient.choiceLists.list({ workspaceId }), workspaceId);
  // One id rather than a set keeps at most one list open. With 'a' open, toggling 'b' gives 'b',
  // and toggling 'b' again gives null. The id of a removed list matches no row, so it does no harm
  // when left here.
  const [openId, setOpenId] = useState<string | null>(null);

  async function create(name: string) {
    const list = await run(() => ipcClient.choiceLists.create({ workspaceId, name }));
    // A failed call gives no list, and then the list that was open stays open. The new row unfolds
    // as soon as the queried lists contain this id.
    if (list) setOpenId(list.id);
    // Handed back so that the caller can tell success from failure, as onAdd of AddNameForm
    // expects.
    return list;
  }

  return (
    <Section title={uiTexts.choiceList.title} className="form-card">
      <p className="muted small">{uiTexts.choiceList.hint}</p>
      {lists.length > 0 && (
        <ul className="choice-list-rows">
          {lists.map((list) => (
            <ChoiceListRow
              key={list.id}
              list={list}
              isOpen={list.id === openId}
              onToggle={() => setOpenId(list.id === openId ? null : list.id)}
            />
          ))}
        </ul>
      )}
      <AddNameForm label={uiTexts.choiceList.add} onAdd={create}>
        <Icon name="plus" />
        {uiTexts.choiceList.create}
      </AddNameForm>
      <NameSuggestions names={uiTexts.choiceList.suggestions} existing={lists} onCreate={create} />
    </Section>
  );
}
