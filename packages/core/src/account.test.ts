/*
 * Checks that a stored profile is mended field by field on reading, while a change with an unknown
 * key is refused as a whole.
 */
import { expect, it } from 'vitest';
import { DEFAULT_PROFILE, profilePatchSchema, readProfile } from './account';

it('keeps the valid fields of a stored profile', () => {
  // The 81-character name and the unlisted colour fall back to their defaults, and `role`
  // vanishes.
  const stored = { displayName: 'a'.repeat(81), email: ' an@example.vn ', color: 'pink', role: 'admin' };
  expect(readProfile(stored)).toEqual({ ...DEFAULT_PROFILE, email: 'an@example.vn' });
  expect(readProfile(null)).toEqual(DEFAULT_PROFILE);
});

it('takes any part of a profile as a change, and nothing else', () => {
  expect(profilePatchSchema.parse({ phone: ' 0901 ' })).toEqual({ phone: '0901' });
  expect(profilePatchSchema.safeParse({ role: 'admin' }).success).toBe(false);
});
