import type { DateRange } from '@qor/core/dates';
import type { DocumentSort, DocumentStatus } from '@qor/core/documents';
import type { IpcPayload } from '../../../../shared/ipc-contract';

/** A fixed status under one of the workspace's names for it, or under none. */
export interface StatusFilter {
  status: DocumentStatus;
  name: string | null;
}

export interface DocumentFilters {
  search: string;
  /** "" for any. */
  typeId: string;
  status: StatusFilter | null;
  expiringOnly: boolean;
}

export const DOCUMENT_FILTER_DEFAULTS: DocumentFilters = Object.freeze({
  search: '',
  typeId: '',
  status: null,
  expiringOnly: false,
});

export function isSameStatusFilter(one: StatusFilter, other: StatusFilter): boolean {
  return one.status === other.status && one.name === other.name;
}

/** Which documents are meant, whatever their order and however many are shown. */
export type ArchiveFilter = Omit<
  IpcPayload<'documents', 'list'>,
  'sort' | 'isAscending' | 'limit' | 'offset'
>;

export function archiveFilter(
  { search, typeId, status, expiringOnly }: DocumentFilters,
  workspaceId: string | undefined,
  period: DateRange | null,
): ArchiveFilter {
  return {
    ...(workspaceId && { workspaceId }),
    ...(search && { search }),
    ...(typeId && { typeId }),
    ...(status && { status: status.status, statusName: status.name }),
    ...(expiringOnly && { expiringOnly }),
    ...(period && { period }),
  };
}

export interface DocumentOrder {
  key: DocumentSort;
  isAscending: boolean;
}

export const DEFAULT_DOCUMENT_SORT: DocumentOrder = Object.freeze({ key: 'date', isAscending: false });

/** The same key turns the order round; another one starts with A, or with the newest. */
export function nextDocumentSort(sort: DocumentOrder | null, key: DocumentSort): DocumentOrder {
  return { key, isAscending: sort?.key === key ? !sort.isAscending : key !== 'date' && key !== 'updated' };
}
