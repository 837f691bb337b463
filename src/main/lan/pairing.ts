import { type Connection, type DialledPeer, hangUp, STEP_MS } from './connections';
import { confirmation, isConfirmed, lvCat, newSessionId, shortCode, startCpace } from './cpace';
import { type LanMessage, writeMessage } from './frames';
import type { LanContext } from './lan-context';
import { LanError } from './lan-errors';
import { DECISION_MS } from './questions';
import type { Visibility } from './visibility';

//   initiator                            responder
//   pair { sid, share }          --->
//                                <---    pair { share, tag }
//   confirm { tag }              --->    (both show the comparison code; the user decides here)
//                                <---    paired { accept }
//
// Both certificates go into the exchange, so a device in the middle ends up with a key that neither side has.

const SID_BYTES = 16;
const SHARE_BYTES = 32;
const TAG_BYTES = 64;

const idBytes = (deviceId: string) => Buffer.from(deviceId, 'hex');
const isBytes = (value: unknown, length: number): value is Uint8Array =>
  value instanceof Uint8Array && value.length === length;

/** Resolves when the other device's user has agreed. */
export async function initiatePairing(
  { store, emit }: LanContext,
  { socket, reader, peer }: Connection<DialledPeer>,
  code: string,
): Promise<void> {
  try {
    if (!peer.pairable) throw new LanError('LAN_NOT_PAIRABLE');
    const [own, other, sid] = [idBytes(store.id), idBytes(peer.id), newSessionId()];
    const run = startCpace({ prs: Buffer.from(code.normalize('NFC')), ci: lvCat(own, other), sid, ad: own });
    writeMessage(socket, { type: 'pair', sid, share: run.share });

    const { share, tag } = await reader.message('pair', STEP_MS);
    const isk = isBytes(share, SHARE_BYTES) ? run.finish(true, share, other) : null;
    if (!isk || !isConfirmed(isk, 'responder', tag)) {
      // The other side counts the failure at once, and has done so by the time the user tries again.
      writeMessage(socket, { type: 'confirm', tag: Buffer.alloc(TAG_BYTES) });
      await reader.message('paired', STEP_MS).catch(() => {});
      throw new LanError('LAN_WRONG_CODE');
    }
    writeMessage(socket, { type: 'confirm', tag: confirmation(isk, 'initiator') });
    emit('lan:pairing', { name: peer.name, sas: shortCode(isk) });

    const { accept } = await reader.message('paired', DECISION_MS);
    if (accept !== true) throw new LanError('LAN_REJECTED');
  } finally {
    emit('lan:pairing', { done: true });
    hangUp(socket);
  }
}

/** Answers whether this device's user agreed. */
export async function answerPairing(
  { store, questions, changed }: LanContext,
  visibility: Visibility,
  { socket, reader, peer }: Connection,
  { sid, share }: LanMessage,
): Promise<boolean> {
  const secret = visibility.requireOpen();
  if (!isBytes(sid, SID_BYTES) || !isBytes(share, SHARE_BYTES)) throw new LanError('LAN_PROTOCOL');
  const [own, other] = [idBytes(store.id), idBytes(peer.id)];
  const run = startCpace({ prs: Buffer.from(secret.value), ci: lvCat(other, own), sid, ad: own });
  const isk = run.finish(false, share, other);
  if (!isk) throw new LanError('LAN_PROTOCOL');

  // The tag tells the initiator whether its guess was right, so from here the attempt counts however it ends.
  const endAttempt = visibility.beginAttempt(secret);
  let isRight = false;
  try {
    writeMessage(socket, { type: 'pair', share: run.share, tag: confirmation(isk, 'responder') });
    isRight = isConfirmed(isk, 'initiator', (await reader.message('confirm', STEP_MS)).tag);
  } finally {
    endAttempt(isRight);
    changed();
  }
  if (!isRight) throw new LanError('LAN_WRONG_CODE');

  const accept = await questions.ask(socket, { kind: 'pair', name: peer.name, sas: shortCode(isk) });
  writeMessage(socket, { type: 'paired', accept });
  return accept;
}
