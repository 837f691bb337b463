import { readFile } from 'node:fs/promises';
import { hostname } from 'node:os';
import type { PairedDeviceRecord } from '../../shared/records/lan';
import { writeAtomically } from '../base/atomic-write';
import { fileErrorCode } from '../base/file-errors';
import { Mutex } from '../base/mutex';
import type { SecureStorage } from '../security/vault';
import { type Credentials, createIdentity, fingerprintOf } from './certificate';
import { LanError } from './lan-errors';

export const MAX_NAME = 60;
const MAX_DEVICES = 50;

/** What a device says of itself in greetings and to searches. */
export interface SelfDescription {
  id: string;
  name: string;
  port: number;
}

export interface PairedDevice extends Omit<PairedDeviceRecord, 'isLinked' | 'syncedAt' | 'problem'> {
  /** False once it has removed this device. */
  trustsUs?: boolean;
}

/** Another device where it was met. Its id is the fingerprint of its certificate; the name is only what it says. */
export type Peer = Pick<PairedDevice, 'id' | 'name' | 'address' | 'port' | 'trustsUs'>;

interface LanIdentity extends Credentials {
  version: 1;
  name: string;
  receive: boolean;
  devices: PairedDevice[];
}

interface LanStoreOptions {
  file: string;
  secureStorage: SecureStorage;
  now(): number;
}

export const isDeviceId = (id: unknown): id is string => typeof id === 'string' && /^[\da-f]{64}$/.test(id);

/**
 * Who this device is and which others it trusts. The file lies outside the vault and only this user of this computer
 * can unseal it, so that a restored copy of the data is never taken for this device.
 */
export class LanStore {
  id = '';
  readonly #options: LanStoreOptions;
  readonly #saves = new Mutex();
  #identity!: LanIdentity;

  constructor(options: LanStoreOptions) {
    this.#options = options;
  }

  async load(): Promise<this> {
    if (!this.#options.secureStorage.isAvailable()) throw new LanError('LAN_UNAVAILABLE');
    const stored = await this.#read();
    this.#identity = stored ?? {
      version: 1,
      ...createIdentity(this.#options.now()),
      name: hostname().slice(0, MAX_NAME) || 'QOR',
      receive: true,
      devices: [],
    };
    if (!stored) await this.#save();
    this.id = fingerprintOf(this.#identity.cert);
    return this;
  }

  get credentials(): Credentials {
    return { key: this.#identity.key, cert: this.#identity.cert };
  }

  get name(): string {
    return this.#identity.name;
  }

  /** Whether workspaces that paired devices send are accepted. */
  get receive(): boolean {
    return this.#identity.receive;
  }

  get devices(): PairedDevice[] {
    return this.#identity.devices.map((device) => ({ ...device }));
  }

  find(id: string): PairedDevice | null {
    return this.devices.find((device) => device.id === id) ?? null;
  }

  update(patch: Partial<Pick<LanIdentity, 'name' | 'receive' | 'devices'>>): Promise<void> {
    Object.assign(this.#identity, patch);
    return this.#save();
  }

  /** Notes where a paired device was seen. A device that is not paired is added only with `isNew`. */
  async remember({ id, name, address, port, trustsUs }: Peer, { isNew = false } = {}): Promise<void> {
    const known = this.find(id);
    if (!known && !isNew) return;
    const others = this.#others(id);
    if (!known && others.length >= MAX_DEVICES) throw new LanError('LAN_TOO_MANY');
    const now = this.#options.now();
    const device = {
      ...{ id, name, address, port, pairedAt: known?.pairedAt ?? now, seenAt: now },
      trustsUs: isNew || (trustsUs ?? known?.trustsUs ?? true),
    };
    await this.update({ devices: [...others, device] });
  }

  forget(id: string): Promise<void> {
    return this.update({ devices: this.#others(id) });
  }

  #others(id: string): PairedDevice[] {
    return this.#identity.devices.filter((device) => device.id !== id);
  }

  async #read(): Promise<LanIdentity | null> {
    const { file, secureStorage } = this.#options;
    try {
      return JSON.parse(Buffer.from(secureStorage.unprotect(await readFile(file))).toString()) as LanIdentity;
    } catch (error) {
      // A file that a virus scanner holds for a moment must not cost every pairing.
      if (fileErrorCode(error) === 'EBUSY') throw error;
      return null;
    }
  }

  #save(): Promise<void> {
    const { file, secureStorage } = this.#options;
    return this.#saves.run(async () => {
      await writeAtomically(file, [secureStorage.protect(Buffer.from(JSON.stringify(this.#identity)))]);
    });
  }
}
