import type { RawData, WebSocket } from 'ws';
import { decodeMessage, encodeMessage } from '../../../shared/messages';
import type { CallEvent, CallHandler } from '../port';

interface Request {
  id: number;
  /** The calls whose answers have come since the call before. */
  received: readonly number[];
  channel: string;
  payload: unknown;
}

function isRequest(message: unknown): message is Request {
  const { id, received, channel } = (message ?? {}) as Partial<Request>;
  return typeof id === 'number' && Array.isArray(received) && typeof channel === 'string';
}

/** Pieces of a Buffer share its memory; pieces of a plain array are copies, as the reader of messages expects. */
const plainBytes = ({ buffer, byteOffset, byteLength }: Buffer) =>
  new Uint8Array(buffer, byteOffset, byteLength);

/** By the number of the call. */
export type Answers = Map<number, Promise<Uint8Array>>;

/**
 * Answers every call of one connection. A handler that throws refuses the call: the page gets the message alone. A page
 * that has lost its connection sends the calls without an answer again. None may be done twice, so all its connections
 * share the `answers`, each kept until the page has it.
 */
export function answerCalls(
  socket: WebSocket,
  handlers: ReadonlyMap<string, CallHandler>,
  event: CallEvent,
  answers: Answers,
): void {
  async function answer({ id, channel, payload }: Request): Promise<Uint8Array> {
    try {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler for ${channel}`);
      return encodeMessage({ id, answer: await handler(event, payload) }, Buffer.from);
    } catch (error) {
      const refusal = error instanceof Error ? error.message : String(error);
      return encodeMessage({ id, refusal }, Buffer.from);
    }
  }
  socket.on('message', async (data: RawData) => {
    let request: unknown;
    try {
      request = decodeMessage(plainBytes(data as Buffer));
    } catch {
      socket.terminate();
      return;
    }
    if (!isRequest(request)) {
      socket.terminate();
      return;
    }
    const { id, received } = request;
    for (const known of received) answers.delete(known);
    const answering = answers.get(id) ?? answer(request);
    answers.set(id, answering);
    const message = await answering;
    if (socket.readyState === socket.OPEN) socket.send(message);
  });
}
