import { performance } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';

const MAX_GIVING_WAY_MS = 1_000;

/**
 * Waits until the event loop has had nothing else to do, or for a second at most. One turn would not be enough: the
 * calls of the window are taken one per turn, and would pile up behind the batches.
 */
export async function giveWay(): Promise<void> {
  const { idle } = performance.eventLoopUtilization();
  const end = performance.now() + MAX_GIVING_WAY_MS;
  do await wait(2);
  while (performance.eventLoopUtilization().idle === idle && performance.now() < end);
}

/** Runs `action` at once, and however often it is asked for after that, at most once in `gapMs`. */
export function throttled(action: () => void, gapMs: number): () => void {
  let isResting = false;
  let isDue = false;
  function ask(): void {
    isDue = isResting;
    if (isResting) return;
    isResting = true;
    action();
    setTimeout(() => {
      isResting = false;
      if (isDue) ask();
    }, gapMs).unref();
  }
  return ask;
}

/** Runs one `task` at a time. All who ask meanwhile share the next run, so no answer is older than its question. */
export function coalesced<Result>(task: () => Promise<Result>): () => Promise<Result> {
  let last: Promise<unknown> = Promise.resolve();
  let waiting: Promise<Result> | null = null;
  return () => {
    waiting ??= last.then(() => {
      waiting = null;
      return task();
    });
    last = waiting.catch(() => {});
    return waiting;
  };
}
