import { type Profile, type ProfilePatch, readProfile } from '@qor/core/account';
import type { AppStateStore } from '../../database/app-state-store';

const STATE_KEY = 'profile';

/** The profile of the person who uses this computer; documents and reports are filled with it. */
export class AccountService {
  readonly #stateStore: AppStateStore;

  constructor({ stateStore }: { stateStore: AppStateStore }) {
    this.#stateStore = stateStore;
  }

  get(): { profile: Profile } {
    return { profile: readProfile(this.#stateStore.get(STATE_KEY)) };
  }

  updateProfile(patch: ProfilePatch): void {
    this.#stateStore.set(STATE_KEY, readProfile({ ...this.get().profile, ...patch }));
  }
}
