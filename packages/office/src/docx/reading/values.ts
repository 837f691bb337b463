import { clamp } from '@qor/core/numbers';
import { attribute, first, type XmlElement } from '../../xml';
import { TWIPS } from '../markup';

export type Node = XmlElement | null | undefined;

/** In points: seven metres. Nothing on paper is longer, and sums of such lengths stay ordinary numbers. */
const MAX_LENGTH = 20_000;
/** Names and colours are repeated in every paragraph and every item drawn, so none may be of any length. */
export const MAX_NAME = 255;
const MAX_COLOR = '#RRGGBB'.length;
const OFF = new Set(['0', 'false', 'off', 'none']);

/** Strict files write lengths with a unit (`ST_UniversalMeasure`). */
const MEASURE = /^(-?[\d.]+)(pt|in|cm|mm|pc|pi)$/;
const POINTS_PER_UNIT: Readonly<Record<string, number>> = {
  pt: 1,
  in: 72,
  cm: 72 / 2.54,
  mm: 72 / 25.4,
  pc: 12,
  pi: 12,
};

export const limited = (points: number) => clamp(points, -MAX_LENGTH, MAX_LENGTH);

/** A value that is no number counts as absent, so that an outer layer of formatting or a default applies. */
export function numberOf(text: string | undefined): number | undefined {
  const value = text ? Number(text) : Number.NaN;
  return Number.isFinite(value) ? value : undefined;
}

/** A length in points, from a number of which `perPoint` make one. */
export function pointsOf(text: string | undefined, perPoint: number): number | undefined {
  if (text === undefined) return undefined;
  const value = numberOf(text);
  if (value !== undefined) return limited(value / perPoint);
  const [, digits, unit] = MEASURE.exec(text) ?? [];
  const measure = numberOf(digits);
  return measure === undefined ? undefined : limited(measure * POINTS_PER_UNIT[unit!]!);
}

/** An attribute in twentieths of a point, as points. */
export function twips(node: Node, name: string): number | undefined {
  return pointsOf(attribute(node, name), TWIPS);
}

/** The `w:val` of an element, or of its child of that name. */
export function valOf(node: Node, ...path: string[]): string | undefined {
  return attribute(first(node, ...path), 'val')?.slice(0, MAX_NAME);
}

/** An on/off property is on unless it is absent or says otherwise. */
export function isOn(node: Node): boolean {
  return Boolean(node) && !OFF.has(attribute(node, 'val') ?? '');
}

/** A colour as written; null for "auto". */
export function colorOf(node: Node, name: string): string | null | undefined {
  const value = attribute(node, name);
  if (!value) return undefined;
  return value === 'auto' ? null : value.slice(0, MAX_COLOR);
}

/** The colour of the `w:shd` among some properties. */
export function fillOf(properties: Node): string | undefined {
  return colorOf(first(properties, 'shd'), 'fill') ?? undefined;
}

/** Sets a field only when the file says something: a field that is present hides that of an outer layer. */
export function setKnown<T, K extends keyof T>(record: T, key: K, value: T[K] | undefined): void {
  if (value !== undefined) record[key] = value;
}
