import { MAX_DROPPED_FILES, MAX_TEMPLATE_BYTES } from '@qor/core/limits';
import type { TemplateImportResult } from '../../../../shared/records/templates';
import { ipcClient } from '../../../client/ipc-client';

/** The main process's answer for a file, or the window's own for one that it did not send. */
export type ImportResult = TemplateImportResult | { fileName: string; error: 'TOO_MANY_FILES' };

type ReadFile = { fileName: string; bytes: Uint8Array<ArrayBuffer> };

/** Answers one result for every file, in the order of the drop. */
export async function importDropped(
  workspaceId: string,
  dropped: readonly File[],
): Promise<{ results: ImportResult[] }> {
  const read = await Promise.all(dropped.map(readDropped));
  const files = read.filter((file) => 'bytes' in file);
  const { results } =
    files.length > 0 ? await ipcClient.templates.importDropped({ workspaceId, files }) : { results: [] };
  return { results: read.map((file) => ('bytes' in file ? results[files.indexOf(file)]! : file)) };
}

async function readDropped(file: File, index: number): Promise<ReadFile | ImportResult> {
  const fileName = file.name;
  if (index >= MAX_DROPPED_FILES) return { fileName, error: 'TOO_MANY_FILES' };
  if (file.size > MAX_TEMPLATE_BYTES) return { fileName, error: 'TEMPLATE_TOO_LARGE' };
  try {
    return { fileName, bytes: new Uint8Array(await file.arrayBuffer()) };
  } catch {
    // A folder, or a file that has gone since it was picked up.
    return { fileName, error: 'FILE_UNREADABLE' };
  }
}
