/**
 * Makes `state` decide what else is known: both flags are absent while 'uninitialized' and
 * required in the other three states.
 */
export type SessionState = 'uninitialized' | 'locked' | 'recovery_required' | 'unlocked';

export type SessionStatus =
  | { state: 'uninitialized'; hasPassword?: never; recoveryKeyConfirmed?: never }
  | {
      state: Exclude<SessionState, 'uninitialized'>;
      hasPassword: boolean;
      recoveryKeyConfirmed: boolean;
    };

export interface ShownRecoveryKey {
  recoveryKey: string;
}
