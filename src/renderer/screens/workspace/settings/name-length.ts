/** Of a workspace and of everything that it names. */
export const MAX_NAME_LENGTH = 80;
