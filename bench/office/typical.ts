const RUNS = 50;

export type Report = (name: string, value: number, unit: string) => void;

export function median(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)]!;
}

/** In milliseconds. */
export async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The time that a call usually takes once the program is warm. */
export function typical(work: (run: number) => unknown, runs = RUNS): number {
  work(0);
  const times = Array.from({ length: runs }, (_, run) => {
    const start = performance.now();
    work(run + 1);
    return performance.now() - start;
  });
  return median(times);
}
