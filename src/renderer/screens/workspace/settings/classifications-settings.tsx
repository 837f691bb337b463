import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Section } from '../../../ui/section';
import { AddNameForm } from './add-name-form';
import { ClassificationCard } from './classification-card';
import { NameSuggestions } from './name-suggestions';

export function ClassificationsSettings({ workspace }: { workspace: WorkspaceDetails }) {
  const run = useAction();
  const { id: workspaceId, kind, classifications } = workspace;
  const create = (name: string) => run(() => ipcClient.classifications.create({ workspaceId, name }));
  return (
    <Section title={uiTexts.classification.title} className="form-card">
      <p className="muted small">{uiTexts.classification.hint}</p>
      {classifications.map((classification) => (
        <ClassificationCard key={classification.id} classification={classification} />
      ))}
      <AddNameForm label={uiTexts.classification.add} onAdd={create}>
        {uiTexts.common.add}
      </AddNameForm>
      <NameSuggestions
        names={uiTexts.classification.suggestions[kind]}
        existing={classifications}
        onCreate={create}
      />
    </Section>
  );
}
