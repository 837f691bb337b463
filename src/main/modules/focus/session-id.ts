import { createHash, randomUUID } from 'node:crypto';
import type { FocusTimer } from '@qor/core/focus-timer';

/**
 * The id of the session that follows another one. Two computers that follow the same timer work out the same id,
 * so what both record is one row.
 */
export function nextSessionId(
  previousId: string | null | undefined,
  { cyclesCompleted, phase }: Pick<FocusTimer, 'cyclesCompleted' | 'phase'>,
): string {
  if (!previousId) return randomUUID();
  const hash = createHash('sha256').update(`${previousId}:${cyclesCompleted}:${phase}`).digest('hex');
  // A UUID keeps its version in one digit and its variant in another.
  return [
    hash.slice(0, 8),
    hash.slice(8, 12),
    `4${hash.slice(13, 16)}`,
    `a${hash.slice(17, 20)}`,
    hash.slice(20, 32),
  ].join('-');
}
