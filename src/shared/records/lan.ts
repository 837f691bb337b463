export interface PairedDeviceRecord {
  id: string;
  name: string;
  address: string;
  port: number | null;
  pairedAt: number;
  seenAt: number;
  isLinked: boolean;
  syncedAt: number | null;
  /** The other computer runs another version of the data, or has removed this one. */
  problem: 'version' | 'removed' | null;
}

export interface LanState {
  self: { id: string; name: string; port: number; addresses: string[] };
  isListening: boolean;
  isVisible: boolean;
  isDiscoverable: boolean;
  visibleUntil: number | null;
  code: string | null;
  usesPassword: boolean;
  lockedUntil: number | null;
  warning: 'attempts' | null;
  ports: { first: number; last: number };
  receive: boolean;
  devices: PairedDeviceRecord[];
  /** What other computers are waiting to hear from the user. */
  questions: LanQuestion[];
}

export interface FoundDevice {
  id: string;
  name: string;
  address: string;
  port: number;
  pairable: boolean;
  isTrusted: boolean;
}

export interface ScanReport {
  networks: string[];
  limitMs: number;
  total: number;
  scanned: number;
  devices: FoundDevice[];
  isDone: boolean;
  isCancelled: boolean;
  isTimedOut: boolean;
}

export interface FirewallState {
  state: 'blocked' | 'allowed' | 'unknown' | 'unsupported';
  program: string;
  /** What an administrator runs to open the ports. */
  command: string;
}

/** A question of another computer, or its end. */
export type LanRequest =
  | { requestId: string; kind: 'pair'; name: string; sas: string; done?: never }
  | {
      requestId: string;
      kind: 'offer';
      name: string;
      workspaceName: string;
      sizeBytes: number;
      done?: never;
    }
  | { requestId: string; kind?: never; done: true };

export type LanQuestion = Exclude<LanRequest, { done: true }>;

/** The comparison code to read out while the other computer's user decides. */
export type LanPairing = { name: string; sas: string; done?: never } | { done: true };

export type LanProgress = { percent: number; done?: never } | { done: true };

export interface SentWorkspace {
  isAccepted: boolean;
  /** Only when there are any: stored files that were missing or damaged and did not go along. */
  missingFiles?: number;
}

export interface ReceivedWorkspace {
  name: string;
  workspaceName: string;
  workspaceId: string;
  /** Only when there are any: files that did not come along or could not be stored. */
  damagedFiles?: number;
}
