/**
 * Parses version texts such as `1.2.3` or `1.2.3-beta.4`, orders them and assigns their channels.
 * One parser serves all of it and gives null for other input, which the guard turns into false,
 * the comparison into an exception and the channel choice into `stable`. Check foreign text with
 * the guard before comparing it.
 */
const MAX_LENGTH = 64;
/**
 * Refuses leading zeros, so each number has a single spelling.
 */
const NUMBER = '(?:0|[1-9]\\d*)';
const VERSION = new RegExp(
  `^(${NUMBER})\\.(${NUMBER})\\.(${NUMBER})(?:-([0-9A-Za-z-]+(?:\\.[0-9A-Za-z-]+)*))?$`,
);
const NUMERIC = new RegExp(`^${NUMBER}$`);

export interface Version {
  core: [number, number, number];
  /** The identifiers of a pre-release; none for a release. */
  pre: string[];
}

export type UpdateChannel = 'stable' | 'beta';

function parseVersion(text: unknown): Version | null {
  const match = typeof text === 'string' && text.length <= MAX_LENGTH ? VERSION.exec(text) : null;
  if (!match) return null;
  return {
    core: [Number(match[1]), Number(match[2]), Number(match[3])],
    pre: match[4]?.split('.') ?? [],
  };
}

export const isVersion = (text: unknown): text is string => parseVersion(text) !== null;

type Order = -1 | 0 | 1;

function order<T extends number | string>(left: T, right: T): Order {
  if (left === right) return 0;
  return left < right ? -1 : 1;
}

/**
 * Numeric identifiers compare by value, `2` before `11`, and come before those with letters.
 */
function compareIdentifiers(left: string, right: string): Order {
  const [isLeftNumeric, isRightNumeric] = [NUMERIC.test(left), NUMERIC.test(right)];
  if (isLeftNumeric && isRightNumeric) return order(Number(left), Number(right));
  if (isLeftNumeric !== isRightNumeric) return isLeftNumeric ? -1 : 1;
  return order(left, right);
}

/** A release comes after its own pre-releases. */
export function compareVersions(left: string, right: string): Order {
  const [a, b] = [parseVersion(left), parseVersion(right)];
  if (!a || !b) throw new Error('Not a version');
  // The first difference decides: `1.10.0` against `1.9.9` gives 0, 1, -1, so 1. Equal cores leave
  // undefined.
  const core = a.core.map((number, index) => order(number, b.core[index]!)).find((result) => result !== 0);
  if (core) return core;
  // The sides are swapped because no identifiers ranks highest: `1.2.3` against `1.2.3-beta`
  // becomes order(1, 0), so 1.
  if (a.pre.length === 0 || b.pre.length === 0) return order(b.pre.length, a.pre.length);
  const shorter = Math.min(a.pre.length, b.pre.length);
  for (let index = 0; index < shorter; index++) {
    const result = compareIdentifiers(a.pre[index]!, b.pre[index]!);
    if (result !== 0) return result;
  }
  // All shared identifiers are equal, so the longer list comes later: `beta` before `beta.2`.
  return order(a.pre.length, b.pre.length);
}

export const isNewer = (candidate: string, current: string): boolean =>
  compareVersions(candidate, current) === 1;

export const channelOf = (version: string): UpdateChannel =>
  parseVersion(version)?.pre.length ? 'beta' : 'stable';

export const channelsFor = (version: string): UpdateChannel[] =>
  channelOf(version) === 'beta' ? ['beta', 'stable'] : ['stable'];
