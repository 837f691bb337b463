import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { BalloonQueue } from './balloon-queue';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it('shows one notification after another, also when the system never says that one is gone', () => {
  const shown: string[] = [];
  const queue = new BalloonQueue<string>((balloon) => shown.push(balloon));
  for (const balloon of ['a', 'b', 'c']) queue.add(balloon);
  expect(shown).toEqual(['a']);
  queue.next();
  expect([shown, queue.last]).toEqual([['a', 'b'], 'b']);
  vi.runAllTimers();
  expect([shown, queue.last]).toEqual([['a', 'b', 'c'], 'c']);
  queue.add('d');
  expect(shown).toHaveLength(4);
});
