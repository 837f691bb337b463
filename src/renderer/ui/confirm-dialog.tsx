/*
 * Asks for a confirmation in a modal. Cancelling only calls `onClose`, which the modal gets too,
 * while confirming calls `onClose` and then `onConfirm`. It keeps no open state, so the parent
 * must stop drawing it on `onClose`.
 */
import type { ReactNode } from 'react';
import './overlays.css';
import { uiTexts } from '../texts/ui-texts';
import { Button, type ButtonVariant } from './button';
import { Modal } from './modal';

interface ConfirmDialogProps {
  title: string;
  body: ReactNode;
  confirmLabel: string;
  variant?: ButtonVariant;
  /** Runs after `onClose`. */
  onConfirm(): void;
  onClose(): void;
}

export function ConfirmDialog({
  title,
  body,
  confirmLabel,
  variant = 'danger',
  onConfirm,
  onClose,
}: ConfirmDialogProps) {
  return (
    <Modal title={title} width={420} onClose={onClose}>
      <p>{body}</p>
      <div className="confirm-dialog__buttons">
        <Button variant="secondary" onClick={() => onClose()}>
          {uiTexts.common.cancel}
        </Button>
        <Button
          variant={variant}
          onClick={() => {
            // In this order, a dialog that `onConfirm` opens isn't closed again by `onClose`.
            onClose();
            onConfirm();
          }}
        >
          {confirmLabel}
        </Button>
      </div>
    </Modal>
  );
}
