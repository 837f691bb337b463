/*
 * Puts both stores into a known state before a screen is rendered, so a test can skip the steps of
 * unlocking and loading.
 */
import { DEFAULT_SETTINGS } from '@qor/core/settings';
import type { FocusState } from '../../shared/records/focus';
import { type AppState, useAppState } from '../client/app-state';
import { useUiStore } from '../client/ui-state';

/**
 * Nothing has run yet, so the remaining time equals the planned 25 minutes, 1,500,000 ms.
 */
export const IDLE_FOCUS: FocusState = {
  phase: 'focus',
  status: 'idle',
  plannedMs: 25 * 60_000,
  cyclesCompleted: 0,
  autoContinue: false,
  cyclesBeforeLongBreak: 4,
  remainingMs: 25 * 60_000,
  measuredAt: 0,
  task: null,
};

/** The window's state as screens behind the gate find it: an open vault, nothing else open. */
export function openVault(state: Partial<AppState> = {}): void {
  // Clears what an earlier test left open. The fields given below replace whole entries: passing
  // settings drops the defaults instead of merging with them.
  useUiStore.getState().reset();
  useAppState.setState({
    vault: { state: 'unlocked', hasPassword: false, recoveryKeyConfirmed: true },
    error: null,
    settings: { ...DEFAULT_SETTINGS },
    workspaces: [],
    focus: IDLE_FOCUS,
    ...state,
  });
}
