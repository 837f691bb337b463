/*
 * Opens one document in a panel at the right and loads all that its detail needs as a single
 * result. The first load must read the document to learn its workspace; later ones take the
 * workspace from the data already shown and send the requests together.
 */
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Modal } from '../../ui/modal';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { DocumentDetail, type DocumentDetailProps } from './detail/document-detail';

const MAX_TASK_CHOICES = 200;

/** Once the workspace is known everything is asked for at once, ahead of what the screen below loads again. */
async function loadDocumentDrawer(id: string, knownWorkspaceId?: string): Promise<DocumentDetailProps> {
  // Started before any waiting and awaited up to twice, yet it is one request: a promise keeps its
  // result.
  const loading = ipcClient.documents.get({ id });
  const workspaceId = knownWorkspaceId ?? (await loading).workspaceId;
  const [document, workspace, history, { items }] = await Promise.all([
    loading,
    ipcClient.workspaces.details({ id: workspaceId }),
    ipcClient.documents.history({ id }),
    ipcClient.tasks.list({
      workspaceId,
      parentId: null,
      openOnly: true,
      sort: 'updated',
      limit: MAX_TASK_CHOICES,
    }),
  ]);
  return { document, workspace, history, tasks: items };
}

export function DocumentDrawer({ documentId }: { documentId: string }) {
  const closeDocument = useUiStore((state) => state.closeDocument);
  // The loader reads the query's data when it runs, not when it is created, so it can refer to the
  // query being declared here.
  const query = useQuery(
    (): Promise<DocumentDetailProps> => loadDocumentDrawer(documentId, query.data?.workspace.id),
    documentId,
  );
  return (
    <Modal
      title={query.data?.workspace.name ?? uiTexts.common.loading}
      placement="right"
      width={560}
      onClose={closeDocument}
    >
      <QueryView isOfRecord query={query} skeleton={<Skeleton style={{ height: '24rem' }} />}>
        {(data) => <DocumentDetail {...data} />}
      </QueryView>
    </Modal>
  );
}
