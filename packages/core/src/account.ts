/*
 * Derives the profile types, the schema for changes and the reader of stored profiles from one
 * strict schema, so a field added there reaches all of them.
 */
import * as z from 'zod';
import { COLORS } from './colors';
import { PROFILE_FIELD_LIMITS } from './limits';
import { readStoredRecord } from './stored-record';
import { trimmedText } from './text-schema';

/**
 * Strict, so an unknown key such as `role` makes a parsed change fail instead of being dropped in
 * silence.
 */
const profileSchema = z.strictObject({
  displayName: trimmedText(0, PROFILE_FIELD_LIMITS.displayName),
  email: trimmedText(0, PROFILE_FIELD_LIMITS.email),
  phone: trimmedText(0, PROFILE_FIELD_LIMITS.phone),
  organization: trimmedText(0, PROFILE_FIELD_LIMITS.organization),
  department: trimmedText(0, PROFILE_FIELD_LIMITS.department),
  jobTitle: trimmedText(0, PROFILE_FIELD_LIMITS.jobTitle),
  color: z.enum(COLORS),
});
export const profilePatchSchema = profileSchema.partial();

/** The person who uses the program: the name, title and organisation that documents and reports are filled with. */
export type Profile = z.infer<typeof profileSchema>;
export type ProfilePatch = z.infer<typeof profilePatchSchema>;

/**
 * Each text has a minimum length of 0, so these empty defaults satisfy the schema themselves.
 */
export const DEFAULT_PROFILE: Readonly<Profile> = Object.freeze({
  displayName: '',
  email: '',
  phone: '',
  organization: '',
  department: '',
  jobTitle: '',
  color: 'teal',
});

/**
 * Hands over the shape rather than the whole schema, so one bad field costs only its own value.
 */
export function readProfile(stored: unknown): Profile {
  return readStoredRecord(profileSchema.shape, DEFAULT_PROFILE, stored);
}
