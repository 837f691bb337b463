/*
 * Runs the state store against a fake bridge and checks what it holds after refreshes that
 * succeed, fail or are overtaken. Two cases hold an answer back through a promise whose resolver
 * is kept outside, so that the vault can lock in between.
 */
import { DEFAULT_SETTINGS } from '@qor/core/settings';
import { beforeEach, expect, it } from 'vitest';
import type { SessionStatus } from '../../shared/records/session';
import type { WorkspaceRecord } from '../../shared/records/workspaces';
import { installFakeBridge, refuse } from '../testing/fake-bridge';
import { IDLE_FOCUS, openVault } from '../testing/open-vault';
import { useAppState } from './app-state';

const OPEN: SessionStatus = { state: 'unlocked', hasPassword: true, recoveryKeyConfirmed: true };
const LOCKED: SessionStatus = { ...OPEN, state: 'locked' };

const workspace = (name: string) => ({ id: name, name }) as WorkspaceRecord;

beforeEach(() => openVault());

it('loads everything while the vault is open, and keeps it all when one call fails', async () => {
  const bridge = installFakeBridge({
    vault: { status: () => OPEN },
    settings: { get: () => ({ ...DEFAULT_SETTINGS, theme: 'dark' }) },
    workspaces: { list: () => [workspace('a')] },
    focus: { state: () => IDLE_FOCUS },
  });
  await useAppState.getState().refresh();
  expect(useAppState.getState()).toMatchObject({
    vault: OPEN,
    settings: { theme: 'dark' },
    focus: IDLE_FOCUS,
  });

  // The settings call succeeds with the default theme while the workspaces fail. The theme staying
  // `dark` shows that a failed refresh writes none of its partial answers.
  bridge.answer({
    workspaces: { list: () => refuse('INTERNAL') },
    settings: { get: () => DEFAULT_SETTINGS },
  });
  await useAppState.getState().refresh();
  expect(useAppState.getState()).toMatchObject({ error: { code: 'INTERNAL' }, settings: { theme: 'dark' } });
});

it('shows the lock screen, not the error of a refresh that the lock overtook', async () => {
  let status = OPEN;
  let failSettings = () => {};
  installFakeBridge({
    vault: { status: () => status },
    settings: {
      get: async () => {
        await new Promise<void>((resolve) => {
          failSettings = resolve;
        });
        return refuse('LOCKED');
      },
    },
  });
  const overtaken = useAppState.getState().refresh();
  // A promise's resolver takes one parameter and the empty placeholder none, so a length of 1
  // means that the first refresh waits in its settings call. Locking before that could let it read
  // the locked status and end without an error.
  await expect.poll(() => failSettings.length).toBe(1);
  status = LOCKED;
  // The second refresh finishes first and makes the other outdated; only then does the older one
  // fail with `LOCKED`.
  await useAppState.getState().refresh();
  failSettings();
  await overtaken;
  expect(useAppState.getState()).toMatchObject({
    vault: LOCKED,
    error: null,
    settings: null,
    workspaces: [],
    focus: null,
  });
});

it('takes no answer that was on its way when the vault was locked', async () => {
  let give = (_: WorkspaceRecord[]) => {};
  installFakeBridge({
    vault: { status: () => LOCKED },
    workspaces: {
      list: () =>
        new Promise((resolve) => {
          give = resolve;
        }),
    },
  });
  const late = useAppState.getState().refreshWorkspaces();
  await useAppState.getState().refresh();
  // The list arrives after the locked state was stored, so it has to be discarded.
  give([workspace('secret')]);
  await late;
  expect(useAppState.getState().workspaces).toEqual([]);
});
