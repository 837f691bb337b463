import type { CalendarState } from './calendar';

/** The colours of workspaces, statuses, labels and the profile. */
export const COLORS = Object.freeze([
  'slate',
  'blue',
  'teal',
  'green',
  'amber',
  'orange',
  'rose',
  'violet',
] as const);
export type Color = (typeof COLORS)[number];

/** The style sheet holds a value of each colour for the light and the dark theme. */
export function colorVar(color: Color | null | undefined): string {
  return `var(--c-${color ?? 'slate'})`;
}

export function progressColorVar(state: CalendarState): string {
  return `var(--progress-${state})`;
}
