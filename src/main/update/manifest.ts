/*
 * Turns the text that an update server sent into a checked manifest, or throws. The envelope is
 * measured and parsed first, then its signature is verified against the given keys, and only then
 * is the signed text inside parsed and held against a schema for the expected platform, arch and
 * channel. A refused manifest gives the same UPDATE_INVALID error whatever the step; the reason in
 * its details tells which one it was.
 */
import { createHash, createPublicKey, verify } from 'node:crypto';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';
import { isVersion, type UpdateChannel } from './versions';

const PRODUCT = 'app.qor.desktop';
const FORMAT = 1;
const MAX_MANIFEST_BYTES = 65_536;
const MAX_INSTALLER_BYTES = 1024 ** 3;
const KEY_BYTES = 32;
const KEY_ID_LENGTH = 16;
const SIGNATURE_BYTES = 64;
/** What stands before the 32 bytes of an Ed25519 key in the form that the platform reads. */
const KEY_HEADER = Buffer.from('302a300506032b6570032100', 'hex');

export const MANIFEST_PATHS: Readonly<Record<UpdateChannel, string>> = Object.freeze({
  stable: 'stable/latest.yml',
  beta: 'beta/beta.yml',
});

interface ManifestEnvelope {
  keyId: string;
  signature: string;
  /**
   * JSON kept as a string, because the signature covers its exact bytes; parsing and writing it
   * again could change them.
   */
  signed: string;
}

export interface Expected {
  platform: string;
  arch: string;
  channel: UpdateChannel;
}

export interface UpdateManifest {
  version: string;
  channel: UpdateChannel;
  releasedAt: string;
  /** The share of installations, in percent, that are offered this version. */
  rollout: number;
  notes: string[];
  file: { name: string; size: number; sha512: string };
}

/**
 * The never type lets the compiler narrow after a call, so a key that was looked up counts as
 * found from there on.
 */
function refuse(reason: string): never {
  throw new DomainError(ErrorCode.UPDATE_INVALID, 'The update is not valid', { reason });
}

/**
 * Keeps 16 hex digits, which is 8 bytes of the hash. The id only selects a key; the signature
 * check decides.
 */
export function keyIdOf(publicKey: Uint8Array): string {
  return createHash('sha256').update(publicKey).digest('hex').slice(0, KEY_ID_LENGTH);
}

/**
 * Keys may be parted by white space or commas, and blank text gives an empty list. Buffer.from
 * skips characters that are not base64 instead of throwing, so the length check is what catches a
 * mangled key.
 */
export function decodePublicKeys(keys: string): Buffer[] {
  return keys
    .split(/[\s,]+/)
    .filter(Boolean)
    .map((key) => {
      const bytes = Buffer.from(key, 'base64');
      if (bytes.length !== KEY_BYTES) throw new Error('An update key is not 32 bytes of base64');
      return bytes;
    });
}

function verifySignature(
  { keyId, signature, signed }: ManifestEnvelope,
  publicKeys: readonly Uint8Array[],
): void {
  const publicKey = publicKeys.find((key) => keyIdOf(key) === keyId);
  if (!publicKey) refuse('unknown-key');
  // String() keeps a missing signature from throwing here; it decodes to a few bytes and fails on
  // its length.
  const bytes = Buffer.from(String(signature), 'base64');
  if (bytes.length !== SIGNATURE_BYTES) refuse('signature');
  let isValid = false;
  try {
    const key = createPublicKey({
      key: Buffer.concat([KEY_HEADER, publicKey]),
      format: 'der',
      type: 'spki',
    });
    // Ed25519 has its own hashing built in, hence null in place of a digest name.
    isValid = verify(null, Buffer.from(signed), key, bytes);
  } catch {
    // A key that the platform cannot read verifies nothing.
  }
  if (!isValid) refuse('signature');
}

/**
 * Built for one target, so a correctly signed manifest for another platform, arch or channel is
 * still refused. The file name becomes part of a path and of an address, which is why its pattern
 * allows no slash.
 */
const contentSchema = ({ platform, arch, channel }: Expected) =>
  z.object({
    product: z.literal(PRODUCT),
    platform: z.literal(platform),
    arch: z.literal(arch),
    channel: z.literal(channel),
    version: z.string().refine(isVersion),
    releasedAt: text(1, 40).refine((value) => !Number.isNaN(Date.parse(value))),
    rollout: z.int().min(0).max(100),
    notes: z.array(text(1, 300)).max(20),
    file: z.object({
      name: z.string().regex(/^QOR-[0-9A-Za-z.-]{1,64}-setup\.exe$/),
      size: z.int().min(1).max(MAX_INSTALLER_BYTES),
      sha512: z.string().regex(/^[0-9A-Za-z+/]{86}==$/),
    }),
  });

function checkManifest(manifest: unknown, expected: Expected): UpdateManifest {
  const { success, data } = contentSchema(expected).safeParse(manifest);
  if (!success) refuse('content');
  const { version, releasedAt, rollout, notes, file } = data;
  return { version, channel: expected.channel, releasedAt, rollout, notes, file };
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return refuse('json');
  }
}

/** Nothing of a manifest counts before its signature does. */
export function readManifest(
  manifest: string,
  { publicKeys, expected }: { publicKeys: readonly Uint8Array[]; expected: Expected },
): UpdateManifest {
  if (typeof manifest !== 'string' || Buffer.byteLength(manifest) > MAX_MANIFEST_BYTES) refuse('size');
  const envelope = parse(manifest) as (ManifestEnvelope & { format: unknown }) | null;
  // The optional chaining covers the text null, which is valid JSON but has no fields.
  if (envelope?.format !== FORMAT || typeof envelope.signed !== 'string') refuse('format');
  verifySignature(envelope, publicKeys);
  return checkManifest(parse(envelope.signed), expected);
}
