/** The colours of workspaces, statuses, labels and the profile. */
export const COLORS = Object.freeze([
  'slate',
  'blue',
  'teal',
  'green',
  'amber',
  'orange',
  'rose',
  'violet',
] as const);
export type Color = (typeof COLORS)[number];
