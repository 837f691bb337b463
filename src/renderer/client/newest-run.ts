/**
 * Numbers the runs of one piece of work. A run that was overtaken may not write its answer any more:
 *
 *     const isNewest = run.start();
 *     const answer = await load();
 *     if (isNewest()) ...
 */
export interface Runs {
  start(): () => boolean;
  /** No run that is under way may write. */
  drop(): void;
}

export function newestRun(): Runs {
  let current = 0;
  return {
    start() {
      current += 1;
      const mine = current;
      return () => mine === current;
    },
    drop() {
      current += 1;
    },
  };
}
