import { randomUUID } from 'node:crypto';
import type { Duplex } from 'node:stream';
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { LanQuestion, LanRequest } from '../../shared/records/lan';
import { LanError } from './lan-errors';

const ANSWER_MS = 120_000;
/** How long the other device waits for that answer. */
export const DECISION_MS = 150_000;

type Question =
  | { kind: 'pair'; name: string; sas: string }
  | { kind: 'offer'; name: string; workspaceName: string; sizeBytes: number };

interface Asked {
  question: LanQuestion;
  resolve(accept: boolean): void;
  reject(error: Error): void;
}

/** What other devices ask of this computer's user. */
export class Questions {
  readonly #show: (request: LanRequest) => void;
  readonly #open = new Map<string, Asked>();

  constructor(show: (request: LanRequest) => void) {
    this.#show = show;
  }

  /** For a window that was locked when they were asked. */
  get open(): LanQuestion[] {
    return [...this.#open.values()].map(({ question }) => question);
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
        const asked = { requestId, ...question };
        this.#open.set(requestId, { question: asked, resolve, reject });
        this.#show(asked);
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
