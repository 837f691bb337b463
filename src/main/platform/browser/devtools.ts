import type { Readable, Writable } from 'node:stream';

interface Message {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: unknown;
}

interface Call {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The browser's protocol for tools, on a private pipe: JSON messages, each ended by a zero byte. */
export class Devtools {
  readonly closed: Promise<void>;
  readonly #output: Writable;
  readonly #calls = new Map<number, Call>();
  readonly #listeners = new Map<string, ((params: never) => void)[]>();
  #lastId = 0;

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    // Writing to a browser that is gone is no fault of its own: the input ends too.
    output.on('error', () => {});
    input.on('error', () => {});
    let begun: Buffer[] = [];
    input.on('data', (chunk: Buffer) => {
      let start = 0;
      for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
        this.#receive(JSON.parse(Buffer.concat([...begun, chunk.subarray(start, end)]).toString()));
        begun = [];
        start = end + 1;
      }
      begun.push(chunk.subarray(start));
    });
    this.closed = new Promise((resolve) => {
      input.on('close', () => {
        resolve();
        for (const { reject } of this.#calls.values()) reject(new Error('The browser is gone'));
        this.#calls.clear();
      });
    });
  }

  /** `session` is that of a page; without it the call is for the browser. */
  send<Result = unknown>(method: string, params: object = {}, session?: string): Promise<Result> {
    const id = ++this.#lastId;
    const answer = new Promise<Result>((resolve, reject) => {
      this.#calls.set(id, { resolve: resolve as Call['resolve'], reject });
    });
    this.#output.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`);
    return answer;
  }

  on<Params>(event: string, listener: (params: Params) => void): void {
    this.#listeners.set(event, [...(this.#listeners.get(event) ?? []), listener]);
  }

  #receive({ id, result, error, method, params }: Message): void {
    if (id === undefined) {
      for (const listener of this.#listeners.get(method ?? '') ?? []) listener(params as never);
      return;
    }
    const call = this.#calls.get(id);
    this.#calls.delete(id);
    if (error) call?.reject(new Error(error.message));
    else call?.resolve(result);
  }
}
