/*
 * Moves a workspace between two paired devices, with one half for each side of the exchange. The
 * sending half connects twice, first to learn whether the other device is there and still trusts
 * this one, then with the finished backup. The receiving half refuses what it can't take before it
 * asks the user, streams the data to a temporary file while counting and hashing it, and reports
 * success only after the import. Each half deletes its own temporary file however the transfer
 * ends.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, rm, stat, statfs, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { ValidPayload } from '../../shared/ipc-contract';
import type { BackupResult, WorkspaceImportResult } from '../../shared/records/backups';
import type { SentWorkspace } from '../../shared/records/lan';
import { type Connection, type DialledPeer, hangUp } from './connections';
import { type FrameReader, type LanMessage, MAX_DATA, writeData, writeMessage } from './frames';
import type { PairedDevice } from './identity';
import type { LanContext } from './lan-context';
import { LanError } from './lan-errors';
import { LAN_PORT } from './ports';
import { DECISION_MS } from './questions';

// A copy of one workspace goes to a paired device as a backup file, under a passphrase made for this one transfer:
// "offer", "answer", the file in data frames, "end" with its digest, and "done" once the workspace was added.

const MAX_TRANSFER = 4 * 1024 ** 3;
/** The file, what is unpacked from it, and a little more. */
const FREE_MARGIN = 2.2;
/**
 * Limits a single step, not the whole transfer: the sender's socket may be idle this long, and the
 * receiver waits this long for each frame.
 */
const TRANSFER_STEP_MS = 60_000;
/**
 * The receiver imports before it sends "done", so the sender has to wait far longer here than for
 * a frame.
 */
const IMPORT_MS = 10 * TRANSFER_STEP_MS;
/**
 * Counted in characters. The 24 random bytes of a sender become 32 characters in base64url, well
 * above this.
 */
const MIN_PASSPHRASE = 16;
const MAX_SHOWN_NAME = 80;

export interface TransferParts {
  paths: { temp: string };
  backup: {
    writeWorkspace(path: string, options: { workspaceId: string; passphrase: string }): Promise<BackupResult>;
  };
  importBackup(path: string, passphrase: string): Promise<WorkspaceImportResult>;
  nameOf(workspaceId: string): string;
}

interface Offer {
  workspaceName: string;
  sizeBytes: number;
  passphrase: string;
}

export async function sendWorkspace(
  lan: LanContext,
  { paths, backup, nameOf }: TransferParts,
  { deviceId, workspaceId }: ValidPayload<'lan', 'sendWorkspace'>,
): Promise<SentWorkspace> {
  const device = lan.store.find(deviceId);
  if (!device) throw new LanError('LAN_NOT_TRUSTED');
  const path = join(paths.temp, `lan-out-${randomUUID()}.qorbackup`);
  try {
    // The receiver would not wait while a large backup is written, so this first visit only asks whether it is there.
    hangUp((await connectTo(lan, device)).socket);
    await mkdir(paths.temp, { recursive: true });
    const passphrase = randomBytes(24).toString('base64url');
    const { missingFiles } = await backup.writeWorkspace(path, { workspaceId, passphrase });
    const offer = { workspaceName: nameOf(workspaceId), sizeBytes: (await stat(path)).size, passphrase };
    const isAccepted = await offerFile(lan, await connectTo(lan, device), offer, path);
    // The count is left out when the offer was declined or nothing is missing, since spreading
    // false adds no field.
    return { isAccepted, ...(isAccepted && missingFiles > 0 && { missingFiles }) };
  } finally {
    // With force, a file that was never written is no error, so an earlier failure isn't replaced
    // by one from here.
    await rm(path, { force: true });
    // Sent after failures and refusals too, so that a progress display can always end.
    lan.emit('lan:progress', { done: true });
  }
}

/**
 * Gives a connection only if the device at the stored address has the expected id and trusts this
 * one. An address can pass to another device, which must not get the offer with its passphrase. On
 * a mismatch the socket is closed here, because the caller never receives it.
 */
async function connectTo(
  lan: LanContext,
  { id, address, port }: PairedDevice,
): Promise<Connection<DialledPeer>> {
  const connection = await lan.connections.connect(address, port ?? LAN_PORT);
  const { socket, peer } = connection;
  if (peer.id === id && peer.trustsUs) return connection;
  hangUp(socket);
  throw new LanError(peer.id === id ? 'LAN_NOT_TRUSTED' : 'LAN_CHANGED_DEVICE');
}

async function offerFile(
  lan: LanContext,
  connection: Connection,
  offer: Offer,
  path: string,
): Promise<boolean> {
  const { socket, reader, peer } = connection;
  try {
    writeMessage(socket, { type: 'offer', ...offer });
    // Anything but a literal true counts as a refusal, which is a normal result and not an error.
    if ((await reader.message('answer', DECISION_MS)).accept !== true) return false;
    await sendFile(lan, connection, path, offer.sizeBytes);
    await reader.message('done', IMPORT_MS);
    await lan.seen(peer);
    return true;
  } finally {
    hangUp(socket);
  }
}

async function sendFile({ emit }: LanContext, { socket, reader }: Connection, path: string, size: number) {
  const digest = createHash('sha256');
  let sent = 0;
  // Starts undefined rather than 0, so that a first value of 0 percent is shown as well.
  let shown: number | undefined;
  // Unlike a read, a write has no time limit of its own.
  socket.setTimeout(TRANSFER_STEP_MS, () => socket.destroy());
  // Pieces are read no larger than MAX_DATA, so each goes out in one call of writeData.
  for await (const piece of createReadStream(path, { highWaterMark: MAX_DATA }) as AsyncIterable<Buffer>) {
    digest.update(piece);
    await writeData(socket, piece).catch(async (error) => {
      // A receiver that gave up has said why, and this read fails with that.
      await reader.message('done', 0);
      throw error;
    });
    sent += piece.length;
    // Rounded down, so an event goes out only when the whole number changes: 500 of 800 bytes give
    // 62, and 503 still give 62 and emit nothing.
    const percent = Math.floor((100 * sent) / size);
    if (percent !== shown) emit('lan:progress', { percent });
    shown = percent;
  }
  // Turns the idle limit off. Otherwise the quiet minutes of the receiver's import would destroy
  // the socket before "done" arrives.
  socket.setTimeout(0);
  writeMessage(socket, { type: 'end', sha256: digest.digest('hex') });
}

export async function receiveWorkspace(
  { store, questions, emit }: LanContext,
  { paths, importBackup }: TransferParts,
  { socket, reader, peer }: Connection,
  message: LanMessage,
): Promise<void> {
  if (!store.find(peer.id)) throw new LanError('LAN_NOT_TRUSTED');
  if (!store.receive) throw new LanError('LAN_NOT_RECEIVING');
  const { workspaceName, sizeBytes, passphrase } = readOffer(message);
  await mkdir(paths.temp, { recursive: true });
  const disk = await statfs(paths.temp);
  // An offer of 1,000,000,000 bytes needs 2,200,000,000 free. This comes before the question, so
  // the user isn't asked about a copy that can't fit.
  if (disk.bavail * disk.bsize < FREE_MARGIN * sizeBytes)
    throw new DomainError(ErrorCode.DISK_FULL, 'Disk full');

  const accept = await questions.ask(socket, { kind: 'offer', name: peer.name, workspaceName, sizeBytes });
  writeMessage(socket, { type: 'answer', accept });
  if (!accept) return;

  const path = join(paths.temp, `lan-${randomUUID()}.qorbackup`);
  try {
    // If the generator throws, the write fails with it, and an incomplete or altered file never
    // reaches the import.
    await writeFile(path, arrivingFile(reader, sizeBytes), { mode: 0o600 });
    const { workspaceId, damagedFiles } = await importBackup(path, passphrase);
    writeMessage(socket, { type: 'done' });
    emit('data:changed', undefined);
    const received = { name: peer.name, workspaceName, workspaceId };
    emit('lan:received', { ...received, ...(damagedFiles > 0 && { damagedFiles }) });
  } finally {
    await rm(path, { force: true });
  }
}

function readOffer({ workspaceName, sizeBytes, passphrase }: LanMessage): Offer {
  const hasTexts = typeof workspaceName === 'string' && typeof passphrase === 'string';
  // The safe integer check also refuses NaN, infinity and fractions, which would upset the disk
  // check and the byte count.
  const hasSize = typeof sizeBytes === 'number' && Number.isSafeInteger(sizeBytes) && sizeBytes > 0;
  if (!hasTexts || !hasSize || passphrase.length < MIN_PASSPHRASE) throw new LanError('LAN_PROTOCOL');
  if (sizeBytes > MAX_TRANSFER) throw new LanError('LAN_TOO_LARGE');
  return { workspaceName: workspaceName.slice(0, MAX_SHOWN_NAME), sizeBytes, passphrase };
}

/** Ends without a failure only when size and digest are those that the sender gave. */
async function* arrivingFile(
  reader: FrameReader,
  sizeBytes: number,
): AsyncGenerator<Buffer, void, undefined> {
  const digest = createHash('sha256');
  for (let bytesLeft = sizeBytes; ; ) {
    const { message, data } = await reader.next(TRANSFER_STEP_MS);
    // The digest can be finished only once, so it is computed last, when "end" has come and no
    // bytes are left. If it differs, the next line throws because this frame has no data.
    if (message?.type === 'end' && bytesLeft === 0 && message.sha256 === digest.digest('hex')) return;
    // For an offer of 10 bytes, pieces of 6 and 4 leave 0, while a 5 after the 6 is refused before
    // it is written.
    if (!data || data.length > bytesLeft) throw new LanError('LAN_PROTOCOL');
    bytesLeft -= data.length;
    digest.update(data);
    yield data;
  }
}
