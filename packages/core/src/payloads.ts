import * as z from 'zod';
import { MAX_COLUMN, MAX_ROW } from './cells';
import { COLORS } from './colors';
import { isValidDateKey } from './dates';
import { DOCUMENT_SORTS, DOCUMENT_STATUSES, MAX_TITLE_LENGTH } from './documents';
import { PAGE_FITS, PAGE_ORIENTATIONS, PAPER_NAMES } from './editing';
import { HEX_COLOR } from './hex-colors';
import {
  MAX_CLASSIFICATIONS,
  MAX_EDIT_ROWS,
  MAX_EPOCH_MS,
  MAX_NAME_LENGTH,
  MAX_NOTES_LENGTH,
  MAX_PAGE_SIZE,
  MAX_REMINDER_OFFSET_MINUTES,
  MAX_SEARCH_LENGTH,
  MAX_SECRET_LENGTH,
  MIN_SECRET_LENGTH,
} from './limits';
import { RecurrenceFrequency, type RecurrenceRule } from './recurrence';
import { StatusCategory, TASK_TERMS } from './tasks';
import { text, trimmedText } from './text-schema';

const MAX_TAGS = 50;
const MAX_REMINDERS = 10;
const CELL = '[A-Z]{1,3}[1-9]\\d{0,6}';

/** Both bounds belong to the range. */
export const wholeNumber = (min: number, max: number) => z.int().min(min).max(max);

export const none = z.undefined();
export const id = z.uuid();
export const name = trimmedText(1, MAX_NAME_LENGTH);
export const title = trimmedText(1, MAX_TITLE_LENGTH);
export const description = text(0, 500);
export const shortText = trimmedText(0, 100);
const notes = text(0, MAX_NOTES_LENGTH);
export const search = text(0, MAX_SEARCH_LENGTH);

export const color = z.enum(COLORS);
export const statusCategory = z.enum(StatusCategory);
export const priority = wholeNumber(0, 3);

export const newSecret = text(MIN_SECRET_LENGTH, MAX_SECRET_LENGTH);
export const enteredSecret = text(1, MAX_SECRET_LENGTH);

export const dateKey = z.string().refine(isValidDateKey, 'Invalid date');
export const timeKey = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/, 'Invalid time');
export const period = z.strictObject({ from: dateKey, to: dateKey });

export const row = wholeNumber(1, MAX_ROW);
export const column = wholeNumber(1, MAX_COLUMN);
export const rowCount = wholeNumber(1, MAX_EDIT_ROWS).default(1);
/** Tests the form alone; whoever edits the range finds out whether a sheet reaches that far. */
export const cellRange = z.string().regex(new RegExp(`^${CELL}(:${CELL})?$`), 'Invalid range');
export const hexColor = z.string().regex(HEX_COLOR, 'Invalid colour');

export const fontChange = z.strictObject({
  name: trimmedText(1, 31)
    .regex(/^[^<>"&]*$/, 'Invalid font name')
    .optional(),
  size: z.number().min(1).max(409).optional(),
  bold: z.boolean().optional(),
  italic: z.boolean().optional(),
  underline: z.boolean().optional(),
  color: hexColor.optional(),
});
export type FontChange = z.infer<typeof fontChange>;

export const pageEdit = z
  .strictObject({
    kind: z.literal('page'),
    orientation: z.enum(PAGE_ORIENTATIONS).optional(),
    fit: z.enum(PAGE_FITS).optional(),
    paper: z.enum(PAPER_NAMES).optional(),
  })
  .refine(({ orientation, fit, paper }) => Boolean(orientation || fit || paper), 'Nothing to change');
export type PageEdit = z.infer<typeof pageEdit>;

export const recurrence: z.ZodType<RecurrenceRule> = z.strictObject({
  frequency: z.enum(RecurrenceFrequency),
  interval: wholeNumber(1, 365),
  weekdays: z.array(wholeNumber(0, 6)).max(7).optional(),
  endDate: dateKey.optional(),
  anchorDay: wholeNumber(1, 31).optional(),
});

/** Either minutes before the due time or an instant. */
export const reminder = z.union([
  z.strictObject({ offsetMinutes: wholeNumber(0, MAX_REMINDER_OFFSET_MINUTES) }),
  z.strictObject({ remindAt: wholeNumber(1, MAX_EPOCH_MS) }),
]);
export type Reminder = z.infer<typeof reminder>;

/** A field that is left out stays as it is; null clears it. */
export const optionalTaskFields = {
  code: shortText.optional(),
  notes: notes.optional(),
  statusId: id.optional(),
  classify: z
    .array(z.strictObject({ classificationId: id, optionId: id.nullable() }))
    .max(MAX_CLASSIFICATIONS)
    .optional(),
  priority: priority.optional(),
  startDate: dateKey.nullable().optional(),
  dueDate: dateKey.nullable().optional(),
  dueTime: timeKey.nullable().optional(),
  recurrence: recurrence.nullable().optional(),
  tagIds: z.array(id).max(MAX_TAGS).optional(),
  reminders: z.array(reminder).max(MAX_REMINDERS).optional(),
};
export type TaskFields = z.infer<z.ZodObject<typeof optionalTaskFields>>;

/** A field that is left out stays as it is; null clears it. */
export const documentFields = {
  title: title.optional(),
  typeId: id.nullable().optional(),
  taskId: id.nullable().optional(),
  status: z.enum(DOCUMENT_STATUSES).optional(),
  customStatusId: id.nullable().optional(),
  number: shortText.optional(),
  people: trimmedText(0, 500).optional(),
  location: trimmedText(0, 200).optional(),
  notes: notes.optional(),
  documentDate: dateKey.optional(),
  submittedOn: dateKey.nullable().optional(),
  completedOn: dateKey.nullable().optional(),
  expiresOn: dateKey.nullable().optional(),
};
export type DocumentFields = z.infer<z.ZodObject<typeof documentFields>>;

const page = {
  limit: wholeNumber(1, MAX_PAGE_SIZE).default(100),
  offset: z.int().min(0).default(0),
};

export const taskFilter = z.strictObject({
  workspaceId: id.optional(),
  /** null: only tasks that are no subtask. */
  parentId: id.nullable().optional(),
  statusId: id.optional(),
  tagId: id.optional(),
  openOnly: z.boolean().optional(),
  overdueOnly: z.boolean().optional(),
  priority: priority.optional(),
  /** Only tasks that carry every one of these. */
  optionIds: z.array(id).max(MAX_CLASSIFICATIONS).optional(),
  period: period.optional(),
  /** With a period: the tasks that count in it, or the long ones that run through it. */
  presence: z.enum(['counted', 'running']).default('counted'),
  term: z.enum(TASK_TERMS).optional(),
  dueFrom: dateKey.optional(),
  dueTo: dateKey.optional(),
  activeFrom: dateKey.optional(),
  activeTo: dateKey.optional(),
  search: search.optional(),
  /** Whether what equals the searched text comes before what only contains it. */
  equalFirst: z.boolean().optional(),
  sort: z.enum(['due', 'priority', 'created', 'updated', 'manual']).default('due'),
  ...page,
});
export type TaskFilter = z.infer<typeof taskFilter>;

export const documentFilter = z.strictObject({
  workspaceId: id.optional(),
  typeId: id.optional(),
  taskId: id.optional(),
  templateId: id.optional(),
  status: z.enum(DOCUMENT_STATUSES).optional(),
  /** A workspace's own name of a status; null: only documents whose status has none. */
  statusName: name.nullable().optional(),
  period: period.optional(),
  expiringOnly: z.boolean().optional(),
  search: search.optional(),
  /** Whether what equals the searched text comes before what only contains it. */
  equalFirst: z.boolean().optional(),
  sort: z.enum(DOCUMENT_SORTS).default('date'),
  isAscending: z.boolean().default(false),
  ...page,
});
export type DocumentFilter = z.infer<typeof documentFilter>;
