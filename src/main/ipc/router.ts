import { DomainError, ErrorCode } from '@qor/core/errors';
import type * as z from 'zod';
import type { IpcError, IpcResult } from '../../shared/ipc-answers';
import { invokeChannel } from '../../shared/ipc-channels';
import { ipcContract } from '../../shared/ipc-contract';
import { isDatabaseDamaged, isDiskFull } from '../base/file-errors';
import { assertAccessAllowed, changesData, type GuardedSession } from './access-gate';

type Handler = (payload: never) => unknown;

export interface RouterParts<Event> {
  registry: {
    handle(channel: string, handler: (event: Event, payload: unknown) => Promise<IpcResult>): void;
  };
  handlers: Readonly<Record<string, Readonly<Record<string, Handler>>>>;
  session: GuardedSession;
  isTrustedSender(event: Event): boolean;
  logError(scope: string, error: unknown): void;
  onDataChanged(): void;
}

/** Answers every call of the contract; a call without a handler stops the start of the program. */
export function registerIpc<Event>(parts: RouterParts<Event>): void {
  const { registry, handlers, isTrustedSender } = parts;
  for (const [namespace, schemas] of Object.entries(ipcContract)) {
    for (const [method, schema] of Object.entries<z.ZodType>(schemas)) {
      const handler = handlers[namespace]?.[method];
      if (!handler) throw new Error(`Missing IPC handler: ${namespace}.${method}`);
      registry.handle(invokeChannel(namespace, method), async (event, payload) => {
        // A stranger gets no answer, not even an error of ours.
        if (!isTrustedSender(event)) throw new Error('Untrusted IPC sender');
        return answer(parts, { namespace, method, schema, handler }, payload);
      });
    }
  }
}

interface Call {
  namespace: string;
  method: string;
  schema: z.ZodType;
  handler: Handler;
}

async function answer<Event>(
  { session, logError, onDataChanged }: RouterParts<Event>,
  { namespace, method, schema, handler }: Call,
  payload: unknown,
): Promise<IpcResult> {
  const name = `${namespace}.${method}`;
  try {
    const valid = validate(schema, payload);
    await assertAccessAllowed(session, name);
    const data = await handler(valid as never);
    if (changesData(namespace, method)) onDataChanged();
    return { ok: true, data };
  } catch (error) {
    return { ok: false, error: toIpcError(error, (unexpected) => logError(name, unexpected)) };
  }
}

function validate(schema: z.ZodType, payload: unknown): unknown {
  const result = schema.safeParse(payload);
  if (!result.success) {
    const fields = result.error.issues.map(({ path }) => path.join('.'));
    throw new DomainError(ErrorCode.VALIDATION, 'Invalid input', { fields });
  }
  dropUndefined(result.data);
  return result.data;
}

/** To the services a key is there or left out. Some hosts carry keys without a value: those were left out. */
function dropUndefined(value: unknown): void {
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return;
  if (Array.isArray(value)) {
    // A list within a list holds cells, up to a million of them, and none has a key that may be left out.
    for (const item of value) if (!Array.isArray(item)) dropUndefined(item);
    return;
  }
  const record = value as Record<string, unknown>;
  for (const key in record) {
    if (record[key] === undefined) delete record[key];
    else dropUndefined(record[key]);
  }
}

function toIpcError(error: unknown, reportUnexpected: (error: unknown) => void): IpcError {
  if (error instanceof DomainError) {
    const { code, message, details } = error;
    return details ? { code, message, details } : { code, message };
  }
  if (isDiskFull(error)) {
    return { code: ErrorCode.DISK_FULL, message: 'The disk is full' };
  }
  reportUnexpected(error);
  if (isDatabaseDamaged(error)) {
    return { code: ErrorCode.DATABASE_DAMAGED, message: 'The database is damaged' };
  }
  return { code: ErrorCode.INTERNAL, message: 'Unexpected error' };
}
