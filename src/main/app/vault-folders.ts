import { existsSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { renameWithRetry } from '../base/atomic-write';
import type { AppPaths } from '../base/paths';

const PREVIOUS_PREFIX = 'vault.previous-';
const FAILED_PREFIX = 'vault.failed-';
const UNFINISHED_PREFIX = 'vault.unfinished-';

/** Puts the old vault back when the computer went off between the two renames of a restore. */
export async function finishInterruptedSwap({ root, vault }: AppPaths): Promise<void> {
  if (existsSync(vault)) return;
  const previous = (await readdir(root)).filter((name) => name.startsWith(PREVIOUS_PREFIX)).sort();
  const newest = previous.at(-1);
  if (newest) await renameWithRetry(join(root, newest), vault);
}

/** A vault whose setup never came to the confirmation of its recovery key holds nothing yet; it is kept all the same. */
export function setUnfinishedAside({ root, vault }: AppPaths, now: number): Promise<void> {
  return renameWithRetry(vault, join(root, UNFINISHED_PREFIX + now));
}

/** Puts a restored vault in the place of the present one. Until the second rename the next start undoes it. */
export function createSwap({ root, vault }: AppPaths, staged: string, now: number) {
  const previousDir = join(root, PREVIOUS_PREFIX + now);
  let isSwapped = false;
  return {
    async apply(): Promise<{ previousDataKept: boolean }> {
      const previousDataKept = existsSync(vault);
      if (previousDataKept) await renameWithRetry(vault, previousDir);
      await renameWithRetry(staged, vault);
      isSwapped = true;
      return { previousDataKept };
    },
    /** Goes back from whatever point was reached. */
    async undo(): Promise<void> {
      if (isSwapped) await renameWithRetry(vault, join(root, FAILED_PREFIX + now));
      if (existsSync(previousDir)) await renameWithRetry(previousDir, vault);
      await rm(staged, { recursive: true, force: true });
    },
  };
}
