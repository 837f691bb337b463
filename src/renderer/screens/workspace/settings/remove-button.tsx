/*
 * Renders a trash button that, given a question, opens a ConfirmDialog and leaves the removal to
 * its confirmation; without one the click calls onRemove directly. The dialog is mounted just
 * while it is asking.
 */
import { useState } from 'react';
import { ConfirmDialog } from '../../../ui/confirm-dialog';
import { IconButton } from '../../../ui/icon-button';

interface RemoveButtonProps {
  label: string;
  /** Asked first; without it the removal happens at once. */
  question?: { title: string; body: string; confirmLabel: string };
  onRemove(): void;
}

export function RemoveButton({ label, question, onRemove }: RemoveButtonProps) {
  const [isAsking, setIsAsking] = useState(false);
  return (
    <>
      <IconButton icon="trash" label={label} onClick={() => (question ? setIsAsking(true) : onRemove())} />
      {question && isAsking && (
        <ConfirmDialog {...question} onConfirm={onRemove} onClose={() => setIsAsking(false)} />
      )}
    </>
  );
}
