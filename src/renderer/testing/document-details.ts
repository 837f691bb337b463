/*
 * Builds complete document records and lists for tests, which name just the fields they care
 * about. Given fields are spread last and replace the defaults whole.
 */
import type { DocumentDetails, DocumentList, DocumentRecord } from '../../shared/records/documents';

/** A draft of the accounting office, written in March 2026. */
export function documentDetails(fields: Partial<DocumentDetails> = {}): DocumentDetails {
  return {
    id: 'paper',
    workspaceId: 'office',
    workspaceName: 'Kế toán An Bình',
    workspaceColor: 'teal',
    title: 'Tờ trình mua máy in',
    number: '',
    people: '',
    location: '',
    notes: '',
    status: 'draft',
    statusTrail: [],
    customStatusId: null,
    customStatusName: null,
    customStatusColor: null,
    typeId: null,
    typeName: null,
    typeColor: null,
    documentDate: '2026-03-10',
    submittedOn: null,
    completedOn: null,
    expiresOn: null,
    taskId: null,
    taskTitle: null,
    templateId: null,
    canRemake: 0,
    fileCount: 0,
    fileName: null,
    createdAt: 0,
    updatedAt: 0,
    ...fields,
  };
}

export function documentList(items: DocumentRecord[], fields: Partial<DocumentList> = {}): DocumentList {
  // The total follows the items unless given: two items with `{ total: 40 }` stand for the start
  // of a longer list.
  return { items, total: items.length, statuses: {}, named: [], ...fields };
}
