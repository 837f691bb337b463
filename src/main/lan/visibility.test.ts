/*
 * Checks the limits on guesses, time and lockouts with a clock that moves only when a test moves
 * it.
 */
import { expect, it } from 'vitest';
import { Visibility } from './visibility';

const MINUTE = 60_000;

function shown(password?: string) {
  const clock = { ms: 1 };
  const visibility = new Visibility(() => clock.ms);
  visibility.show(password);
  // Each guess begins and ends at once, so only failures add up, never attempts under way.
  const guess = (isRight: boolean, times = 1) => {
    for (let count = 0; count < times; count++) visibility.beginAttempt(visibility.requireOpen())(isRight);
  };
  return { clock, visibility, guess };
}

it('a code serves one pairing or three wrong guesses, and ten minutes at most', () => {
  const { clock, visibility, guess } = shown();
  const first = visibility.requireOpen();
  guess(false, 2);
  expect(visibility.requireOpen()).toBe(first);
  guess(false);
  const second = visibility.requireOpen();
  expect(second).not.toBe(first);
  expect(visibility.state()).toMatchObject({ code: expect.stringMatching(/^\d{6}$/), warning: 'attempts' });
  guess(true);
  expect(visibility.requireOpen()).not.toBe(second);
  // Exactly ten minutes is already too late, as the end must lie after the current time.
  clock.ms += 10 * MINUTE;
  expect(visibility.state()).toMatchObject({ isVisible: false, code: null });
  expect(() => visibility.newCode()).toThrow('LAN_NOT_PAIRABLE');
});

it('five wrong passwords lock pairing out, for twice as long each time and with a code too', () => {
  const { clock, visibility, guess } = shown('mật khẩu');
  for (const minutes of [15, 30, 60]) {
    // Needed each round, because every lockout outlasts the ten visible minutes. It resets the
    // failures but not the lockout count, hence 15, 30 and 60.
    visibility.show('mật khẩu');
    guess(false, 5);
    expect(visibility.state().lockedUntil).toBe(clock.ms + minutes * MINUTE);
    // Switching to a code clears the failures, yet the lockout still holds.
    visibility.newCode();
    expect(() => guess(true)).toThrow('LAN_LOCKED_OUT');
    clock.ms += minutes * MINUTE;
  }
});
