/*
 * Imports existing files into a workspace and reports how that went. `takeOver` makes the request
 * and writes its progress and failures to a store; `TakeOverNotice` draws from that store a line
 * while it runs, and afterwards either nothing or a notice whose list of failures can be opened
 * and dismissed. The two share nothing but the store, so either works without the other being on
 * screen.
 */
import { useState } from 'react';
import { create } from 'zustand';
import type { FileFailure } from '../../../../shared/records/documents';
import './archive.css';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { entryOf } from '../../../texts/entry-of';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { IconButton } from '../../../ui/icon-button';
import { Modal } from '../../../ui/modal';

/** Existing papers go into the archive. It may take minutes, so what is to be said of it belongs to no screen. */

const texts = uiTexts.document;

interface TakeOver {
  isRunning: boolean;
  /** What could not be taken over stays until somebody has read it. */
  failed: readonly FileFailure[];
}

export const useTakeOver = create<TakeOver>(() => ({ isRunning: false, failed: [] }));

export async function takeOver(workspaceId: string, typeId: string): Promise<void> {
  // Starting again drops the failures of the run before, even if the new one is then canceled.
  useTakeOver.setState({ isRunning: true, failed: [] });
  try {
    // An empty `typeId` spreads to nothing, so the request has no such key instead of an empty
    // one.
    const answer = await ipcClient.documents.importFiles({ workspaceId, ...(typeId && { typeId }) });
    // Nothing is reported for a canceled import, but `finally` still ends the running state.
    if (answer.canceled) return;
    // One run can both succeed and fail in part: with one id and one failure, the toast and the
    // notice both appear.
    if (answer.ids.length > 0) useUiStore.getState().showToast({ text: texts.imported(answer.ids.length) });
    useTakeOver.setState({ failed: answer.failed });
  } finally {
    // Also reached when the request throws, or the notice would say for good that files are being
    // imported. The error itself goes on to the caller. `setState` merges, so `failed` is kept.
    useTakeOver.setState({ isRunning: false });
  }
}

/**
 * A failure whose code has no text of its own is listed with the general `INTERNAL` text.
 */
export function TakeOverNotice() {
  const { isRunning, failed } = useTakeOver();
  const [isOpen, setIsOpen] = useState(false);
  if (isRunning) {
    return (
      <p role="status" className="take-over">
        {texts.importing}
      </p>
    );
  }
  if (failed.length === 0) return null;
  // The component stays mounted while it shows nothing, so `isOpen` has to be reset together with
  // the failures. Otherwise the next failed import would open the list by itself.
  const forget = () => {
    setIsOpen(false);
    useTakeOver.setState({ failed: [] });
  };
  return (
    <>
      <div role="status" className="take-over take-over--failed">
        {texts.importFailed(failed.length)}
        <Button variant="ghost" onClick={() => setIsOpen(true)}>
          {texts.importFailures}
        </Button>
        <IconButton icon="close" label={uiTexts.common.close} onClick={forget} />
      </div>
      {isOpen && (
        <Modal title={texts.importFailed(failed.length)} width={640} onClose={() => setIsOpen(false)}>
          <ul className="take-over__files">
            {failed.map(({ fileName, code }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two folders may each have a file of that name
              <li key={index}>
                <b>{fileName}</b>
                <span className="muted small">
                  {entryOf(uiTexts.errors, code) ?? uiTexts.errors.INTERNAL}
                </span>
              </li>
            ))}
          </ul>
        </Modal>
      )}
    </>
  );
}
