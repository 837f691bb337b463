import { existsSync, renameSync } from 'node:fs';
import { join } from 'node:path';

const hasVault = (folder: string) => existsSync(join(folder, 'data', 'vault', 'keystore.json'));

/**
 * The folder that holds the user's data. Earlier versions kept it in the roaming profile, which is copied over the
 * network and may lie on a server, and no database survives that: it moves here in one step, or stays where it is.
 */
export function resolveDataRoot(
  { local, roaming }: { local: string; roaming: string },
  rename: (from: string, to: string) => void = renameSync,
): string {
  if (hasVault(local) || !hasVault(roaming)) return local;
  // Two folders are never merged.
  if (existsSync(local)) return roaming;
  try {
    rename(roaming, local);
    return local;
  } catch {
    return roaming;
  }
}
