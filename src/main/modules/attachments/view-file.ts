import { extensionOf } from '@qor/core/file-names';
import type { FontMetrics } from '@qor/office/font-metrics';
import type { FileContents } from '../../../shared/records/files';
import type { FileStore } from '../../files/file-store';

const OLD_FORMATS: ReadonlySet<string> = new Set(['.doc', '.xls', '.ppt']);

const MIB = 1024 * 1024;
/** The largest file that is shown, by extension. */
const MAX_BYTES: ReadonlyMap<string, number> = new Map([
  ['.pdf', 80 * MIB],
  ['.pptx', 60 * MIB],
]);
const MAX_OTHER_BYTES = 10 * MIB;

export interface ViewedFile {
  fileStore: FileStore;
  /** Answers a new measuring object: each collects the missing fonts of one file. */
  metrics: () => FontMetrics;
  id: string;
  fileName: string;
  sizeBytes: number;
}

/** A stored file as the window shows it. The window draws a PDF by itself. */
export async function viewFile(file: ViewedFile): Promise<FileContents> {
  const { fileStore, metrics, id, fileName, sizeBytes } = file;
  const extension = extensionOf(fileName).toLowerCase();
  if (OLD_FORMATS.has(extension)) return { rendered: null, reason: 'old' };
  if (sizeBytes > (MAX_BYTES.get(extension) ?? MAX_OTHER_BYTES)) return { rendered: null, reason: 'large' };

  const bytes = await fileStore.read(id);
  if (extension === '.pdf') return { rendered: null, pdf: bytes };
  // The renderers are large, and on most days nobody views a file.
  const { renderFile } = await import('@qor/office/render-file');
  const rendered = renderFile(bytes, fileName, { metrics: metrics() });
  return rendered ? { rendered } : { rendered: null, reason: 'kind' };
}
