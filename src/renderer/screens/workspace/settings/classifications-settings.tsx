/*
 * Draws the settings section in which a workspace's classifications are created, renamed, given
 * options and removed. The section renders one card per classification, and a card edits the name
 * of its classification and lists the options below it. Records come in through props and aren't
 * copied into state here; a change leaves as an ipcClient call with the id of what it concerns.
 * Updates and removals are wrapped in save, creations in run, whose promise goes back to the form
 * or suggestion that asked.
 */
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import type { ClassificationRecord, WorkspaceDetails } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useAction, useSave } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { CommitInput } from '../../../ui/commit-input';
import { Section } from '../../../ui/section';
import {
  AddNamedItemForm,
  AddNameForm,
  NamedItemList,
  NamedItemRow,
  NameSuggestions,
  RemoveButton,
} from './named-items';
import './workspace-settings.css';

/**
 * The id has two roles: it names the classification itself in update and remove, and it goes as
 * classificationId into the creation of an option. Changes to an option carry the option's own id,
 * with a patch of just the field that changed.
 */
function ClassificationCard({ classification }: { classification: ClassificationRecord }) {
  const run = useAction();
  const save = useSave();
  const { id, name, options } = classification;
  // Holds the name so that the trash buttons of several cards have different labels; the question
  // uses the same text as its title.
  const removeLabel = `${uiTexts.classification.remove}: ${name}`;
  return (
    <div className="classification-card">
      <div className="classification-card__head">
        <CommitInput
          required
          aria-label={uiTexts.classification.name}
          maxLength={MAX_NAME_LENGTH}
          value={name}
          onCommit={(text) => save(() => ipcClient.classifications.update({ id, name: text }))}
        />
        <span className="classification-card__count">
          {uiTexts.classification.optionCount(options.length)}
        </span>
        <RemoveButton
          label={removeLabel}
          question={{
            title: removeLabel,
            body: uiTexts.classification.removeConfirm,
            confirmLabel: uiTexts.classification.remove,
          }}
          onRemove={() => save(() => ipcClient.classifications.remove({ id }))}
        />
      </div>
      <NamedItemList
        rows={options.map((option) => (
          <NamedItemRow
            key={option.id}
            item={option}
            onUpdate={(patch) =>
              save(() => ipcClient.classificationOptions.update({ id: option.id, ...patch }))
            }
            actions={
              <RemoveButton
                label={`${uiTexts.common.remove}: ${option.name}`}
                question={{
                  title: option.name,
                  body: uiTexts.classification.removeOption,
                  confirmLabel: uiTexts.common.remove,
                }}
                onRemove={() => save(() => ipcClient.classificationOptions.remove({ id: option.id }))}
              />
            }
          />
        ))}
      >
        <AddNamedItemForm
          label={uiTexts.classification.addOption(name)}
          placeholder={uiTexts.classification.addOptionShort}
          onAdd={(option) =>
            run(() => ipcClient.classificationOptions.create({ classificationId: id, ...option }))
          }
        />
      </NamedItemList>
    </div>
  );
}

export function ClassificationsSettings({ workspace }: { workspace: WorkspaceDetails }) {
  const run = useAction();
  const { id: workspaceId, kind, classifications } = workspace;
  // Shared by the typed form and the suggestions. It must return run's promise: a suggestion takes
  // undefined for a failure and enables its button again, so a version that returned nothing would
  // do that after a success too.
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
