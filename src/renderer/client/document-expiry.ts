/*
 * Tells whether a document has expired or soon will; today and the thirtieth day ahead both give
 * `soon`.
 */
import { addDays } from '@qor/core/dates';

const EXPIRES_SOON_DAYS = 30;

export function expiryState(
  document: { expiresOn: string | null },
  today: string,
): 'expired' | 'soon' | null {
  const { expiresOn } = document;
  if (!expiresOn) return null;
  if (expiresOn < today) return 'expired';
  return expiresOn <= addDays(today, EXPIRES_SOON_DAYS) ? 'soon' : null;
}
