import type { ErrorCode } from '@qor/core/errors';

export type UpdatePhase = 'idle' | 'checking' | 'available' | 'downloading' | 'ready' | 'installing';

interface OfferedUpdate {
  version: string;
  releasedAt: string;
  notes: string[];
  size: number;
}

export interface UpdateState {
  isSupported: boolean;
  isConfigured: boolean;
  version: string;
  channel: 'stable' | 'beta';
  automatic: boolean;
  phase: UpdatePhase;
  checkedAt: number | null;
  error: ErrorCode | null;
  update: OfferedUpdate | null;
  progress: { received: number; total: number } | null;
  isSnoozed: boolean;
  /** The update that was installed last, until it is dismissed. */
  updated: { from: string | null; to: string; notes: string[] } | null;
  /** A version whose installation did not take effect. */
  failed: string | null;
}
