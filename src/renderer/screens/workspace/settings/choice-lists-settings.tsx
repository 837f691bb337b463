import { useState } from 'react';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { Icon } from '../../../ui/icon';
import { Section } from '../../../ui/section';
import { AddNameForm } from './add-name-form';
import { ChoiceListRow } from './choice-list-row';
import { NameSuggestions } from './name-suggestions';

export function ChoiceListsSettings({ workspaceId }: { workspaceId: string }) {
  const run = useAction();
  const { data: lists = [] } = useQuery(() => ipcClient.choiceLists.list({ workspaceId }), workspaceId);
  const [openId, setOpenId] = useState<string | null>(null);

  async function create(name: string) {
    const list = await run(() => ipcClient.choiceLists.create({ workspaceId, name }));
    if (list) setOpenId(list.id);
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
