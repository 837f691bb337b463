import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { removeUnfinished } from '../base/atomic-write';
import { Mutex } from '../base/mutex';
import { AttemptLimit } from './attempt-limit';
import { KEYSTORE_VERSION, type Keystore, readKeystore, writeKeystore } from './keystore';
import { createPasswordSlot, openPasswordSlot, SCRYPT_DEFAULTS, type ScryptParams } from './password-key';
import { formatRecoveryKey, parseRecoveryKey } from './recovery-key';
import { createKeySlot, openKeySlot, randomKey } from './sealed-box';
import {
  databaseKeyOf,
  decodeSecrets,
  encodeSecrets,
  fileKeyOf,
  type VaultSecrets,
  wipeSecrets,
} from './vault-keys';

/** No keystore opens any more if these change. */
const DEVICE_AAD = 'qor:device-password:v1';
const RECOVERY_AAD = 'qor:recovery-key-slot:v1';

/** The operating system's store for secrets: only the same user on the same computer gets them back. */
export interface SecureStorage {
  isAvailable(): boolean;
  protect(bytes: Uint8Array): Uint8Array;
  unprotect(bytes: Uint8Array): Uint8Array;
  /** Whether the store has saved its own key, without which nothing it protected opens after a power cut. */
  whenDurable?(): Promise<boolean>;
}

export interface VaultOptions {
  keystorePath: string;
  secureStorage: SecureStorage;
  scryptParams?: ScryptParams;
  now?: () => number;
}

interface Protection {
  vaultId: string;
  recoveryKeyConfirmed: boolean;
  password?: string | undefined;
}

/** Owns the keys of the user's data: sealed in the keystore on this computer, and held in memory while unlocked. */
export class Vault {
  readonly #keystorePath: string;
  readonly #secureStorage: SecureStorage;
  readonly #scryptParams: ScryptParams;
  readonly #attempts: AttemptLimit;
  /** One after another: attempts in flight together must not slip past the limit, nor rewrites past each other. */
  readonly #turns = new Mutex();
  #secrets: VaultSecrets | null = null;

  constructor({ keystorePath, secureStorage, scryptParams = SCRYPT_DEFAULTS, now = Date.now }: VaultOptions) {
    this.#keystorePath = keystorePath;
    this.#secureStorage = secureStorage;
    this.#scryptParams = scryptParams;
    this.#attempts = new AttemptLimit(now);
  }

  get isInitialized(): boolean {
    return existsSync(this.#keystorePath);
  }

  get isUnlocked(): boolean {
    return this.#secrets !== null;
  }

  async hasPassword(): Promise<boolean> {
    return (await this.#read()).hasPassword;
  }

  async isRecoveryKeyConfirmed(): Promise<boolean> {
    return (await this.#read()).recoveryKeyConfirmed;
  }

  /** Makes the keys of a new vault and leaves it locked. */
  async create(): Promise<void> {
    await this.#turns.run(async () => {
      if (this.isInitialized) throw new DomainError(ErrorCode.INVALID_STATE, 'The vault already exists');
      const secrets = { vaultKey: randomKey(), recoveryKey: randomKey() };
      try {
        await this.#protect(secrets, { vaultId: randomUUID(), recoveryKeyConfirmed: false });
      } finally {
        wipeSecrets(secrets);
      }
    });
  }

  /** Protects the keys of a restored vault on this computer. */
  async adopt(secrets: VaultSecrets, vaultId: string, recoveryKeyConfirmed = true): Promise<void> {
    await this.#turns.run(() => this.#protect(secrets, { vaultId, recoveryKeyConfirmed }));
  }

  /** What a killed write of the keystore left may open without the password. */
  async removeUnfinished(): Promise<void> {
    if (!this.isInitialized) return;
    // Beside a keystore that is damaged, it may be the only one that opens.
    await this.#read();
    await removeUnfinished(this.#keystorePath);
  }

  async unlock(password?: string): Promise<void> {
    await this.#turns.run(async () => this.#hold(await this.#open(await this.#read(), password)));
  }

  async verifyPassword(password?: string): Promise<void> {
    await this.#turns.run(async () => wipeSecrets(await this.#open(await this.#read(), password)));
  }

  /** For when this computer cannot open the device slot any more, or the password is forgotten. */
  async recover(recoveryKeyText: string, newPassword?: string): Promise<void> {
    await this.#turns.run(async () => {
      const { vaultId, recoverySlot } = await this.#read();
      const recoveryKey = parseRecoveryKey(recoveryKeyText);
      const secrets = { vaultKey: openRecoverySlot(recoverySlot, recoveryKey), recoveryKey };
      try {
        await this.#protect(secrets, { vaultId, recoveryKeyConfirmed: true, password: newPassword });
      } catch (error) {
        wipeSecrets(secrets);
        throw error;
      }
      this.#hold(secrets);
      this.#attempts.reset();
    });
  }

  /** An absent or empty new password leaves the vault without one. */
  async setPassword(currentPassword?: string, newPassword?: string): Promise<void> {
    await this.#turns.run(async () => {
      const keystore = await this.#read();
      const secrets = await this.#open(keystore, currentPassword);
      try {
        await this.#protect(secrets, { ...keystore, password: newPassword });
      } finally {
        wipeSecrets(secrets);
      }
    });
  }

  async removePassword(currentPassword?: string): Promise<void> {
    await this.setPassword(currentPassword);
  }

  async revealRecoveryKey(password?: string): Promise<string> {
    return this.#turns.run(async () => {
      const secrets = await this.#open(await this.#read(), password);
      try {
        return formatRecoveryKey(secrets.recoveryKey);
      } finally {
        wipeSecrets(secrets);
      }
    });
  }

  async confirmRecoveryKey(): Promise<void> {
    await this.#turns.run(async () => {
      await writeKeystore(this.#keystorePath, { ...(await this.#read()), recoveryKeyConfirmed: true });
    });
  }

  async vaultId(): Promise<string> {
    return (await this.#read()).vaultId;
  }

  /** Copies for a backup, which overwrites them when it is written. */
  exportSecrets(): VaultSecrets {
    const { vaultKey, recoveryKey } = this.#held();
    return { vaultKey: Buffer.from(vaultKey), recoveryKey: Buffer.from(recoveryKey) };
  }

  databaseKey(): Buffer {
    return databaseKeyOf(this.#held().vaultKey);
  }

  fileKey(): Buffer {
    return fileKeyOf(this.#held().vaultKey);
  }

  lockKeys(): void {
    if (this.#secrets) wipeSecrets(this.#secrets);
    this.#secrets = null;
  }

  #read(): Promise<Keystore> {
    return readKeystore(this.#keystorePath);
  }

  #held(): VaultSecrets {
    if (!this.#secrets) throw new DomainError(ErrorCode.LOCKED, 'The vault is locked');
    return this.#secrets;
  }

  #hold(secrets: VaultSecrets): void {
    this.lockKeys();
    this.#secrets = secrets;
  }

  async #protect(
    secrets: VaultSecrets,
    { vaultId, recoveryKeyConfirmed, password }: Protection,
  ): Promise<void> {
    if (!this.#secureStorage.isAvailable()) {
      throw new DomainError(ErrorCode.INVALID_STATE, 'OS secure storage is not available');
    }
    const content = encodeSecrets(secrets);
    try {
      const inner = password
        ? Buffer.from(
            JSON.stringify(await createPasswordSlot(password, content, DEVICE_AAD, this.#scryptParams)),
          )
        : content;
      await writeKeystore(this.#keystorePath, {
        version: KEYSTORE_VERSION,
        vaultId,
        hasPassword: Boolean(password),
        recoveryKeyConfirmed,
        deviceSlot: Buffer.from(this.#secureStorage.protect(inner)).toString('base64'),
        recoverySlot: createKeySlot(secrets.recoveryKey, secrets.vaultKey, RECOVERY_AAD),
      });
    } finally {
      content.fill(0);
    }
  }

  async #open({ deviceSlot, hasPassword }: Keystore, password = ''): Promise<VaultSecrets> {
    const inner = this.#unprotect(deviceSlot);
    try {
      if (!hasPassword) return decodeSecrets(inner);
      this.#attempts.check();
      const secrets = await openWithPassword(inner, password);
      if (!secrets) {
        this.#attempts.countFailure();
        throw wrongSecret();
      }
      this.#attempts.reset();
      return secrets;
    } finally {
      inner.fill(0);
    }
  }

  #unprotect(deviceSlot: string): Buffer {
    try {
      return Buffer.from(this.#secureStorage.unprotect(Buffer.from(deviceSlot, 'base64')));
    } catch {
      throw new DomainError(ErrorCode.INVALID_STATE, 'The recovery key is required on this device');
    }
  }
}

async function openWithPassword(inner: Buffer, password: string): Promise<VaultSecrets | null> {
  try {
    const content = await openPasswordSlot(JSON.parse(inner.toString()), password, DEVICE_AAD);
    try {
      return decodeSecrets(content);
    } finally {
      content.fill(0);
    }
  } catch {
    return null;
  }
}

function openRecoverySlot(slot: Keystore['recoverySlot'], recoveryKey: Buffer): Buffer {
  try {
    return openKeySlot(slot, recoveryKey, RECOVERY_AAD);
  } catch {
    throw wrongSecret();
  }
}

function wrongSecret(): DomainError {
  return new DomainError(ErrorCode.WRONG_SECRET, 'The password or recovery key is incorrect');
}
