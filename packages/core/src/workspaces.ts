/** The one personal workspace, made by the program itself. */
export const PERSONAL_KIND = 'personal';
export const CUSTOM_KIND = 'custom';

export const CREATABLE_WORKSPACE_KINDS = Object.freeze([
  'company',
  'freelance',
  'project',
  CUSTOM_KIND,
] as const);
export type WorkspaceKind = typeof PERSONAL_KIND | (typeof CREATABLE_WORKSPACE_KINDS)[number];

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
