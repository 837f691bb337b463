import type { DeveloperDetails } from '@qor/core/developer';

const ZALO_HOST = 'zalo.me';

export type ContactKind = 'email' | 'zalo' | 'website';

/** The address that opens a kind of contact, or null when there is none. */
export function developerLink({ email, phone, website }: DeveloperDetails, kind: ContactKind): string | null {
  switch (kind) {
    case 'email':
      return email ? `mailto:${email}` : null;
    case 'website':
      return website || null;
    case 'zalo': {
      const digits = phone.replace(/\D/g, '').replace(/^84/, '0');
      return digits ? `https://${ZALO_HOST}/${digits}` : null;
    }
    default:
      return null;
  }
}
