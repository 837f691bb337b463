/*
 * Checks in a real browser which move request the board sends when a card is dropped on another
 * card, beside the cards or on itself. Each test starts with a new fake bridge, whose lists are
 * cut from four tasks, and reads the sent requests back from it. The last test builds its drag
 * events by hand, to see which of them the board accepts.
 */
import { beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { openWorkspace } from '../../testing/open-workspace';
import { taskDetails, workspaceDetails } from '../../testing/task-details';
import { WorkspaceBoard } from './board-page';

const card = (title: string) => page.getByRole('listitem').filter({ hasText: title });
const column = (name: string) => page.getByRole('region', { name });

let bridge: FakeBridge;

beforeEach(async () => {
  await page.viewport(1280, 800);
  openVault();
  // The first word of a title is also the status id, and the whole title is the task id: "doing
  // long" lies in the status "doing".
  const tasks = ['todo 1', 'todo 2', 'doing 1', 'doing long'].map((title) =>
    taskDetails({ id: title, title, statusId: title.split(' ')[0]! }),
  );
  bridge = installFakeBridge({
    workspaces: { details: () => workspaceDetails() },
    tasks: {
      // The plain request names no presence and so gets the default. Of the status "doing" it
      // lists "doing 1", while the request for running tasks lists "doing long".
      list: ({ statusId, presence = 'counted' }) => {
        // This column fails to load on purpose, so that a test can drop a card on a column that
        // shows an error.
        if (statusId === 'done') refuse('INTERNAL');
        const items = tasks.filter(
          (task) => task.statusId === statusId && task.title.endsWith('long') === (presence === 'running'),
        );
        return { items, total: items.length };
      },
      move: () => ({ nextTaskId: null }),
    },
  });
  await openWorkspace(<WorkspaceBoard />);
  await expect.element(card('doing long')).toBeVisible();
});

it.each([
  ['doing 1', 'todo 2', { statusId: 'todo', beforeId: 'todo 2' }],
  ['todo 2', 'todo 1', { statusId: 'todo', beforeId: 'todo 1' }],
  ['todo 1', 'doing long', { statusId: 'doing', beforeId: 'doing long' }],
])('puts the card "%s" before "%s"', async (id, target, place) => {
  await userEvent.dragAndDrop(card(id), card(target));
  expect(bridge.sent('tasks.move')).toEqual([{ id, ...place }]);
  // The card and the column around it are both highlighted during the drag, and a drop on the card
  // has to clear both.
  expect(document.querySelectorAll('.board-card--over, .board-column--over')).toHaveLength(0);
});

it('puts a card last that is dropped beside the others, also where the cards could not be loaded', async () => {
  // The heading lies inside the column but outside its cards, so the column itself takes the drop.
  await userEvent.dragAndDrop(card('todo 1'), column('Đang làm').getByRole('heading', { name: 'Đang làm' }));
  await userEvent.dragAndDrop(card('todo 1'), column('Xong').getByRole('heading'));
  expect(bridge.sent('tasks.move')).toEqual([
    { id: 'todo 1', statusId: 'doing', beforeId: null },
    { id: 'todo 1', statusId: 'done', beforeId: null },
  ]);
});

it('leaves a card that is dropped on itself, and anything else that is dropped', async () => {
  const target = card('todo 1').element();
  const drop = (type: string, data: string) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.setData(type, data);
    const events = ['dragenter', 'dragover', 'drop'].map(
      (name) => new DragEvent(name, { dataTransfer, bubbles: true, cancelable: true }),
    );
    // dispatchEvent returns false for a cancelled event, so true here means that the board
    // accepted it.
    return events.map((event) => !target.dispatchEvent(event));
  };
  // The card takes its own drop like that of another task, yet sends no move.
  expect(drop('application/x-qor-task', 'todo 1')).toEqual([true, true, true]);
  expect(drop('text/plain', 'todo 2')).toEqual([false, false, false]);
  expect(bridge.sent('tasks.move')).toEqual([]);
});
