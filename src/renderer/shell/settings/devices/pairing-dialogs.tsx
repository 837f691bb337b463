/*
 * Holds both ends of a pairing: a dialog that sends a code to another computer, and a prompt for
 * what other computers ask of this one. In the dialog `lan.pair` stays open until the outcome, and
 * meanwhile a `lan:pairing` event brings the digits to compare. The prompt puts questions from the
 * loaded state and from `lan:request` events into one queue and shows its head. An answer takes
 * the head out at once, without waiting for the call. Received workspaces are announced by the
 * prompt too.
 */
import { formatFileSize } from '@qor/core/formats';
import { type FormEvent, type MouseEvent, useEffect, useId, useState } from 'react';
import '../../../ui/overlays.css';
import './devices.css';
import type { FoundDevice, LanQuestion, LanRequest } from '../../../../shared/records/lan';
import { ipcClient, onAppEvent } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Field } from '../../../ui/field';
import { FormError } from '../../../ui/form-error';
import { Icon } from '../../../ui/icon';
import { TextInput } from '../../../ui/inputs';
import { Modal } from '../../../ui/modal';

const texts = uiTexts.devices;
/**
 * Counted after trimming and after the gap is taken out, so `004 217` has 6 characters and not 7.
 */
const MIN_CODE = 6;
/** A code as the other screen shows it, with a gap that is no part of it. A password is longer than this. */
const SHOWN_CODE = /^(\d{3}) (\d{3})$/;

/**
 * Goes to the store directly instead of through a hook, so that event listeners and async code can
 * call it.
 */
const showToast = (text: string) => useUiStore.getState().showToast({ text });

export type PairableDevice = Pick<FoundDevice, 'name' | 'address' | 'port'>;

/** On the computer that starts the pairing. Once the code is sent it stays until the other side has decided. */
export function PairDeviceDialog({ device, onClose }: { device: PairableDevice; onClose(): void }) {
  const errorId = useId();
  const [typed, setTyped] = useState('');
  // Swaps the form for the waiting view and blocks closing. It is reset after a failure only,
  // since a success calls `onClose`.
  const [isWaiting, setIsWaiting] = useState(false);
  // Null until the other side can be compared with; until then the waiting view says that the code
  // is being checked.
  const [sas, setSas] = useState<string | null>(null);
  const [error, setError] = useState<Error | null>(null);
  // Only three digits, one space and three digits lose the gap: `004 217` becomes `004217`. A
  // password with a space inside is sent with it.
  const code = typed.trim().replace(SHOWN_CODE, '$1$2');

  // A step marked `done` is passed over, because the outcome comes from the promise of `lan.pair`.
  useEffect(() => onAppEvent('lan:pairing', (step) => step.done || setSas(step.sas)), []);

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    // A second try must show neither the error nor the digits of the one before.
    setError(null);
    setSas(null);
    setIsWaiting(true);
    try {
      await ipcClient.lan.pair({ address: device.address, port: device.port, code });
      showToast(texts.paired(device.name));
      onClose();
    } catch (failure) {
      // `typed` is left alone, so the form comes back with the code in it, ready to be corrected.
      setError(failure as Error);
      setIsWaiting(false);
    }
  }

  return (
    <Modal title={texts.pairWith(device.name)} onClose={() => isWaiting || onClose()}>
      {isWaiting ? (
        <div role="status" className="devices__compare">
          <p>{sas ? texts.compare : texts.checking}</p>
          {sas && <ShortCodeDisplay value={sas} />}
          {sas && <p className="muted">{texts.waitingForYes(device.name)}</p>}
        </div>
      ) : (
        <form className="dialog-form" onSubmit={submit}>
          <p>{texts.pairHint}</p>
          <Field label={texts.code}>
            <TextInput
              autoFocus
              autoComplete="off"
              spellCheck={false}
              maxLength={64}
              aria-describedby={errorId}
              className="devices__code-input"
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
            />
          </Field>
          <div id={errorId} hidden={!error}>
            <FormError error={error} />
          </div>
          <div className="devices__buttons">
            <Button variant="secondary" onClick={onClose}>
              {uiTexts.common.cancel}
            </Button>
            <Button type="submit" disabled={code.length < MIN_CODE}>
              <Icon name="link" />
              {texts.pair}
            </Button>
          </div>
        </form>
      )}
    </Modal>
  );
}

/** What other computers ask, one question after another and on whatever screen is open. */
export function LanRequestPrompt() {
  // In order of arrival, apart from those that the loaded state moves to the end.
  const [queue, setQueue] = useState<LanQuestion[]>([]);
  const [question] = queue;

  // The load and the events may bring the same question, so the loaded ones are first taken out of
  // the queue and then added. With 1 and 4 open and 1 and 2 loaded, the queue becomes 4, 1, 2. If
  // the load fails, the queue stays as it is.
  useEffect(() => {
    // What was asked while the window was locked has waited for the password.
    ipcClient.lan.state().then(
      ({ questions }) => setQueue((open) => questions.reduce(without, open).concat(questions)),
      () => {},
    );
    // `done` takes a question out wherever it stands. If it was the one on screen, the next one
    // follows.
    return onAppEvent('lan:request', (request) => {
      if (!request.requestId) return;
      setQueue((open) => (request.done ? without(open, request) : [...open, request]));
    });
  }, []);
  useEffect(
    () =>
      onAppEvent('lan:received', ({ workspaceName, name, damagedFiles }) => {
        const received = texts.received(workspaceName, name);
        // No count and a count of 0 both give the plain text.
        showToast(damagedFiles ? `${received}. ${uiTexts.backup.damaged(damagedFiles)}` : received);
      }),
    [],
  );

  if (!question) return null;

  const answer = (accept: boolean) => {
    // Comes before the call, so the next question appears at once and a failed answer does not
    // bring this one back.
    setQueue((open) => without(open, question));
    // The question may have run out on the way.
    ipcClient.lan.answer({ requestId: question.requestId, accept }).catch(() => {});
  };
  /** The second click of a double click was not meant for the question that the first one brought up. */
  const onClick = (accept: boolean) => (event: MouseEvent) => event.detail > 1 || answer(accept);
  // Tells TypeScript which kind `question` is as well: `sas` is read in the one branch, the name
  // and size of the workspace in the other.
  const isPairing = question.kind === 'pair';
  const title = isPairing ? texts.askPair(question.name) : texts.askOffer(question.name);

  // The key gives each question a dialog of its own, so nothing carries over from the last one.
  // Closing it without a choice sends a refusal.
  return (
    <Modal key={question.requestId} title={title} className="devices__question" onClose={() => answer(false)}>
      <div className="dialog-form">
        {isPairing ? (
          <div className="devices__compare">
            <p>{texts.askPairHint}</p>
            <ShortCodeDisplay value={question.sas} />
            <p className="muted small">{texts.askPairWarning}</p>
          </div>
        ) : (
          <p>{texts.askOfferHint(question.workspaceName, formatFileSize(question.sizeBytes))}</p>
        )}
        <div className="devices__buttons">
          <Button variant="secondary" onClick={onClick(false)}>
            {texts.refuse}
          </Button>
          <Button onClick={onClick(true)}>{isPairing ? texts.agree : texts.take}</Button>
        </div>
      </div>
    </Modal>
  );
}

/**
 * Compares by `requestId` alone and builds a new array, as a state update needs. An id that is not
 * in the queue removes nothing.
 */
const without = (queue: LanQuestion[], { requestId }: LanRequest) =>
  queue.filter((open) => open.requestId !== requestId);

/**
 * As an image it is announced by its label, which replaces the bare digits for a screen reader.
 */
function ShortCodeDisplay({ value }: { value: string }) {
  return (
    <p role="img" aria-label={texts.shortCodeOf(value)} className="devices__digits">
      {value}
    </p>
  );
}
