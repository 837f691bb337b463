import type { DeveloperDetails } from '@qor/core/developer';

export interface AppInfo {
  version: string;
  /** The operating system's name as the platform gives it. */
  platform: string;
}

/** The entry that starts the program with the system. */
export interface StartupStatus {
  isSupported: boolean;
  /** Switched off in the system's own list of start-up programs. */
  isBlocked: boolean;
}

export interface AboutDeveloper {
  developer: DeveloperDetails;
  /** When these details were published to this computer; null for the built-in ones. */
  fetchedAt: number | null;
  isOffline: boolean;
}
