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
