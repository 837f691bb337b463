/*
 * Whole percent of a download, rounded down: 999 of 1000 gives 99.
 */
import type { UpdateState } from '../../../shared/records/updates';

export function downloadPercent({ received, total }: NonNullable<UpdateState['progress']>): number {
  return Math.floor((received / total) * 100);
}
