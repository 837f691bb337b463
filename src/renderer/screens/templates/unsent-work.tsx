import { useEffect } from 'react';
import { createPath, useBlocker } from 'react-router';
import { isLocked } from '../../client/use-kept-state';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Modal } from '../../ui/modal';

/*
 * What is typed into a form or a batch is stored nowhere until its documents are made. It is given up only by the
 * user's own word: a link and the closing of the window ask first, and a screen lock leaves it as it is.
 */

const texts = uiTexts.leave;

/** The state of a navigation that follows the filing of the work, and so needs no question. */
export const FILED = 'filed';

/** It outlives a guard that the lock screen took away, until the next guard is there. */
const askBeforeClosing = (event: Event) => event.preventDefault();

export function UnsentWorkGuard({ hasUnsent, onLeave }: { hasUnsent: boolean; onLeave?(): void }) {
  useEffect(() => {
    window.removeEventListener('beforeunload', askBeforeClosing);
    if (hasUnsent) window.addEventListener('beforeunload', askBeforeClosing);
    return () => {
      if (!isLocked()) window.removeEventListener('beforeunload', askBeforeClosing);
    };
  }, [hasUnsent]);
  // Other search parameters mean another form.
  const blocker = useBlocker(
    ({ currentLocation: here, nextLocation: next }) =>
      hasUnsent && next.state !== FILED && createPath(here) !== createPath(next),
  );
  if (blocker.state !== 'blocked') return null;
  return (
    <Modal title={texts.title} width={460} onClose={blocker.reset}>
      <p>{texts.unsent}</p>
      <div className="confirm-dialog__buttons">
        <Button variant="secondary" onClick={blocker.reset}>
          {texts.stay}
        </Button>
        <Button
          variant="danger"
          onClick={() => {
            onLeave?.();
            blocker.proceed();
          }}
        >
          {texts.discard}
        </Button>
      </div>
    </Modal>
  );
}
