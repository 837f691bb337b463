import {
  type ComponentProps,
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  useCallback,
  useId,
} from 'react';
import { useUiStore } from '../client/ui-state';
import { useLatest } from '../client/use-latest';
import { uiTexts } from '../texts/ui-texts';
import { classes } from './classes';
import { IconButton } from './icon-button';
import './overlays.css';

const { addModal, removeModal, dismissFound } = useUiStore.getState();

const isOnTop = (dialog: HTMLDialogElement) => useUiStore.getState().openModals.at(-1) === dialog;

function open(dialog: HTMLDialogElement): void {
  dialog.showModal();
  addModal(dialog);
}

function close(dialog: HTMLDialogElement): void {
  removeModal(dialog);
  // A dialog inside this one has to close first, or the focus doesn't find its way back to where it was.
  for (const inner of [...dialog.querySelectorAll('dialog')].reverse()) inner.close();
  dialog.close();
}

/** Keeps a native dialog open and modal for exactly as long as its owner draws it. */
function useModalDialog(onClose: (isCancelled: boolean) => void) {
  const latestOnClose = useLatest(onClose);

  const requestClose = useCallback(
    (isCancelled: boolean) => {
      // Leaving a field saves what was typed in it.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
      latestOnClose.current(isCancelled);
    },
    [latestOnClose],
  );

  /**
   * The `ref` of an element that comes before everything that may ask for the focus: the dialog is open by the time
   * the rest of it is drawn, and a control that isn't visible can't take the focus.
   */
  const openFrom = useCallback(
    (first: HTMLElement) => {
      const dialog = first.closest('dialog')!;
      open(dialog);
      // They would lie over its buttons. The drawer of a new document opens right behind what its file lacks.
      if (!dialog.matches('.modal--right')) dismissFound();

      // The page may keep the platform from closing a dialog only once per user action; the second press would
      // close it by force. So the key itself is caught, wherever the focus is.
      function onKeyDown(event: KeyboardEvent): void {
        if (event.key !== 'Escape' || event.defaultPrevented || !isOnTop(dialog)) return;
        event.preventDefault();
        // In a word that an input method is composing the key only takes back the word.
        if (!event.isComposing) requestClose(true);
      }
      document.addEventListener('keydown', onKeyDown);

      return () => {
        document.removeEventListener('keydown', onKeyDown);
        close(dialog);
      };
    },
    [requestClose],
  );

  const dialogProps = {
    onCancel(event: SyntheticEvent<HTMLDialogElement>) {
      if (event.target !== event.currentTarget) return;
      event.preventDefault();
      requestClose(true);
    },
    /** Closed by force, while its owner still draws it. */
    onClose({ target, currentTarget }: SyntheticEvent<HTMLDialogElement>) {
      if (target !== currentTarget || currentTarget.open) return;
      removeModal(currentTarget);
      open(currentTarget);
    },
    /** A press on the dialog itself is one on the backdrop: its content covers it. */
    onMouseDown(event: MouseEvent<HTMLDialogElement>) {
      if (event.target === event.currentTarget) requestClose(false);
    },
  };

  return { openFrom, requestClose, dialogProps };
}

interface ModalProps extends Omit<ComponentProps<'dialog'>, 'title' | 'onClose' | 'ref'> {
  title: string;
  /**
   * Asks the owner to stop drawing the dialog, which stays on screen until then. A press beside the dialog closes it too,
   * but is easily made by mistake: nothing was cancelled by it.
   */
  onClose(isCancelled: boolean): void;
  /** In pixels; never wider than the window. */
  width?: number;
  placement?: 'center' | 'right' | 'top' | 'full';
  children?: ReactNode;
}

export function Modal({
  title,
  onClose,
  width = 480,
  placement = 'center',
  className,
  style,
  children,
  ...rest
}: ModalProps) {
  const titleId = useId();
  const { openFrom, requestClose, dialogProps } = useModalDialog(onClose);
  return (
    <dialog
      aria-labelledby={titleId}
      className={classes('modal', `modal--${placement}`, className)}
      style={{ width, ...style }}
      {...rest}
      {...dialogProps}
    >
      <div className="modal__content">
        <header ref={openFrom} className="modal__header">
          <h2 id={titleId} className="modal__title one-line" title={title}>
            {title}
          </h2>
          <IconButton icon="close" label={uiTexts.common.close} onClick={() => requestClose(true)} />
        </header>
        <div className="modal__body">{children}</div>
      </div>
    </dialog>
  );
}
