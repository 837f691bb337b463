/*
 * Hands the open workspace's id and document types to the shared document archive.
 */
import { DocumentArchive } from '../documents/archive/document-archive';
import { useWorkspace } from './workspace-context';

export function WorkspaceDocumentsTab() {
  const { id, documentTypes } = useWorkspace();
  return <DocumentArchive workspaceId={id} types={documentTypes} />;
}
