import type { RenderedPages } from '@qor/office/page-model';

export interface AttachmentRecord {
  id: string;
  fileName: string;
  sizeBytes: number;
  createdAt: number;
}

export interface DocumentFileRecord {
  id: string;
  fileName: string;
  sizeBytes: number;
  createdAt: number;
  /** Made from a template. */
  isMade: boolean;
}

/** Why a file is not shown: an older Office format, too large, or a kind that has no pages. */
type NotShownReason = 'old' | 'large' | 'kind';

export type FileContents =
  | { rendered: RenderedPages; pdf?: never; reason?: never }
  | { rendered: null; pdf: Uint8Array; reason?: never }
  | { rendered: null; pdf?: never; reason: NotShownReason };

export type StoredFileView = { title: string } & FileContents;
