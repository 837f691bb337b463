/*
 * Puts together the settings page of one workspace from separate sections, each of which does its
 * own saving. The workspace comes from the frame's context and is passed down, whole or in part.
 * Tags and document types share one component and differ only in their texts, items and the group
 * of calls they are given.
 */
import { PERSONAL_KIND } from '@qor/core/workspaces';
import '../../ui/form-page.css';
import { ipcClient } from '../../client/ipc-client';
import { uiTexts } from '../../texts/ui-texts';
import { ChoiceListsSettings } from './settings/choice-lists-settings';
import { ClassificationsSettings } from './settings/classifications-settings';
import { DocumentStatusesSettings } from './settings/document-statuses-settings';
import { NamedItemsSettings } from './settings/named-items-settings';
import { StatusesSettings } from './settings/statuses-settings';
import { WorkspaceBackupCard } from './settings/workspace-backup-card';
import { WorkspaceDangerZone, WorkspaceGeneralSettings } from './settings/workspace-general-settings';
import { useWorkspace } from './workspace-context';

const texts = uiTexts.workspace;

/**
 * The key on the general settings remounts them for another id, so text typed for one workspace
 * can't be committed to the next. A personal workspace ends with a note where others have the
 * archive and remove buttons, so this page offers it neither action.
 */
export function WorkspaceSettingsPage() {
  const workspace = useWorkspace();
  const { id, kind, tags, documentTypes } = workspace;
  return (
    <div className="form-page">
      <WorkspaceGeneralSettings key={id} workspace={workspace} />
      <StatusesSettings workspace={workspace} />
      <ClassificationsSettings workspace={workspace} />
      <NamedItemsSettings
        workspaceId={id}
        title={texts.tags}
        addLabel={texts.addTag}
        items={tags}
        calls={ipcClient.tags}
        removeQuestion={texts.removeTag}
      />
      <NamedItemsSettings
        workspaceId={id}
        title={texts.documentTypes}
        addLabel={texts.addDocumentType}
        items={documentTypes}
        calls={ipcClient.documentTypes}
        removeQuestion={texts.removeDocumentType}
      />
      <DocumentStatusesSettings workspace={workspace} />
      <ChoiceListsSettings workspaceId={id} />
      <WorkspaceBackupCard workspaceId={id} />
      {kind === PERSONAL_KIND ? (
        <p className="muted small">{texts.personalNote}</p>
      ) : (
        <WorkspaceDangerZone workspace={workspace} />
      )}
    </div>
  );
}
