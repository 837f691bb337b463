/*
 * Makes, reads and opens the unencrypted header that stands before the body of a backup. A fresh
 * random key encrypts the body, and the header carries it sealed in one slot for the recovery key
 * and, if wanted, another for a passphrase. Reading therefore takes two steps: the header is
 * parsed without a secret, then a secret opens a slot and gives the key. The exact header bytes
 * travel along, because the body is bound to them.
 */
import { type FileHandle, open } from 'node:fs/promises';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { z } from 'zod';
import { createPasswordSlot, openPasswordSlot, type ScryptParams } from '../security/password-key';
import { createKeySlot, openKeySlot, randomKey } from '../security/sealed-box';
import { asBackupError, backupInvalid, backupTooNew } from './backup-errors';

const MAGIC = Buffer.from('QORBAK1\n');
/**
 * The magic has 8 bytes and the length 4, so a header of 300 bytes fills bytes 12 to 311 and the
 * body starts at 312.
 */
const PREFIX_BYTES = MAGIC.length + 4;
const MAX_HEADER_BYTES = 65_536;
const FORMAT_VERSION = 1;
const WORKSPACE_FORMAT_VERSION = 2;
export const WORKSPACE_KIND = 'workspace';
/** No backup opens any more if this changes. */
const SLOT_AAD = 'qor:backup-slot:v1';

interface BackupMetadata {
  createdAt: number;
  appVersion: string;
  schemaVersion: number;
  /** Absent in a backup of the whole vault. */
  kind?: typeof WORKSPACE_KIND | undefined;
}

const slot = { salt: z.string(), box: z.string() };

/**
 * The last check ties the version to the kind: 2 goes with a workspace, 1 with no kind. A header
 * that names a workspace but says version 1 is refused.
 */
const headerSchema = z
  .object({
    createdAt: z.number(),
    appVersion: z.string(),
    schemaVersion: z.number(),
    kind: z.literal(WORKSPACE_KIND).optional(),
    formatVersion: z.number(),
    slots: z.object({
      recovery: z.object({ kdf: z.literal('hkdf-sha256'), ...slot }),
      passphrase: z
        .object({ kdf: z.literal('scrypt'), N: z.number(), r: z.number(), p: z.number(), ...slot })
        .optional(),
    }),
  })
  .refine(({ kind, formatVersion }) => formatVersion === formatVersionOf(kind));

/** Readable without any key, and proven to be genuine only once the body was decrypted. */
export type BackupHeader = z.infer<typeof headerSchema>;

export interface BackupHeaderOptions {
  metadata: BackupMetadata;
  recoveryKey: Uint8Array;
  passphrase?: string | undefined;
  scryptParams?: ScryptParams | undefined;
}

export interface NewBackupHeader {
  headerBytes: Buffer;
  /** Made for this backup alone; whoever writes it overwrites the key afterwards. */
  backupKey: Buffer;
}

export async function createBackupHeader({
  metadata,
  recoveryKey,
  passphrase,
  scryptParams,
}: BackupHeaderOptions): Promise<NewBackupHeader> {
  // Picked one by one, so that other properties of the object passed in do not end up in the
  // readable header.
  const { createdAt, appVersion, schemaVersion, kind } = metadata;
  // The same key goes into both slots, so either secret alone opens the whole backup.
  const backupKey = randomKey();
  const header: BackupHeader = {
    createdAt,
    appVersion,
    schemaVersion,
    ...(kind && { kind }),
    formatVersion: formatVersionOf(kind),
    slots: {
      recovery: createKeySlot(recoveryKey, backupKey, SLOT_AAD),
      ...(passphrase && {
        passphrase: await createPasswordSlot(passphrase, backupKey, SLOT_AAD, scryptParams),
      }),
    },
  };
  // Serialized once and handed on as bytes: writing the JSON anew could change them, and the body
  // would no longer open.
  return { headerBytes: Buffer.from(JSON.stringify(header)), backupKey };
}

/** What stands before the encrypted body. */
export function encodeHeader(headerBytes: Uint8Array): Buffer {
  const length = Buffer.alloc(4);
  length.writeUInt32BE(headerBytes.length);
  return Buffer.concat([MAGIC, length, headerBytes]);
}

/**
 * Has to agree with the length of what encodeHeader returns, or decryption starts at the wrong
 * byte.
 */
export function bodyStart(headerBytes: Uint8Array): number {
  return PREFIX_BYTES + headerBytes.length;
}

export async function readBackupHeader(
  filePath: string,
): Promise<{ header: BackupHeader; headerBytes: Buffer }> {
  const file = await open(filePath, 'r');
  try {
    const prefix = await readExactly(file, PREFIX_BYTES, 0);
    const length = prefix.readUInt32BE(MAGIC.length);
    // The length is judged before a buffer of that size is allocated.
    if (!prefix.subarray(0, MAGIC.length).equals(MAGIC) || length > MAX_HEADER_BYTES) throw backupInvalid();
    const headerBytes = await readExactly(file, length, PREFIX_BYTES);
    return { header: parseHeader(headerBytes), headerBytes };
  } catch (error) {
    // Failures of JSON or of the schema become BACKUP_INVALID here, while a backup that is too new
    // and errors of the disk keep their own codes.
    throw asBackupError(error);
  } finally {
    await file.close();
  }
}

/** A given recovery key is used alone, so that a typing error in it shows. */
export async function openBackupKey(
  { slots }: BackupHeader,
  { recoveryKey, passphrase }: { recoveryKey?: Uint8Array | undefined; passphrase?: string | undefined },
): Promise<Buffer> {
  try {
    if (recoveryKey) return openKeySlot(slots.recovery, recoveryKey, SLOT_AAD);
    if (passphrase && slots.passphrase) {
      // The await matters: without it a rejected promise would leave the function past this catch.
      return await openPasswordSlot(slots.passphrase, passphrase, SLOT_AAD);
    }
  } catch {
    // Told below, like a key for which there is no slot.
  }
  // Reached when a slot does not open, when no secret was given, and when a passphrase was given
  // but the backup has no slot for one.
  throw new DomainError(ErrorCode.WRONG_SECRET, 'The recovery key or passphrase is incorrect');
}

function parseHeader(headerBytes: Buffer): BackupHeader {
  // JSON such as null makes the next access throw, which readBackupHeader reports as an invalid
  // backup.
  const header = JSON.parse(headerBytes.toString());
  // Tested first: a later format may hold anything else.
  if (header.formatVersion > WORKSPACE_FORMAT_VERSION) throw backupTooNew();
  return headerSchema.parse(header);
}

function formatVersionOf(kind: BackupMetadata['kind']): number {
  return kind === WORKSPACE_KIND ? WORKSPACE_FORMAT_VERSION : FORMAT_VERSION;
}

async function readExactly(file: FileHandle, size: number, position: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(size), 0, size, position);
  // At the end of the file fewer bytes arrive, and the rest of the buffer would be zeros that look
  // like data.
  if (bytesRead < size) throw backupInvalid();
  return buffer;
}
