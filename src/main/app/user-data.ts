import { existsSync, renameSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { APP_NAME, IS_PACKAGED } from './build';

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

const USER_DATA_SWITCH = '--user-data-dir=';

export interface UserData {
  folder: string;
  /** Given on the command line: no entry for the start with the system, and no updates. */
  isOwnFolder: boolean;
}

type Environment = Readonly<Record<string, string | undefined>>;

/** Where this system keeps the data of programs. */
function applicationData(environment: Environment): string {
  if (process.platform === 'win32') return environment.APPDATA ?? join(homedir(), 'AppData', 'Roaming');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support');
  return environment.XDG_DATA_HOME ?? join(homedir(), '.local', 'share');
}

/** The folder that holds everything of this user; it is chosen before anything in it is opened. */
export function userDataOf(args: readonly string[], environment: Environment): UserData {
  const given = args.find((arg) => arg.startsWith(USER_DATA_SWITCH))?.slice(USER_DATA_SWITCH.length);
  if (given) return { folder: given, isOwnFolder: true };
  const common = applicationData(environment);
  if (!IS_PACKAGED) {
    return { folder: environment.QOR_USER_DATA || join(common, `${APP_NAME}-dev`), isOwnFolder: false };
  }
  const roaming = join(common, APP_NAME);
  if (process.platform !== 'win32') return { folder: roaming, isOwnFolder: false };
  const local = join(environment.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local'), APP_NAME);
  return { folder: resolveDataRoot({ local, roaming }), isOwnFolder: false };
}
