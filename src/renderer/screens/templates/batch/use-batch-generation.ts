import type { FileWarnings } from '@qor/office/page-model';
import { useRef, useState } from 'react';
import type { IpcPayload } from '../../../../shared/ipc-contract';
import { AppError } from '../../../client/app-error';
import { ipcClient } from '../../../client/ipc-client';
import { untold } from '../../../client/untold';
import { useKeptState } from '../../../client/use-kept-state';

export type BatchRunState =
  { kind: 'running' } | { kind: 'done'; documentId: string } | { kind: 'failed'; text: string | null };

export interface BatchResult {
  /** Of the documents that were made, in order. */
  ids: string[];
  failed: number;
  /** What these documents lack. */
  found?: FileWarnings;
  /** The rows that a stop has spared. A later run makes them. */
  left: number;
}

interface BatchItem {
  key: string;
  input: IpcPayload<'templates', 'generate'>;
}

/** Makes documents strictly one after another. A row that fails says why, and the others go on. */
export function useBatchGeneration() {
  const [states, setStates] = useKeptState<Readonly<Record<string, BatchRunState>>>('states', () => ({}));
  const [progress, setProgress] = useState<{ done: number; total: number } | null>(null);
  const isStopped = useRef(false);
  const setState = (key: string, state: BatchRunState) =>
    setStates((before) => ({ ...before, [key]: state }));

  async function run(items: readonly BatchItem[]): Promise<BatchResult> {
    isStopped.current = false;
    const ids: string[] = [];
    const files: FileWarnings[] = [];
    let failed = 0;
    for (const [done, { key, input }] of items.entries()) {
      if (isStopped.current) break;
      setProgress({ done, total: items.length });
      setState(key, { kind: 'running' });
      try {
        const { documentId, found } = await ipcClient.templates.generate(input);
        ids.push(documentId);
        files.push(found);
        setState(key, { kind: 'done', documentId });
      } catch (error) {
        failed += 1;
        setState(key, { kind: 'failed', text: error instanceof AppError ? error.message : null });
      }
    }
    setProgress(null);
    return { ids, failed, found: untold(files), left: items.length - ids.length - failed };
  }

  return {
    states,
    progress,
    run,
    /** The row that is being made is finished. */
    stop: () => {
      isStopped.current = true;
    },
    reset: () => setStates({}),
  };
}
