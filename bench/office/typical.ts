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

/** The time for a short file, and how it grows when a long one doubles. `prepare` makes a file of about so many pages. */
export function reportPaging(
  report: Report,
  what: string,
  prepare: (pages: number) => () => { pages: readonly unknown[] },
  { short, long, runs }: { short: number; long: number; runs: number },
): void {
  function measure(pages: number, times?: number): number {
    const render = prepare(pages);
    const time = typical(render, times);
    report(`${what} becomes ${render().pages.length} pages`, time, 'ms');
    return time;
  }
  measure(short);
  const single = measure(long, runs);
  report('twice the pages cost', measure(2 * long, runs) / single, 'times');
}
