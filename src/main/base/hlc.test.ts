/*
 * Checks that stamps keep rising when the wall clock steps back, the counter overflows, another
 * device is ahead or a version is amended. Time is injected, so each expected stamp is exact.
 */
import { describe, expect, it } from 'vitest';
import { formatStamp, HybridClock, parseStamp } from './hlc';

const T = 1_800_000_000_000;

describe('the hybrid clock', () => {
  it('never goes back, whatever the wall clock does', () => {
    let now = T;
    const clock = new HybridClock({ node: 'a', now: () => now, last: formatStamp(T, 5, 'b') });
    const stamps = [clock.stamp()];
    now = T - 3_600_000;
    stamps.push(clock.stamp());
    now = T + 1;
    stamps.push(clock.stamp());
    expect(stamps).toEqual([formatStamp(T, 6, 'a'), formatStamp(T, 7, 'a'), formatStamp(T + 1, 0, 'a')]);
  });

  it('moves on by a millisecond when the counter is full', () => {
    // One more than 0xffff would need a fifth hex digit and break the order of stamps as texts.
    const clock = new HybridClock({ node: 'a', now: () => T, last: formatStamp(T, 0xffff, 'a') });
    expect(clock.stamp()).toBe(formatStamp(T + 1, 0, 'a'));
  });

  it('comes after every stamp it saw, but follows no clock that is more than a day ahead', () => {
    const clock = new HybridClock({ node: 'a', now: () => T });
    clock.observe(formatStamp(T + 86_400_001, 0, 'z'));
    expect(clock.stamp()).toBe(formatStamp(T, 0, 'a'));
    clock.observe(formatStamp(T + 86_400_000, 7, 'z'));
    expect(clock.stamp()).toBe(formatStamp(T + 86_400_000, 8, 'a'));
    // The stamp refused above passes now, because the limit is measured from the clock's own time,
    // already a day ahead.
    clock.observe(formatStamp(T + 86_400_001, 0, 'z'));
    expect(clock.stamp()).toBe(formatStamp(T + 86_400_001, 1, 'a'));
  });

  it('puts amendments after their stamp, in their order, and before whatever else comes after it', () => {
    const clock = new HybridClock({ node: 'ffffffffffff', now: () => T + 5 });
    const stamps = [formatStamp(T, 1, '0123456789ab')];
    for (let count = 0; count < 35; count++) stamps.push(clock.amend(stamps.at(-1)));
    // The argument is evaluated before the push, so this amends the 35th amendment; a 36th has no
    // single base-36 digit, and a fresh stamp at T + 5 comes back.
    stamps.push(formatStamp(T, 1, '0123456789ac'), clock.amend(stamps.at(-1)));
    expect(stamps.map(parseStamp)).not.toContain(null);
    // A duplicate would shorten the set and fail the comparison too.
    expect([...new Set(stamps)].sort()).toEqual(stamps);
  });

  it.each([
    '',
    '01800000000000-0000-a',
    '001800000000000-00FF-a',
    '001800000000000-0000-12345678901234567',
    '001800000000000-0000-A',
  ])('reads no stamp in "%s"', (text) => expect(parseStamp(text)).toBeNull());
});
