import { Duplex } from 'node:stream';

/** One end of a connection in memory. Like a socket it takes no more while the other end does not read. */
class End extends Duplex {
  other!: End;
  #written: (() => void) | null = null;

  override _write(chunk: Buffer, _: string, written: () => void): void {
    if (this.other.push(chunk)) written();
    else this.#written = written;
  }

  override _read(): void {
    const written = this.other.#written;
    this.other.#written = null;
    written?.();
  }

  override _destroy(error: Error | null, done: (error: Error | null) => void): void {
    done(error);
    setImmediate(() => this.other.destroy());
  }
}

export function streamPair(): [Duplex, Duplex] {
  const [near, far] = [new End(), new End()];
  near.other = far;
  far.other = near;
  return [near, far];
}
