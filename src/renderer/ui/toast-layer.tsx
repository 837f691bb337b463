import { useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { createPortal } from 'react-dom';
import { useAppState } from '../client/app-state';
import { type Toast, useUiStore } from '../client/ui-state';
import { uiTexts } from '../texts/ui-texts';
import { Button } from './button';
import { classes } from './classes';
import { IconButton } from './icon-button';
import { RenderWarnings } from './pages/render-warnings';
import './overlays.css';

const TOAST_RECHECK_MS = 1000;
const TOAST_HOLD_LIMIT_MS = 15_000;

/** Dismisses a toast when its time is up; whoever reads the toasts or reaches for one holds them a while longer. */
function useToastTimer({ id, expiresAt, found }: Toast, host: HTMLElement): void {
  const dismissToast = useUiStore((state) => state.dismissToast);
  const stays = found !== undefined;
  useEffect(() => {
    if (stays) return;
    let timer: ReturnType<typeof setTimeout>;
    function check(): void {
      const isHeld = host.matches(':hover, :focus-within');
      if (isHeld && Date.now() - expiresAt <= TOAST_HOLD_LIMIT_MS)
        timer = setTimeout(check, TOAST_RECHECK_MS);
      else dismissToast(id);
    }
    timer = setTimeout(check, expiresAt - Date.now());
    return () => clearTimeout(timer);
  }, [id, expiresAt, stays, host, dismissToast]);
}

/**
 * What had the focus when the newest toast with an action came, or has inherited it since, as the neighbour of a
 * deleted row does. From there Tab leads into the toasts: the end of the page is too far for the time that they stay.
 */
function useOrigin(toasts: readonly Toast[], host: HTMLElement): HTMLElement | undefined {
  const [origin, setOrigin] = useState<HTMLElement>();
  const toastId = toasts.findLast(({ action }) => action)?.id;
  useLayoutEffect(() => {
    if (toastId === undefined) return;
    let current: HTMLElement | undefined;
    function follow(): void {
      const focused = document.activeElement as HTMLElement;
      if (current?.isConnected || focused === document.body || host.contains(focused)) return;
      current = focused;
      setOrigin(focused);
    }
    follow();
    document.addEventListener('focusin', follow);
    return () => {
      document.removeEventListener('focusin', follow);
      setOrigin(undefined);
    };
  }, [toastId, host]);
  return origin;
}

function ToastItem({ toast, host, origin }: { toast: Toast; host: HTMLElement; origin?: HTMLElement }) {
  const dismissToast = useUiStore((state) => state.dismissToast);
  useToastTimer(toast, host);
  const { id, text, tone, action, found } = toast;

  function dismiss(): void {
    origin?.focus({ preventScroll: true });
    dismissToast(id);
  }

  return (
    <div className={classes('toast-item', `toast-item--${tone}`)}>
      <div className="toast-item__text">
        {text}
        {found && <RenderWarnings rendered={found} intro={uiTexts.pages.savedLimits} />}
      </div>
      {action && (
        <Button
          variant="ghost"
          onClick={() => {
            dismiss();
            action.run();
          }}
        >
          {action.label}
        </Button>
      )}
      <IconButton icon="close" label={uiTexts.common.close} onClick={dismiss} />
    </div>
  );
}

function makeHost(): HTMLElement {
  const host = document.createElement('div');
  host.className = 'toast-layer';
  host.popover = 'manual';
  host.role = 'status';
  host.ariaLive = 'polite';
  return host;
}

/** Puts the host into the only part of the page that can be reached, and above all that was opened since. */
function raise(
  host: HTMLElement,
  topModal: HTMLElement | undefined,
  isShown: boolean,
  origin?: HTMLElement,
): void {
  const focused = host.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
  const parent = topModal ?? document.body;
  if (host.parentElement !== parent) parent.append(host);
  if (host.matches(':popover-open')) host.hidePopover();
  if (isShown) host.showPopover({ source: origin && parent.contains(origin) ? origin : undefined });
  focused?.focus();
}

/** The toasts, above everything else and inside the top dialog, which puts the rest of the page out of reach. */
export function ToastLayer() {
  const isOpen = useAppState(({ vault }) => !vault || vault.state === 'unlocked');
  const all = useUiStore((state) => state.toasts);
  // What a saved file lacks says words of it.
  const toasts = useMemo(() => all.filter(({ found }) => isOpen || !found), [all, isOpen]);
  const openModals = useUiStore((state) => state.openModals);
  const [host] = useState(makeHost);
  const origin = useOrigin(toasts, host);

  useLayoutEffect(() => {
    // A dialog that closes as a toast appears has left the page before it has left the list.
    const topModal = openModals.findLast((modal) => modal.isConnected);
    raise(host, topModal, toasts.length > 0, origin);
  }, [host, openModals, toasts, origin]);
  useLayoutEffect(() => () => host.remove(), [host]);

  return createPortal(
    toasts.map((toast) => <ToastItem key={toast.id} toast={toast} host={host} origin={origin} />),
    host,
  );
}
