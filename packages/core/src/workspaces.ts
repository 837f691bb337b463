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
