/*
 * Draws the settings section for a workspace's own document statuses, each of which stands for one
 * of the fixed DOCUMENT_STATUSES. Rows rename, recolour or remove a status through save, while the
 * form below creates one through run. The base status is picked once, at creation: a row shows it
 * as a note, but its patch can hold no more than a name and a colour.
 */
import { DOCUMENT_STATUSES, type DocumentStatus } from '@qor/core/documents';
import { useState } from 'react';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useAction, useSave } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Select } from '../../../ui/inputs';
import { Section } from '../../../ui/section';
import { AddNamedItemForm, NamedItemList, NamedItemRow, RemoveButton } from './named-items';

/**
 * Taken from uiTexts once, when the module loads, and not again at each render.
 */
const { standsFor, removeDocumentStatus } = uiTexts.workspace;
/**
 * The app's text for a fixed status, in contrast to status.name, which the workspace chose.
 */
const fixedName = (status: DocumentStatus) => uiTexts.document.statuses[status];

/** The workspace's own names for the steps that a document goes through. */
export function DocumentStatusesSettings({ workspace }: { workspace: WorkspaceDetails }) {
  const run = useAction();
  const save = useSave();
  const { id: workspaceId, documentStatuses } = workspace;
  // Kept here because AddNamedItemForm hands over just a name and a colour; onAdd puts the base
  // status next to them. Adding doesn't reset it, so a second status in a row gets the same base
  // unless another is picked.
  const [baseStatus, setBaseStatus] = useState<DocumentStatus>('reviewing');
  return (
    <Section title={uiTexts.workspace.documentStatuses} className="form-card">
      <p className="muted small">{uiTexts.workspace.documentStatusesHint}</p>
      <NamedItemList
        rows={documentStatuses.map((status) => (
          <NamedItemRow
            key={status.id}
            item={status}
            onUpdate={(patch) => save(() => ipcClient.documentStatuses.update({ id: status.id, ...patch }))}
            actions={
              <>
                <span className="named-item__note">{standsFor(fixedName(status.baseStatus))}</span>
                <RemoveButton
                  label={`${uiTexts.common.remove}: ${status.name}`}
                  question={{
                    title: status.name,
                    body: removeDocumentStatus(fixedName(status.baseStatus)),
                    confirmLabel: uiTexts.common.remove,
                  }}
                  onRemove={() => save(() => ipcClient.documentStatuses.remove({ id: status.id }))}
                />
              </>
            }
          />
        ))}
      >
        <AddNamedItemForm
          label={uiTexts.workspace.addDocumentStatus}
          onAdd={(status) =>
            run(() => ipcClient.documentStatuses.create({ workspaceId, baseStatus, ...status }))
          }
        >
          <Select
            aria-label={uiTexts.workspace.baseStatus}
            value={baseStatus}
            onChange={({ target }) => setBaseStatus(target.value as DocumentStatus)}
          >
            {DOCUMENT_STATUSES.map((status) => (
              <option key={status} value={status}>
                {standsFor(fixedName(status))}
              </option>
            ))}
          </Select>
        </AddNamedItemForm>
      </NamedItemList>
    </Section>
  );
}
