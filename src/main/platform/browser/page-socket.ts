import type { RawData, WebSocket } from 'ws';
import { decodeMessage, encodeMessage } from '../../../shared/messages';
import type { CallEvent, CallHandler } from '../port';

interface Request {
  id: number;
  channel: string;
  payload: unknown;
}

function isRequest(message: unknown): message is Request {
  const { id, channel } = (message ?? {}) as Partial<Request>;
  return typeof id === 'number' && typeof channel === 'string';
}

/** Pieces of a Buffer share its memory; pieces of a plain array are copies, as the reader of messages expects. */
const plainBytes = ({ buffer, byteOffset, byteLength }: Buffer) =>
  new Uint8Array(buffer, byteOffset, byteLength);

/** Answers every call of one page. A handler that throws refuses the call: the page gets the message alone. */
export function answerCalls(
  socket: WebSocket,
  handlers: ReadonlyMap<string, CallHandler>,
  event: CallEvent,
): void {
  const send = (message: unknown) => {
    if (socket.readyState === socket.OPEN) socket.send(encodeMessage(message, Buffer.from));
  };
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
    const { id, channel, payload } = request;
    try {
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler for ${channel}`);
      send({ id, answer: await handler(event, payload) });
    } catch (error) {
      send({ id, refusal: error instanceof Error ? error.message : String(error) });
    }
  });
}
