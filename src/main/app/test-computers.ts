/*
 * Builds sessions in temporary folders so that tests can let several of them talk over loopback
 * within one process. openComputer starts a session, creates its vault, confirms the recovery key
 * and names the device, in that order, and returns handles to it. pairComputers joins two of these
 * and polls until both ends report the link. close ends a session and then removes its folder.
 */
import { EventEmitter, once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { IpcEvents } from '../../shared/ipc-answers';
import { createPaths } from '../base/paths';
import type { LanOptions } from '../lan/lan-service';
import { QUICK_SCRYPT, testStorage } from '../security/test-vault';
import { AppSession } from './session';

export const LOOPBACK = '127.0.0.1';

/** A session with a new vault, which listens on any free port and sends nothing off this computer. */
export async function openComputer(name: string, options: LanOptions = {}) {
  const root = mkdtempSync(join(tmpdir(), 'qor-lan-'));
  const events = new EventEmitter();
  const errors: unknown[] = [];
  // Tests move this session's time by changing aheadMs; now() reads it on each call, so a change
  // counts at once.
  const clock = { aheadMs: 0 };
  const session = new AppSession({
    paths: createPaths(root),
    secureStorage: testStorage(),
    appVersion: '0.1.0',
    scryptParams: QUICK_SCRYPT,
    now: () => Date.now() + clock.aheadMs,
    lan: { port: 0, allowLoopback: true, searchTargets: [LOOPBACK], scanTargets: [LOOPBACK], ...options },
    hooks: {
      emit: (event, payload) => events.emit(event, payload),
      logError: (_, error) => errors.push(error),
    },
  });
  await session.start();
  const { recoveryKey } = await session.create();
  await session.confirmRecoveryKey();
  await session.services!.lan!.rename({ name });
  return {
    session,
    recoveryKey,
    events,
    errors,
    clock,
    // A getter reads session.services at each use instead of holding on to the object that was
    // there at creation.
    get services() {
      return session.services!;
    },
    get lan() {
      return session.services!.lan!;
    },
    get place() {
      // Port 0 was requested, so the port really in use has to be read from the running state.
      return { address: LOOPBACK, port: this.lan.state().self.port };
    },
    // Hears only what is emitted after the call, so call it before the action that causes the
    // event.
    next: async <Name extends keyof IpcEvents>(event: Name) =>
      (await once(events, event))[0] as IpcEvents[Name],
    async close() {
      await session.close();
      rmSync(root, { recursive: true, force: true, maxRetries: 3 });
    },
  };
}
export type Computer = Awaited<ReturnType<typeof openComputer>>;

/** Waits for as long as it takes: the time limit is that of the test. */
export async function until(condition: () => unknown): Promise<void> {
  while (!(await condition())) await wait(5);
}

export const isLinked = (from: Computer, to: Computer) =>
  from.lan.state().devices.some(({ id, isLinked }) => isLinked && id === to.lan.store.id);

/** Pairs with the right code and a yes, and waits for the link. */
export async function pairComputers(initiator: Computer, responder: Computer): Promise<void> {
  const { code } = await responder.lan.setVisible({ visible: true });
  // Not awaited, because the request is only provoked by the pair call below; the listener has to
  // be in place before that.
  void responder
    .next('lan:request')
    .then(({ requestId }) => responder.lan.answer({ requestId, accept: true }));
  await initiator.lan.pair({ ...responder.place, code: code! });
  await responder.lan.setVisible({ visible: false });
  // isLinked looks from one side only, so both directions are checked before the pair counts as
  // ready.
  await until(() => isLinked(initiator, responder) && isLinked(responder, initiator));
}
