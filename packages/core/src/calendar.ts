/** A task stands in the calendar on its due day only, or on every day from its start to its due day. */
export const CALENDAR_MODES = Object.freeze(['due', 'span'] as const);
export type CalendarMode = (typeof CALENDAR_MODES)[number];

export const CALENDAR_STATES = Object.freeze(['overdue', 'in_progress', 'todo', 'done'] as const);
export type CalendarState = (typeof CALENDAR_STATES)[number];
