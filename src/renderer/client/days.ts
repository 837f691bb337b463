import { toDateKey } from '@qor/core/dates';

/** The local day of an instant. */
export function dayOf(instant: number): string {
  return toDateKey(new Date(instant));
}

export function laterDay(one: string, other: string): string {
  return [one, other].sort()[1]!;
}
