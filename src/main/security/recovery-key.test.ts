/*
 * Checks both directions between a 32-byte key and its written form. One fixed key must give one
 * fixed text, and differently typed variants of that text must give back the same bytes. Damaged
 * text must be refused with one and the same error.
 */
import { describe, expect, it } from 'vitest';
import { formatRecoveryKey, parseRecoveryKey } from './recovery-key';

const KEY = Buffer.from(Array.from({ length: 32 }, (_, index) => index));
const SHOWN = '000G-40R4-0M30-E209-185G-R38E-1W81-24GK-2GAH-C5RR-34D1-P70X-3RFG-CC6W';

describe('the recovery key as text', () => {
  it('has one fixed form', () => {
    expect(formatRecoveryKey(KEY)).toBe(SHOWN);
  });

  it.each([
    ['as it is shown', SHOWN],
    ['in lower case, without groups', SHOWN.toLowerCase().replaceAll('-', '')],
    ['with letters that look like its digits', SHOWN.replace(/0/g, 'o').replace('1', 'l').replace('1', 'I')],
    ['with the dashes of a text program', SHOWN.replace('-', '–').replace('-', '—').replace('-', '\u2011')],
    ['with spaces and line breaks', ` ${SHOWN.replaceAll('-', ' \n')}\t`],
  ])('is read %s', (_, text) => {
    expect(parseRecoveryKey(text)).toEqual(KEY);
  });

  // The changed characters still fit the alphabet and the length, so only the checksum catches
  // them. The wrong lengths and the U already fail the pattern, before anything is decoded.
  it.each([
    ['one character changed', SHOWN.replace('000G', '000H')],
    ['a wrong checksum', SHOWN.replace('CC6W', 'CC6X')],
    ['a character too few', SHOWN.slice(0, -1)],
    ['a character too many', `${SHOWN}0`],
    ['a U', SHOWN.replace('000G', 'U00G')],
  ])('is refused with %s', (_, text) => {
    expect(() => parseRecoveryKey(text)).toThrow(
      expect.objectContaining({ code: 'WRONG_SECRET', message: 'The recovery key is not valid' }),
    );
  });
});
