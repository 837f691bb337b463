import { useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import './toast-layer.css';
import { useUiStore } from '../client/ui-state';
import { ToastItem } from './toast-item';

function makeHost(): HTMLElement {
  const host = document.createElement('div');
  host.className = 'toast-layer';
  host.popover = 'manual';
  host.role = 'status';
  host.ariaLive = 'polite';
  return host;
}

/** Puts the host into the only part of the page that can be reached, and above all that was opened since. */
function raise(host: HTMLElement, topModal: HTMLElement | undefined, isShown: boolean): void {
  const focused = host.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
  const parent = topModal ?? document.body;
  if (host.parentElement !== parent) parent.append(host);
  if (host.matches(':popover-open')) host.hidePopover();
  if (isShown) host.showPopover();
  focused?.focus();
}

/** The toasts, above everything else and inside the top dialog, which puts the rest of the page out of reach. */
export function ToastLayer() {
  const toasts = useUiStore((state) => state.toasts);
  const openModals = useUiStore((state) => state.openModals);
  const [host] = useState(makeHost);

  useLayoutEffect(() => {
    // A dialog that closes as a toast appears has left the page before it has left the list.
    const topModal = openModals.findLast((modal) => modal.isConnected);
    raise(host, topModal, toasts.length > 0);
  }, [host, openModals, toasts]);
  useLayoutEffect(() => () => host.remove(), [host]);

  return createPortal(
    toasts.map((toast) => <ToastItem key={toast.id} toast={toast} host={host} />),
    host,
  );
}
