/*
 * Tests that limited ends work that would never finish, and otherwise hands answers and errors
 * through untouched. All calls share one context, so the endless cases also check that it still
 * works after a timeout.
 */
import { DomainError, ErrorCode } from '@qor/core/errors';
import { expect, it } from 'vitest';
import { limited } from './time-limit';

const TOO_SLOW = expect.objectContaining({ code: ErrorCode.TEMPLATE_TOO_SLOW });

it.each<[string, () => unknown]>([
  [
    'a loop',
    () => {
      for (;;);
    },
  ],
  ['a regular expression', () => /^(a|a)*$/.test(`${'a'.repeat(60)}b`)],
  [
    'a loop that swallows every failure',
    () => {
      for (;;) {
        try {
          for (;;);
        } catch {}
      }
    },
  ],
])('ends %s, and the next call works', (_what, work) => {
  expect(limited(work, 50)).toThrow(TOO_SLOW);
  expect(limited((one: number, other: number) => one + other)(1, 2)).toBe(3);
});

it('passes answers and failures through as they are, also of a call within a call', () => {
  const answer = { bytes: Uint8Array.of(1) };
  const failure = new DomainError(ErrorCode.TEMPLATE_INVALID, 'x');
  const fail = limited(() => {
    throw failure;
  });
  // The inner call clears the shared work slot when it ends, but by then the outer one has already
  // fetched its function from there.
  expect(limited(() => limited(() => answer)())()).toBe(answer);
  expect(limited(fail)).toThrow(failure);
  expect(limited(() => new Array(-1))).toThrow(RangeError);
});
