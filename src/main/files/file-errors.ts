/** The code of a failure of the file system, such as "ENOENT"; null for every other failure. */
export function fileErrorCode(error: unknown): string | null {
  const { code, syscall } = (error ?? {}) as NodeJS.ErrnoException;
  return typeof code === 'string' && typeof syscall === 'string' ? code : null;
}
