/**
 * Names the subjects and groups of recorded activity as frozen constants, from which the union
 * types are derived.
 */
export const ActivitySubject = Object.freeze({ TASK: 'task', DOCUMENT: 'document' } as const);
export type ActivitySubject = (typeof ActivitySubject)[keyof typeof ActivitySubject];

export const ACTIVITY_GROUPS = Object.freeze({
  created: Object.freeze(['created'] as const),
  status: Object.freeze(['status', 'custom_status'] as const),
  files: Object.freeze(['attachment_added', 'attachment_removed', 'file_added', 'file_removed'] as const),
  removed: Object.freeze(['deleted', 'restored'] as const),
});

/** Every recorded action that no group above lists. */
export const EDITED_GROUP = 'edited';

/**
 * `EDITED_GROUP` has no entry in `ACTIVITY_GROUPS`, so code that looks up a group's actions there
 * must treat it apart.
 */
export const ACTIVITY_GROUP_NAMES = Object.freeze([
  'created',
  'status',
  'files',
  'removed',
  EDITED_GROUP,
] as const);
export type ActivityGroup = (typeof ACTIVITY_GROUP_NAMES)[number];
