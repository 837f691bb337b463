/** The newest load of each query that is still waiting for its answer. */
const loads = new Set<object>();
let waiting: (() => void)[] = [];

export function beginLoad(query: object): void {
  loads.add(query);
}

export function endLoad(query: object): void {
  loads.delete(query);
  if (loads.size > 0) return;
  for (const resolve of waiting) resolve();
  waiting = [];
}

/**
 * The main process announces a change before it answers it. So whoever has the answer and then waits for this knows
 * that the queries hold what was stored, also where that is what they held before.
 */
export function loadsEnded(): Promise<void> {
  return new Promise((resolve) => (loads.size === 0 ? resolve() : waiting.push(resolve)));
}
