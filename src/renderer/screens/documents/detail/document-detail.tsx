import type { DocumentDetails } from '../../../../shared/records/documents';
import type { HistoryEntry } from '../../../../shared/records/history';
import type { TaskRecord } from '../../../../shared/records/tasks';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { uiTexts } from '../../../texts/ui-texts';

export interface DocumentDetailProps {
  document: DocumentDetails;
  workspace: WorkspaceDetails;
  /** Newest first. */
  history: readonly HistoryEntry[];
  /** Open tasks that the document can belong to, last changed first. */
  tasks: readonly TaskRecord[];
}

export function DocumentDetail({ document }: DocumentDetailProps) {
  return (
    <>
      <h3>{document.title}</h3>
      <p className="muted">{uiTexts.common.nothingHere}</p>
    </>
  );
}
