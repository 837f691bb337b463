import type { CalendarHidden } from './settings';

/** A task stands in the calendar on its due day only, or on every day from its start to its due day. */
export const CALENDAR_MODES = Object.freeze(['due', 'span'] as const);
export type CalendarMode = (typeof CALENDAR_MODES)[number];

export const CALENDAR_STATES = Object.freeze(['overdue', 'in_progress', 'todo', 'done'] as const);
export type CalendarState = (typeof CALENDAR_STATES)[number];

const NONE = Object.freeze([]);

export const NOTHING_HIDDEN: CalendarHidden = Object.freeze({
  states: NONE,
  workspaces: NONE,
  options: NONE,
  priorities: NONE,
  tasks: NONE,
});

/** Something that lies on the calendar from its first to its last day. */
export interface CalendarItem {
  start: string;
  end: string;
}

/** The part of an item that one row shows; days are positions in the row. */
export interface CalendarSegment<Item extends CalendarItem> {
  item: Item;
  /** 0 is the top. */
  lane: number;
  first: number;
  last: number;
  isStart: boolean;
  isEnd: boolean;
}

export interface CalendarRow<Item extends CalendarItem> {
  days: readonly string[];
  segments: CalendarSegment<Item>[];
  /** For each day, how many of its items found no lane. */
  hidden: number[];
}

function overlapsDays(segment: { first: number; last: number }, first: number, last: number): boolean {
  return segment.first <= last && segment.last >= first;
}

/** Gives each item in turn the highest lane that is free on all its days of the row. */
export function layoutLanes<Item extends CalendarItem>(
  days: readonly string[],
  items: readonly Item[],
  count: number,
): CalendarRow<Item> {
  const firstDay = days[0]!;
  const lastDay = days.at(-1)!;
  const lanes = Array.from({ length: count }, (_, lane) => lane);
  const segments: CalendarSegment<Item>[] = [];
  const hidden = days.map(() => 0);

  for (const item of items) {
    if (item.end < firstDay || item.start > lastDay) continue;
    const isStart = item.start >= firstDay;
    const isEnd = item.end <= lastDay;
    const first = isStart ? days.indexOf(item.start) : 0;
    const last = isEnd ? days.indexOf(item.end) : days.length - 1;
    const inTheWay = segments.filter((segment) => overlapsDays(segment, first, last));
    const lane = lanes.find((free) => inTheWay.every((segment) => segment.lane !== free));
    if (lane !== undefined) segments.push({ item, lane, first, last, isStart, isEnd });
    else for (let day = first; day <= last; day++) hidden[day]! += 1;
  }
  return { days, segments, hidden };
}
