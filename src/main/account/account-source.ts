import { AccountClient } from './account-client';

/** The maker's server has no public address yet: without one the built-in details are shown. */
const PACKAGED_ADDRESS = '';
const LOOPBACK = '127.0.0.1';

export interface AccountSource {
  isPackaged: boolean;
  /** The address that a development build is given. */
  developmentAddress: string | undefined;
  logError(scope: string, error: unknown): void;
}

/** The client of the maker's server, or null when this build knows no address that can be trusted. */
export function accountClient({
  isPackaged,
  developmentAddress,
  logError,
}: AccountSource): AccountClient | null {
  const address = isPackaged ? PACKAGED_ADDRESS : developmentAddress;
  if (!address) return null;
  try {
    const { protocol, hostname } = new URL(address);
    const isTrusted = protocol === 'https:' || (protocol === 'http:' && !isPackaged && hostname === LOOPBACK);
    return isTrusted ? new AccountClient(address) : null;
  } catch (error) {
    logError('account-source', error);
    return null;
  }
}
