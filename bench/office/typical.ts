const RUNS = 50;

export type Report = (name: string, value: number, unit: string) => void;

/** The time that a call usually takes once the program is warm. */
export function typical(work: (run: number) => unknown, runs = RUNS): number {
  work(0);
  const times = Array.from({ length: runs }, (_, run) => {
    const start = performance.now();
    work(run + 1);
    return performance.now() - start;
  });
  return times.sort((one, other) => one - other)[Math.floor(runs / 2)]!;
}
