import { existsSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { renameWithRetry } from '../base/atomic-write';
import type { AppPaths } from '../base/paths';

/** Until the restored vault has opened. */
const REPLACED_PREFIX = 'vault.replaced-';
const PREVIOUS_PREFIX = 'vault.previous-';
const FAILED_PREFIX = 'vault.failed-';
const UNFINISHED_PREFIX = 'vault.unfinished-';

/**
 * Gives the vault that a restore replaced its lasting name, or its place again when the restored one never got there.
 * A vault that is missing for any other reason was moved away by the user, who wants to begin with a backup.
 */
export async function finishSwap({ root, vault }: AppPaths): Promise<void> {
  const replaced = (await readdir(root)).filter((name) => name.startsWith(REPLACED_PREFIX)).sort();
  for (const name of replaced.reverse()) {
    const previous = join(root, PREVIOUS_PREFIX + name.slice(REPLACED_PREFIX.length));
    if (!existsSync(vault)) await renameWithRetry(join(root, name), vault);
    // The next start tries again.
    else await renameWithRetry(join(root, name), previous).catch(() => {});
  }
}

/** A vault whose setup never came to the confirmation of its recovery key holds nothing yet; it is kept all the same. */
export function setUnfinishedAside({ root, vault }: AppPaths, now: number): Promise<void> {
  return renameWithRetry(vault, join(root, UNFINISHED_PREFIX + now));
}

/** Puts a restored vault in the place of the present one. Until the second rename the next start undoes it. */
export function createSwap({ root, vault }: AppPaths, staged: string, now: number) {
  const replacedDir = join(root, REPLACED_PREFIX + now);
  let isSwapped = false;
  return {
    async apply(): Promise<{ previousDataKept: boolean }> {
      const previousDataKept = existsSync(vault);
      if (previousDataKept) await renameWithRetry(vault, replacedDir);
      await renameWithRetry(staged, vault);
      isSwapped = true;
      return { previousDataKept };
    },
    /** Goes back from whatever point was reached. */
    async undo(): Promise<void> {
      if (isSwapped) await renameWithRetry(vault, join(root, FAILED_PREFIX + now));
      if (existsSync(replacedDir)) await renameWithRetry(replacedDir, vault);
      await rm(staged, { recursive: true, force: true });
    },
  };
}
