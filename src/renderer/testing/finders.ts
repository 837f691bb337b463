import { page } from 'vitest/browser';
import { useUiStore } from '../client/ui-state';

export const button = (name: string) => page.getByRole('button', { name, exact: true });

/** A button by a part of its name. */
export const buttonWith = (name: string | RegExp) => page.getByRole('button', { name });

/** The texts of the toasts, the oldest first. */
export const toasts = () => useUiStore.getState().toasts.map(({ text }) => text);

export const lastToast = () => useUiStore.getState().toasts.at(-1);
