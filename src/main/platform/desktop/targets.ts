import { stat } from 'node:fs/promises';
import { DomainError, ErrorCode } from '@qor/core/errors';

const OPENED: ReadonlySet<string> = new Set(['https:', 'http:', 'mailto:', 'tel:']);

/** An address as the desktop may open it: others start programs. */
export function checkedAddress(address: string): string {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || !OPENED.has(url.protocol)) {
    throw new DomainError(ErrorCode.VALIDATION, 'The address cannot be opened');
  }
  return url.href;
}

/** A folder as the desktop may open it: a file could be a program. */
export async function checkedFolder(path: string): Promise<string> {
  const stats = await stat(path).catch(() => null);
  if (!stats?.isDirectory()) throw new DomainError(ErrorCode.NOT_FOUND, 'The folder is not there');
  return path;
}
