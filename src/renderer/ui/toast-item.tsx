/*
 * Renders one toast with its optional action and a close button, and runs the timer that removes
 * it from the UI store. The host is the element around the toasts: hovering or focusing anything
 * inside it holds each toast there.
 */
import { useEffect } from 'react';
import './toast-item.css';
import { type Toast, useUiStore } from '../client/ui-state';
import { uiTexts } from '../texts/ui-texts';
import { Button } from './button';
import { classes } from './classes';
import { IconButton } from './icon-button';

const TOAST_RECHECK_MS = 1000;
/**
 * Counted from the expiry, so a pointer left lying on the toasts can't keep them for good.
 */
const TOAST_HOLD_LIMIT_MS = 15_000;

/** Dismisses a toast when its time is up; whoever reads the toasts or reaches for one holds them a while longer. */
function useToastTimer({ id, expiresAt }: Toast, host: HTMLElement): void {
  const dismissToast = useUiStore((state) => state.dismissToast);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    function check(): void {
      const isHeld = host.matches(':hover, :focus-within');
      if (isHeld && Date.now() - expiresAt <= TOAST_HOLD_LIMIT_MS)
        timer = setTimeout(check, TOAST_RECHECK_MS);
      else dismissToast(id);
    }
    // A time that has already passed gives a negative delay, which runs the check as soon as
    // possible.
    timer = setTimeout(check, expiresAt - Date.now());
    return () => clearTimeout(timer);
  }, [id, expiresAt, host, dismissToast]);
}

export function ToastItem({ toast, host }: { toast: Toast; host: HTMLElement }) {
  const dismissToast = useUiStore((state) => state.dismissToast);
  useToastTimer(toast, host);
  const { id, text, tone, action } = toast;
  return (
    <div className={classes('toast-item', `toast-item--${tone}`)}>
      <span className="toast-item__text">{text}</span>
      {action && (
        <Button
          variant="ghost"
          onClick={() => {
            // The toast goes first, so it is gone even if the action throws.
            dismissToast(id);
            action.run();
          }}
        >
          {action.label}
        </Button>
      )}
      <IconButton icon="close" label={uiTexts.common.close} onClick={() => dismissToast(id)} />
    </div>
  );
}
