/*
 * Checks that both schemas limit length in UTF-16 code units and that only `trimmedText` drops
 * surrounding blanks.
 */
import { expect, it } from 'vitest';
import { text, trimmedText } from './text-schema';

it('counts a character outside the basic plane as two', () => {
  expect(text(0, 3).safeParse('😀😀').success).toBe(false);
  expect(text(2, 4).safeParse('😀😀').success).toBe(true);
  expect(text(2, 2).safeParse('😀').success).toBe(true);
});

it('measures a trimmed text without the blanks around it', () => {
  // The no-break space is trimmed too: six units come in, three remain.
  expect(trimmedText(1, 3).parse('  abc\u00a0')).toBe('abc');
  expect(trimmedText(1, 3).safeParse('   ').success).toBe(false);
  expect(text(1, 3).parse('  a')).toBe('  a');
});
