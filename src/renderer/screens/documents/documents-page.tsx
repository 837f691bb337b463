import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useKeptState } from '../../client/use-kept-state';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { FilterSelect } from '../../ui/filter-select';
import { useWorkspace } from '../workspace/workspace-context';
import { DocumentArchive } from './archive/document-archive';

async function loadDocumentTypes(workspaceId: string) {
  const types = workspaceId ? (await ipcClient.workspaces.details({ id: workspaceId })).documentTypes : [];
  return { workspaceId, types };
}

/** The archive of all workspaces, or of the one that is chosen among its filters. */
export function DocumentsPage() {
  const workspaces = useAppState((state) => state.workspaces).filter(({ isArchived }) => !isArchived);
  // Null until the user has chosen; "" is all of them.
  const [chosenId, setChosenId] = useKeptState<string | null>('workspace', () => null);
  const workspaceId = chosenId ?? '';
  const { data } = useQuery(() => loadDocumentTypes(workspaceId), workspaceId);
  return (
    <>
      <header className="archive__header">
        <h1>{uiTexts.document.archive}</h1>
        <p className="muted">{uiTexts.document.intro}</p>
      </header>
      <DocumentArchive
        key={workspaceId}
        workspaceId={workspaceId || undefined}
        types={data?.workspaceId === workspaceId ? data.types : undefined}
        scope={
          <FilterSelect
            // Each choice builds the archive anew, and this select with it: the arrow keys must go on in the new one.
            autoFocus={chosenId !== null}
            label={uiTexts.document.anyWorkspace}
            options={workspaces.map(({ id, name }) => [id, name])}
            value={workspaceId}
            onChange={setChosenId}
          />
        }
      />
    </>
  );
}

export function WorkspaceDocumentsTab() {
  const { id, documentTypes } = useWorkspace();
  return <DocumentArchive workspaceId={id} types={documentTypes} />;
}
