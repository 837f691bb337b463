/*
 * Protects secrets with the data protection functions of Windows and still opens those sealed with
 * an older key. dpapi builds the two opposite converters, which createWindowsSecrets wraps so that
 * text goes in and bytes come out, and back. Only when Windows fails to decrypt does unprotect
 * turn to openSecret, with a store that reads the older key from the Credential Manager.
 */
import koffi from 'koffi';
import type { SecretProtection } from '../../port';
import { openSecret } from '../secret-protection';
import type { Pointer } from './com';

const UI_FORBIDDEN = 1;
const GENERIC_CREDENTIAL = 1;

const DataBlob = koffi.struct({ size: 'uint32', data: 'void *' });
/** Its first members. */
const Credential = koffi.struct({
  flags: 'uint32',
  type: 'uint32',
  targetName: 'str16',
  comment: 'str16',
  lastWritten: 'uint64',
  blobSize: 'uint32',
  blob: 'void *',
});

const LocalFree = koffi.load('kernel32.dll').func('void * __stdcall LocalFree(void *memory)');
const credentials = koffi.load('advapi32.dll');
const CredReadW = credentials.func(
  'int __stdcall CredReadW(str16 targetName, uint32 type, uint32 flags, _Out_ void **credential)',
);
const CredFree = credentials.func('void __stdcall CredFree(void *credential)');

/**
 * Buffer.from copies the decoded bytes, so the result stays valid after the callers free the
 * native memory.
 */
const bytesAt = (address: Pointer, size: number) =>
  Buffer.from(koffi.decode(address, koffi.array('uint8_t', size)));

/** Windows protects data with a key of the current user, which it keeps itself. */
function dpapi(name: 'CryptProtectData' | 'CryptUnprotectData'): (bytes: Uint8Array) => Buffer {
  const convert = koffi
    .load('crypt32.dll')
    .func('__stdcall', name, 'int', [
      koffi.pointer(DataBlob),
      ...['void *', 'void *', 'void *', 'void *', 'uint32'],
      koffi.out(koffi.pointer(DataBlob)),
    ]);
  return (bytes) => {
    const result = { size: 0, data: 0n };
    // UI_FORBIDDEN makes the call fail where Windows would otherwise show a prompt. On success
    // Windows allocates the output and leaves it to the caller to free, hence the finally below,
    // which runs even if copying throws.
    if (!convert({ size: bytes.length, data: bytes }, null, null, null, null, UI_FORBIDDEN, result)) {
      throw new Error(`${name} failed`);
    }
    try {
      return bytesAt(result.data, result.size);
    } finally {
      LocalFree(result.data);
    }
  };
}

/** A password that lies in the Credential Manager. */
function readCredential(targetName: string): string | null {
  const found: [Pointer | null] = [null];
  // Any failure counts as no credential, not just a missing one.
  if (!CredReadW(targetName, GENERIC_CREDENTIAL, 0, found)) return null;
  try {
    const { blob, blobSize } = koffi.decode(found[0], Credential);
    // blobSize counts bytes, not characters: 64 bytes give 32 UTF-16 units.
    return bytesAt(blob, blobSize).toString('utf16le');
  } finally {
    CredFree(found[0]);
  }
}

export function createWindowsSecrets(name: string): SecretProtection {
  const protect = dpapi('CryptProtectData');
  const unprotect = dpapi('CryptUnprotectData');
  /** Earlier versions sealed secrets with a key of their own. */
  const earlierStore = { read: () => readCredential(`device-key.${name}`) };

  /** Windows has its key on the disk before it protects anything with it. */
  function works(): boolean {
    try {
      // The full round trip shows that both directions work for this user; a failure in either
      // throws and counts as not available.
      return unprotect(protect(Buffer.from(name))).toString() === name;
    } catch {
      return false;
    }
  }

  return {
    isAvailable: works,
    isKeySaved: works,
    protect: (text) => protect(Buffer.from(text)),
    unprotect(bytes) {
      try {
        return unprotect(bytes).toString();
      } catch {
        // Damaged bytes end up here too, since a failed decryption doesn't tell them from older
        // secrets.
        return openSecret([earlierStore], bytes);
      }
    },
  };
}
