/*
 * Checks the task actions against a fake bridge: which requests they send, what they return, and
 * which toast they leave. setUp gives each test the actions and the bridge, whose answers a test
 * can replace between two calls.
 */
import { expect, it } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import type { WorkspaceDetails } from '../../../shared/records/workspaces';
import { installFakeBridge, refuse } from '../../testing/fake-bridge';
import { lastToast } from '../../testing/finders';
import { openVault } from '../../testing/open-vault';
import { useTaskActions } from './use-task-actions';

/**
 * The order matters: two statuses share the category `done`, so `filed` must win as the first, and
 * `doing` stands ahead of both to show that the category decides, not the place.
 */
const STATUSES = [
  { id: 'doing', category: 'in_progress' },
  { id: 'to do', category: 'todo' },
  { id: 'filed', category: 'done' },
  { id: 'paid', category: 'done' },
];

async function setUp() {
  openVault();
  // The details carry nothing but the statuses, which is what toggleDone reads; the cast covers
  // the rest.
  const bridge = installFakeBridge({
    workspaces: { details: () => ({ statuses: STATUSES }) as WorkspaceDetails },
    tasks: {
      update: () => ({ nextTaskId: null }),
      remove: () => ({ endsSeries: false }),
      restore: () => undefined,
    },
  });
  const { result } = await renderHook(useTaskActions);
  return { bridge, actions: result.current };
}

// A task in progress goes to `filed`, and one that is done goes back to `to do`.
it.each([
  ['in_progress', 'filed'],
  ['done', 'to do'],
] as const)('moves a task from %s to the first status that fits', async (statusCategory, statusId) => {
  const { bridge, actions } = await setUp();
  await actions.toggleDone({ id: 't', workspaceId: 'w', statusCategory });
  expect(bridge.sent('tasks.update')).toEqual([{ id: 't', statusId }]);
});

it('tells of the next occurrence, and gives nothing for a refused change', async () => {
  const { bridge, actions } = await setUp();
  bridge.answer({ tasks: { update: () => ({ nextTaskId: 'next' }) } });
  expect(await actions.update('t', { priority: 2 })).toBe(true);
  expect(lastToast()).toMatchObject({ tone: 'info', text: 'Đã tạo lần lặp tiếp theo' });

  // The refusal does not reject: the action resolves to undefined and its message appears as a
  // toast.
  bridge.answer({ tasks: { update: () => refuse('START_AFTER_DUE') } });
  expect(await actions.update('t', { startDate: '2026-03-25' })).toBeUndefined();
  expect(lastToast()).toMatchObject({
    tone: 'danger',
    text: 'Ngày bắt đầu phải trước hoặc trùng với hạn.',
  });
});

it('brings a removed task back', async () => {
  const { bridge, actions } = await setUp();
  await actions.remove('t');
  expect(lastToast()?.text).toBe('Đã xóa công việc');
  // The undo is not awaited, so the request has to go out at once for the next line to find it.
  lastToast()!.action!.run();
  expect(bridge.sent('tasks.restore')).toEqual([{ id: 't' }]);

  bridge.answer({ tasks: { remove: () => ({ endsSeries: true }) } });
  await actions.remove('t');
  expect(lastToast()?.text).toBe('Đã xóa công việc lặp lại. Sẽ không có lần tiếp theo.');
});
