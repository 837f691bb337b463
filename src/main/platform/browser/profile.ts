import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Offers that a browser makes by itself and that no flag turns off. */
const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  browser: { enable_spellchecking: false },
  credentials_enable_service: false,
  // Takes the offer to import passwords out of a field's menu.
  password_manager: { password_manager_blocklist: ['*'] },
  payments: { can_make_payment_enabled: false },
  profile: { password_manager_enabled: false, password_manager_leak_detection: false },
  translate: { enabled: false },
};

/** The window keeps nothing in its profile, so every start may set the preferences anew. */
export function prepareProfile(folder: string): void {
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 });
  writeFileSync(join(folder, 'Default', 'Preferences'), JSON.stringify(PREFERENCES));
}
