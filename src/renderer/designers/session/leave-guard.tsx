import { useState } from 'react';
import { useBlocker } from 'react-router';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { Modal } from '../../ui/modal';

interface LeaveChoices {
  canSave: boolean;
  /** Either may resolve to false, and the user then stays. */
  onSave(): unknown;
  onDiscard(): unknown;
}

/** Asks before a link takes unsaved changes out of sight. Before quitting it is the main process that asks. */
export function LeaveGuard({
  hasUnsaved,
  canSave,
  onSave,
  onDiscard,
}: LeaveChoices & { hasUnsaved(): boolean }) {
  const blocker = useBlocker(
    ({ currentLocation, nextLocation }) => hasUnsaved() && currentLocation.pathname !== nextLocation.pathname,
  );
  if (blocker.state !== 'blocked') return null;
  const leaveAfter = (choice: () => unknown) => async () => {
    if ((await choice()) !== false) blocker.proceed();
  };
  return (
    <LeaveUnsavedDialog
      canSave={canSave}
      onStay={blocker.reset}
      onSave={leaveAfter(onSave)}
      onDiscard={leaveAfter(onDiscard)}
    />
  );
}

export function LeaveUnsavedDialog({
  canSave,
  onStay,
  onSave,
  onDiscard,
}: LeaveChoices & { onStay(): void }) {
  // One answer at a time: a second one would go on with a navigation that is over.
  const [isAnswered, setIsAnswered] = useState(false);
  const answer = (choice: () => unknown) => async () => {
    if (isAnswered) return;
    setIsAnswered(true);
    await choice();
    setIsAnswered(false);
  };
  return (
    <Modal title={uiTexts.leave.title} width={460} onClose={answer(onStay)}>
      <p>{uiTexts.leave.body}</p>
      <div className="confirm-dialog__buttons">
        <Button variant="secondary" onClick={answer(onStay)}>
          {uiTexts.leave.stay}
        </Button>
        <Button variant="danger" onClick={answer(onDiscard)}>
          {uiTexts.leave.discard}
        </Button>
        <Button disabled={!canSave} onClick={answer(onSave)}>
          {uiTexts.leave.save}
        </Button>
      </div>
    </Modal>
  );
}

/** Asks before the changes since the last save are thrown away. */
export function DiscardButton({ isSaving, onDiscard }: { isSaving: boolean; onDiscard(): unknown }) {
  const [isAsking, setIsAsking] = useState(false);
  const { discard, discardConfirm } = uiTexts.template;
  return (
    <>
      <Button variant="ghost" disabled={isSaving} onClick={() => setIsAsking(true)}>
        {discard}
      </Button>
      {isAsking && (
        <ConfirmDialog
          title={discard}
          body={discardConfirm}
          confirmLabel={discard}
          onConfirm={onDiscard}
          onClose={() => setIsAsking(false)}
        />
      )}
    </>
  );
}
