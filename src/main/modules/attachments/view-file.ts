import { ErrorCode } from '@qor/core/errors';
import { extensionOf } from '@qor/core/file-names';
import type { FontMetrics } from '@qor/office/font-metrics';
import type { FileContents } from '../../../shared/records/files';
import type { FileStore } from '../../files/file-store';
import { limited } from '../../office/time-limit';

const OLD_FORMATS: ReadonlySet<string> = new Set(['.doc', '.xls', '.ppt']);

const MIB = 1024 * 1024;
/** The largest file that is shown, by extension. */
const MAX_BYTES: ReadonlyMap<string, number> = new Map([
  ['.pdf', 80 * MIB],
  ['.pptx', 60 * MIB],
]);
const MAX_OTHER_BYTES = 10 * MIB;
/** Until a file that took too long is tried again. */
const SLOW_FILE_REST_MS = 60_000;

export interface ViewedFile {
  fileStore: FileStore;
  /** Answers a new measuring object: each collects the missing fonts of one file. */
  metrics: () => FontMetrics;
  id: string;
  fileName: string;
  sizeBytes: number;
}

/**
 * The file that was last laid out in each open vault. Its content never changes, but the window asks for it anew at
 * every change of data.
 */
const lastViews = new WeakMap<FileStore, { id: string; contents: Promise<FileContents> }>();

/** A stored file as the window shows it. The window draws a PDF by itself. */
export async function viewFile(file: ViewedFile): Promise<FileContents> {
  const { fileStore, id, fileName, sizeBytes } = file;
  const extension = extensionOf(fileName).toLowerCase();
  if (OLD_FORMATS.has(extension)) return { rendered: null, reason: 'old' };
  if (sizeBytes > (MAX_BYTES.get(extension) ?? MAX_OTHER_BYTES)) return { rendered: null, reason: 'large' };
  if (extension === '.pdf') return { rendered: null, pdf: await fileStore.read(id) };

  const last = lastViews.get(fileStore);
  if (last?.id === id) return last.contents;
  const contents = layOut(file);
  lastViews.set(fileStore, { id, contents });
  contents.catch((error) => {
    // What took too long would hold the program up at every change of data. A busy computer may have been the reason.
    if (error?.code === ErrorCode.TEMPLATE_TOO_SLOW) {
      setTimeout(() => lastViews.delete(fileStore), SLOW_FILE_REST_MS).unref();
    } else if (error?.code !== ErrorCode.TEMPLATE_TOO_LARGE) {
      lastViews.delete(fileStore);
    }
  });
  return contents;
}

async function layOut({ fileStore, metrics, id, fileName }: ViewedFile): Promise<FileContents> {
  const bytes = await fileStore.read(id);
  // The renderers are large, and on most days nobody views a file.
  const { renderFile } = await import('@qor/office/render-file');
  const rendered = limited(renderFile)(bytes, fileName, { metrics: metrics() });
  return rendered ? { rendered } : { rendered: null, reason: 'kind' };
}
