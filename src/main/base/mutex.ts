/**
 * Runs tasks one after another, in the order they were handed in.
 * A task that hands in another one and waits for it waits for ever.
 */
export class Mutex {
  #last: Promise<void> = Promise.resolve();

  run<T>(task: () => T | Promise<T>): Promise<T> {
    const result = this.#last.then(task);
    this.#last = result.then(ignore, ignore);
    return result;
  }
}

function ignore(): void {}
