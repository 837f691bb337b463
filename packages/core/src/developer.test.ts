/*
 * Checks that published maker details are judged field by field: a value that fails its rule gives
 * way to the default without spoiling its neighbours.
 */
import { expect, it } from 'vitest';
import { DEFAULT_DEVELOPER, hasLegalDetails, readDeveloper } from './developer';

it('checks each published detail on its own', () => {
  // Just the business name survives, trimmed. The phone has four characters where at least six are
  // needed, and the tax code ends in two digits after the dash instead of three.
  const published = {
    name: ' ',
    email: 'not an address',
    phone: '1234',
    website: 'http://example.vn',
    legal: { businessName: ' Công ty A ', taxCode: '0123456789-12', address: 5 },
  };
  const developer = readDeveloper(published);
  expect(developer).toEqual({
    ...DEFAULT_DEVELOPER,
    legal: { ...DEFAULT_DEVELOPER.legal, businessName: 'Công ty A' },
  });
  expect(hasLegalDetails(developer)).toBe(true);
});

it('lets the publisher hide every line but the name', () => {
  // An empty name is too short and falls back to the default, whereas an empty phone is kept as
  // the wish to hide it.
  const hidden = { name: '', email: '', phone: '', website: '', legal: null };
  const developer = readDeveloper(hidden);
  expect(developer).toEqual({ ...DEFAULT_DEVELOPER, phone: '' });
  expect(hasLegalDetails(developer)).toBe(false);
});

it.each([
  ['website', 'https://example.vn/lien-he'],
  ['phone', '+84 28.1234-5678'],
  ['email', 'ho.tro@example.vn'],
])('takes a valid %s', (field, value) => {
  expect(readDeveloper({ [field]: value })).toMatchObject({ [field]: value });
});

it('falls back to the built-in details', () => {
  expect(readDeveloper(null)).toEqual(DEFAULT_DEVELOPER);
  expect(readDeveloper('<html>')).toEqual(DEFAULT_DEVELOPER);
});
