import { decodePublicKeys } from './manifest';

/** The address of the release server and the keys that sign its manifests: set when the program is released. */
const PACKAGED_SOURCE = { address: '', keys: '' };
const LOOPBACK = '127.0.0.1';

export interface UpdateSource {
  baseUrl: string;
  publicKeys: Buffer[];
}

export interface SourceOptions {
  isPackaged: boolean;
  environment: Readonly<Record<string, string | undefined>>;
  logError(scope: string, error: unknown): void;
}

/** Where new versions come from, or null for a build that has no such place. */
export function updateSource({ isPackaged, environment, logError }: SourceOptions): UpdateSource | null {
  const { address, keys } = isPackaged
    ? PACKAGED_SOURCE
    : { address: environment.QOR_UPDATE_URL, keys: environment.QOR_UPDATE_KEYS };
  if (!address || !keys) return null;
  try {
    const { protocol, hostname } = new URL(address);
    const isTrusted = protocol === 'https:' || (protocol === 'http:' && !isPackaged && hostname === LOOPBACK);
    if (!isTrusted) return null;
    return { baseUrl: address, publicKeys: decodePublicKeys(keys) };
  } catch (error) {
    logError('update-source', error);
    return null;
  }
}
