import { randomUUID } from 'node:crypto';
import type { Duplex } from 'node:stream';
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { LanRequest } from '../../shared/records/lan';
import { LanError } from './lan-errors';

const ANSWER_MS = 120_000;
/** How long the other device waits for that answer. */
export const DECISION_MS = 150_000;

type Question =
  | { kind: 'pair'; name: string; sas: string }
  | { kind: 'offer'; name: string; workspaceName: string; sizeBytes: number };

/** What other devices ask of this computer's user. */
export class Questions {
  readonly #show: (request: LanRequest) => void;
  readonly #open = new Map<string, { resolve(accept: boolean): void; reject(error: Error): void }>();

  constructor(show: (request: LanRequest) => void) {
    this.#show = show;
  }

  /** No answer in time is a no, and so is the end of the connection that asks. */
  async ask(socket: Duplex, question: Question): Promise<boolean> {
    if (socket.destroyed) return false;
    const requestId = randomUUID();
    const refuse = () => this.#open.get(requestId)?.resolve(false);
    const timer = setTimeout(refuse, ANSWER_MS);
    socket.once('close', refuse);
    try {
      return await new Promise<boolean>((resolve, reject) => {
        this.#open.set(requestId, { resolve, reject });
        this.#show({ requestId, ...question });
      });
    } finally {
      clearTimeout(timer);
      socket.off('close', refuse);
      this.#open.delete(requestId);
      this.#show({ requestId, done: true });
    }
  }

  answer(requestId: string, accept: boolean): void {
    const question = this.#open.get(requestId);
    if (!question) throw new DomainError(ErrorCode.NOT_FOUND, 'The request is over');
    question.resolve(accept);
  }

  rejectAll(): void {
    for (const { reject } of this.#open.values()) reject(new LanError('LAN_REJECTED'));
  }
}
