/*
 * Checks that the profile starts with the defaults and that patches add up: the phone number given
 * second must not wipe the name given first, and lines that were never given keep their defaults.
 */
import { DEFAULT_PROFILE } from '@qor/core/account';
import { expect, it } from 'vitest';
import { AppStateStore } from '../../database/app-state-store';
import { openTestDatabase } from '../../database/test-database';
import { AccountService } from './account-service';

it('changes only the given lines of the profile', () => {
  const account = new AccountService({ stateStore: new AppStateStore(openTestDatabase()) });
  expect(account.get()).toEqual({ profile: DEFAULT_PROFILE });
  account.updateProfile({ displayName: 'Trần Thị Lan' });
  account.updateProfile({ phone: '0900' });
  expect(account.get().profile).toEqual({ ...DEFAULT_PROFILE, displayName: 'Trần Thị Lan', phone: '0900' });
});
