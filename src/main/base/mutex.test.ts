/*
 * Checks that the mutex keeps tasks apart and in order, and that a failure reaches its own caller
 * alone.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { Mutex } from './mutex';

it('runs one task after another, also after one that failed', async () => {
  const mutex = new Mutex();
  const steps: string[] = [];
  const task = (name: string, delay: number) => async () => {
    steps.push(`${name} begins`);
    await wait(delay);
    steps.push(`${name} ends`);
    if (name === 'a') throw new Error('a failed');
    return name;
  };
  // Without the mutex, b would begin before a ends, since a waits 5 ms.
  const results = await Promise.allSettled([mutex.run(task('a', 5)), mutex.run(task('b', 0))]);
  expect(steps).toEqual(['a begins', 'a ends', 'b begins', 'b ends']);
  expect(results).toMatchObject([{ reason: new Error('a failed') }, { value: 'b' }]);
});
