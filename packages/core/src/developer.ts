import * as z from 'zod';
import { readStoredRecord } from './stored-record';
import { trimmedText } from './text-schema';

const PHONE = /^[+\d][\d .-]{5,24}$/;
const HTTPS_ADDRESS = /^https:\/\/\S+$/i;
const TAX_CODE = /^\d{10}(-\d{3})?$/;

/** The publisher hides a line by leaving its text empty. */
const hideable = (max: number, isValid: (value: string) => boolean) =>
  trimmedText(0, max).refine((value) => value === '' || isValid(value));

const contactFields = {
  name: trimmedText(1, 100),
  email: hideable(254, (value) => z.regexes.email.test(value)),
  phone: hideable(25, (value) => PHONE.test(value)),
  website: hideable(200, (value) => HTTPS_ADDRESS.test(value) && URL.canParse(value)),
};
const legalFields = {
  businessName: trimmedText(0, 200),
  taxCode: hideable(14, (value) => TAX_CODE.test(value)),
  address: trimmedText(0, 300),
  registration: trimmedText(0, 300),
};

type Contact = { [Field in keyof typeof contactFields]: string };
type LegalDetails = { [Field in keyof typeof legalFields]: string };

/** Who makes the program; an empty text is a line that isn't shown. */
export type DeveloperDetails = Contact & { legal: LegalDetails };

const CONTACT: Readonly<Contact> = Object.freeze({
  name: 'QOR',
  // No subscriber can have a number that begins with 0 after the country code.
  phone: '+84 000 000 000',
  email: '',
  website: '',
});
const LEGAL: Readonly<LegalDetails> = Object.freeze({
  businessName: '',
  taxCode: '',
  address: '',
  registration: '',
});

/** What is shown until the maker's published details have been read. */
export const DEFAULT_DEVELOPER: Readonly<DeveloperDetails> = Object.freeze({ ...CONTACT, legal: LEGAL });

export function readDeveloper(published: unknown): DeveloperDetails {
  const { legal } = (published ?? {}) as { legal?: unknown };
  return {
    ...readStoredRecord<Contact>(contactFields, CONTACT, published),
    legal: readStoredRecord<LegalDetails>(legalFields, LEGAL, legal),
  };
}

export function hasLegalDetails({ legal }: Pick<DeveloperDetails, 'legal'>): boolean {
  return Object.values(legal).some((line) => line !== '');
}
