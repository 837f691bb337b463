import { type ComponentProps, type ReactNode, useId } from 'react';
import './modal.css';
import { uiTexts } from '../texts/ui-texts';
import { classes } from './classes';
import { IconButton } from './icon-button';
import { useModalDialog } from './use-modal-dialog';

export interface ModalProps extends Omit<ComponentProps<'dialog'>, 'title' | 'onClose' | 'ref'> {
  title: string;
  /** Asks the owner to stop drawing the dialog, which stays on screen until then. */
  onClose(): void;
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
          <IconButton icon="close" label={uiTexts.common.close} onClick={requestClose} />
        </header>
        <div className="modal__body">{children}</div>
      </div>
    </dialog>
  );
}
