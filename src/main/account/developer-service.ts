/*
 * Shows who makes the program and turns those details into links that can be opened. Asking for
 * the details fetches them, checks their shape and keeps them in the state store with the time;
 * when the server fails, the kept ones are shown and marked offline. Links are made from the kept
 * details without asking the server, so they follow the last good answer.
 */
import { type DeveloperDetails, readDeveloper } from '@qor/core/developer';
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { AboutDeveloper } from '../../shared/records/app';
import type { AppStateStore } from '../database/app-state-store';
import type { AccountClient } from './account-client';

const ZALO_HOST = 'zalo.me';

type ContactKind = 'email' | 'zalo' | 'website';

/** The address that opens a kind of contact, or null when there is none. */
function developerLink({ email, phone, website }: DeveloperDetails, kind: ContactKind): string | null {
  switch (kind) {
    case 'email':
      return email ? `mailto:${email}` : null;
    case 'website':
      return website || null;
    case 'zalo': {
      // The country code goes only from the front and only after all but digits is removed, so
      // "+84 90" gives 090.
      const digits = phone.replace(/\D/g, '').replace(/^84/, '0');
      return digits ? `https://${ZALO_HOST}/${digits}` : null;
    }
    default:
      return null;
  }
}

const DEVELOPER_KEY = 'developer';
const PATH = '/v1/public/developer';

type Published = Omit<AboutDeveloper, 'isOffline'>;

interface Dependencies {
  stateStore: AppStateStore;
  client: AccountClient | null;
  now: () => number;
}

const isAway = (error: unknown) => error instanceof DomainError && error.code.startsWith('ACCOUNT_');

/** Who makes the program: as published, else as last published, else as built in. */
export class DeveloperService {
  readonly #dependencies: Dependencies;

  constructor(dependencies: Dependencies) {
    this.#dependencies = dependencies;
  }

  current(): Published {
    const kept = this.#dependencies.stateStore.get(DEVELOPER_KEY) as Partial<Published> | null;
    // Another version of the program may have kept another shape.
    return {
      developer: readDeveloper(kept?.developer ?? null),
      fetchedAt: typeof kept?.fetchedAt === 'number' ? kept.fetchedAt : null,
    };
  }

  async about(): Promise<AboutDeveloper> {
    const { client, stateStore, now } = this.#dependencies;
    // Without a client nothing was asked, so this does not count as offline.
    if (!client) return { ...this.current(), isOffline: false };
    try {
      const answer = await client.get(PATH);
      // To typeof, null and arrays are objects too, so both are refused by name. Thrown inside the
      // try, this also ends in the kept details.
      if (typeof answer !== 'object' || answer === null || Array.isArray(answer)) {
        throw new DomainError(ErrorCode.ACCOUNT_UNAVAILABLE, 'The account server answered no details');
      }
      // Stored only after the check, so a bad answer cannot replace a good one.
      const published = { developer: readDeveloper(answer), fetchedAt: now() };
      stateStore.set(DEVELOPER_KEY, published);
      return { ...published, isOffline: false };
    } catch (error) {
      // Other errors, such as a failed write to the store, go on to the caller.
      if (isAway(error)) return { ...this.current(), isOffline: true };
      throw error;
    }
  }

  linkFor(kind: ContactKind): string {
    const link = developerLink(this.current().developer, kind);
    if (!link) throw new DomainError(ErrorCode.NOT_FOUND, `No ${kind} to open`);
    return link;
  }
}
