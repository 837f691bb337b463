import { useMemo } from 'react';
import { useNavigate } from 'react-router';
import type { DocumentRecord } from '../../../shared/records/documents';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';

/** The page that fills the document's template in again. */
function documentEditPath({
  id,
  workspaceId,
  templateId,
}: Pick<DocumentRecord, 'id' | 'workspaceId' | 'templateId'>): string {
  return `/w/${workspaceId}/templates/${templateId}/new?edit=${id}`;
}

export type EditableDocument = Pick<DocumentRecord, 'id' | 'workspaceId' | 'templateId' | 'canRemake'>;

/** What any list of documents offers. */
export interface DocumentActions {
  open(document: Pick<DocumentRecord, 'id'>): void;
  /** A document without a template of its own has only its details to edit. */
  edit(document: EditableDocument): void;
  /** Asks nothing: the user can take it back. */
  remove(document: Pick<DocumentRecord, 'id'>): Promise<void>;
}

export function useDocumentActions(): DocumentActions {
  const run = useAction();
  const navigate = useNavigate();
  return useMemo(() => {
    const { openDocument, closeDocument, closeTask, closeDialog, showToast } = useUiStore.getState();
    return {
      open: ({ id }) => openDocument(id),

      edit(document) {
        if (!document.canRemake) return openDocument(document.id);
        closeDialog();
        closeTask();
        closeDocument();
        void navigate(documentEditPath(document));
      },

      remove: ({ id }) =>
        run(async () => {
          closeDocument();
          await ipcClient.documents.remove({ id });
          showToast({
            text: uiTexts.document.deleted,
            action: { label: uiTexts.common.undo, run: () => run(() => ipcClient.documents.restore({ id })) },
          });
        }),
    };
  }, [run, navigate]);
}
