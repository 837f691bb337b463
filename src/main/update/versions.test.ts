/*
 * Checks the order of versions, the strictness of their grammar and the channels each build reads.
 */
import { expect, it } from 'vitest';
import { channelsFor, compareVersions, isVersion } from './versions';

it('orders releases, pre-releases and their identifiers', () => {
  const ordered = [
    '1.2.3-1',
    '1.2.3-alpha',
    '1.2.3-beta',
    '1.2.3-beta.2',
    '1.2.3-beta.11',
    '1.2.3',
    '1.9.9',
    '1.10.0',
  ];
  // Reversed text order begins with `1.9.9` and ends with `1.10.0`, so the comparator has to move
  // them.
  const shuffled = [...ordered].sort().reverse();
  expect(shuffled.sort(compareVersions)).toEqual(ordered);
  expect(compareVersions('1.2.3', '1.2.3')).toBe(0);
});

// The last text fits the pattern but has 66 characters, two over the limit.
it.each(['01.2.3', '1.2', '1.2.3+build', '1.2.3-', `1.2.3-${'a'.repeat(60)}`])('%s is no version', (text) => {
  expect(isVersion(text)).toBe(false);
});

it('lets only beta builds read the beta channel', () => {
  expect(channelsFor('2.0.0-beta.3')).toEqual(['beta', 'stable']);
  expect(channelsFor('2.0.0')).toEqual(['stable']);
});
