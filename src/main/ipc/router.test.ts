/*
 * Checks what the router does around a handler: who may call, which payloads and session states
 * are accepted, when the window hears of changed data, and how failures are answered. All calls
 * share one mock handler, so a difference between two results comes from the router. registerIpc
 * fills a map of channels, and call() takes a function from it as the platform would.
 */
import { DomainError, ErrorCode } from '@qor/core/errors';
import { beforeEach, expect, it, vi } from 'vitest';
import type { IpcResult } from '../../shared/ipc-answers';
import { ipcContract } from '../../shared/ipc-contract';
import type { SessionState, SessionStatus } from '../../shared/records/session';
import { registerIpc } from './router';

const id = '4f0c2b1e-6a51-4b7e-9d0a-3f2f6f1c7a11';

/**
 * The key is "qor:" with the name of the call, such as "qor:tasks.get".
 */
const channels = new Map<string, (sender: string, payload: unknown) => Promise<IpcResult>>();
/**
 * One list for events from different places, so that their order can be compared. It is emptied
 * and not replaced, as the closures below keep pushing into this same array.
 */
const log: string[] = [];
const logError = vi.fn();
const handler = vi.fn<(payload: unknown) => unknown>();
let state: SessionState;

/** Every call has the same handler. */
const handlers = Object.fromEntries(
  Object.entries(ipcContract).map(([namespace, schemas]) => [
    namespace,
    Object.fromEntries(Object.keys(schemas).map((method) => [method, handler])),
  ]),
);

const parts = {
  registry: { handle: (channel: string, answer: never) => void channels.set(channel, answer) },
  handlers,
  session: {
    // A getter, because the tests change the state after registerIpc has already received the
    // session.
    get isUnlocked() {
      return state === 'unlocked';
    },
    status: async () => ({ state }) as SessionStatus,
  },
  // "page" is the one sender that gets answers, and call() uses it unless told otherwise.
  isTrustedSender: (sender: string) => sender === 'page',
  logError,
  onDataChanged: () => void log.push('data:changed'),
};

const call = (name: string, payload?: unknown, sender = 'page') =>
  channels.get(`qor:${name}`)!(sender, payload);

beforeEach(() => {
  state = 'unlocked';
  log.length = 0;
  logError.mockReset();
  // By default the handler notes that it ran and answers undefined.
  handler.mockReset().mockImplementation(() => void log.push('handler'));
  registerIpc(parts);
});

it('does not start without a handler for every call', () => {
  // Takes restore out of a copy; the shared handlers stay complete for the other tests.
  const { restore: _, ...tasks } = handlers.tasks!;
  expect(() => registerIpc({ ...parts, handlers: { ...handlers, tasks } })).toThrow(
    'Missing IPC handler: tasks.restore',
  );
});

it('gives a stranger no answer', async () => {
  await expect(call('app.info', undefined, 'frame')).rejects.toThrow('Untrusted IPC sender');
  expect(handler).not.toHaveBeenCalled();
});

it('tells the window of changed data before it answers, and only then', async () => {
  // "answer" is noted when the promise resolves, so its place at the end shows that the notice
  // came first.
  await call('tasks.remove', { id }).then(() => log.push('answer'));
  expect(log).toEqual(['handler', 'data:changed', 'answer']);

  // This replaces the handler that writes to the log, so from here on only notices of changed data
  // appear there.
  handler.mockReturnValue({ canceled: true });
  log.length = 0;
  // None of these calls sends a notice, not even settings.update.
  for (const [name, payload] of [
    ['tasks.get', { id }],
    ['templates.undo', { id }],
    ['documents.exportFiles', { ids: [id] }],
    ['settings.update', {}],
  ] as const) {
    expect(await call(name, payload)).toEqual({ ok: true, data: { canceled: true } });
  }
  expect(log).toEqual([]);

  // The handler still answers { canceled: true }, yet both calls send a notice: the name of the
  // call decides, not its answer.
  await call('attachments.add', { taskId: id });
  await call('focus.complete', { taskId: id });
  expect(log).toEqual(['data:changed', 'data:changed']);
});

it('names the fields that are wrong, before it looks at the vault', async () => {
  state = 'locked';
  // The title is missing and the priority is not accepted. The vault is locked too, but the answer
  // is VALIDATION and not LOCKED.
  expect(await call('tasks.create', { workspaceId: id, priority: 9 })).toEqual({
    ok: false,
    error: {
      code: 'VALIDATION',
      message: 'Invalid input',
      details: { fields: expect.arrayContaining(['title', 'priority']) },
    },
  });
  expect(handler).not.toHaveBeenCalled();
});

it('treats a key without a value as left out', async () => {
  await call('tasks.update', { id, dueDate: undefined, startDate: null });
  // toStrictEqual tells a missing key from one that holds undefined, which toEqual would let pass.
  // The null is a value and stays.
  expect(handler.mock.calls[0]![0]).toStrictEqual({ id, startDate: null });
});

// A locked vault isn't treated like one that doesn't exist yet: backup.chooseFile is refused in
// the first case and answered in the second. When recovery is required, a backup can be restored
// but the list is refused.
it.each<[SessionState, string, unknown, boolean]>([
  ['locked', 'app.info', undefined, true],
  ['locked', 'vault.unlock', { password: 'x' }, true],
  ['locked', 'settings.get', undefined, false],
  ['locked', 'backup.chooseFile', undefined, false],
  ['locked', 'vault.lock', undefined, false],
  ['uninitialized', 'backup.chooseFile', undefined, true],
  ['recovery_required', 'backup.restore', undefined, true],
  ['recovery_required', 'backup.list', undefined, false],
])('while %s, %s is answered or not', async (now, name, payload, isAllowed) => {
  state = now;
  const result = await call(name, payload);
  expect(result.ok).toBe(isAllowed);
  if (!result.ok) expect(result.error).toEqual({ code: 'LOCKED', message: 'QOR is locked' });
});

it('turns every failure into a code, and logs only what nobody expected', async () => {
  // Pairs of what the handler throws and what the window gets. A DomainError keeps its code,
  // message and details, while the code of a full database is translated.
  const failures: [unknown, object][] = [
    [
      new DomainError(ErrorCode.SHEET_EDIT, 'No', { reason: 'rows' }),
      { code: 'SHEET_EDIT', message: 'No', details: { reason: 'rows' } },
    ],
    [
      Object.assign(new Error('full'), { code: 'SQLITE_FULL' }),
      { code: 'DISK_FULL', message: 'The disk is full' },
    ],
  ];
  for (const [failure, error] of failures) {
    handler.mockRejectedValueOnce(failure);
    // Strict, so a details key holding undefined would fail for the full disk.
    expect(await call('tasks.remove', { id })).toStrictEqual({ ok: false, error });
  }
  expect(logError).not.toHaveBeenCalled();

  const bug = new TypeError('x is undefined');
  // Has a code of its own for the window, but is logged all the same, unlike the failures above.
  const damaged = Object.assign(new Error('malformed'), { code: 'SQLITE_CORRUPT' });
  handler.mockRejectedValueOnce(damaged);
  expect(await call('tasks.remove', { id })).toMatchObject({ error: { code: 'DATABASE_DAMAGED' } });
  expect(logError).toHaveBeenCalledExactlyOnceWith('tasks.remove', damaged);
  // Cleared so that "exactly once" counts afresh for the next failure.
  logError.mockClear();

  // Thrown directly and not as a rejected promise; the router has to turn both into an answer.
  handler.mockImplementationOnce(() => {
    throw bug;
  });
  // The text of the error goes to the log only; the window gets a general message.
  expect(await call('tasks.remove', { id })).toStrictEqual({
    ok: false,
    error: { code: 'INTERNAL', message: 'Unexpected error' },
  });
  expect(logError).toHaveBeenCalledExactlyOnceWith('tasks.remove', bug);
  // No failed call sent a notice of changed data. "handler" is missing as well, because each call
  // here used a one-time behavior in place of the default.
  expect(log).toEqual([]);
});
