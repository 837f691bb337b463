/*
 * Holds the payload schemas for the dashboard, the activity log and the reports. They share a
 * range of days with an optional workspace, and give lists a default length, so that a caller may
 * leave paging out.
 */
import { ACTIVITY_GROUP_NAMES, ActivitySubject } from '@qor/core/activity';
import { daysBetween } from '@qor/core/dates';
import { MAX_ACTIVITY, MAX_LOG, MAX_PAGE_SIZE, MAX_RANGE_DAYS } from '@qor/core/limits';
import { dateKey, id, none, period, search, wholeNumber } from '@qor/core/payloads';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';
import { byId } from './blocks';

/**
 * Spread into four payloads. Each `strictObject` made from it can add fields of its own, as `log`
 * does with its paging.
 */
const figures = { from: dateKey, to: dateKey, workspaceId: id.optional() };

export const dashboard = {
  overview: none,
  documents: z.strictObject({ workspaceId: id.optional() }),
  workspace: z.strictObject({ workspaceId: id }),
  period: z.strictObject(figures),
  calendar: z.strictObject(figures),
} satisfies NamespaceContract<'dashboard'>;

export const activity = {
  list: z.strictObject({
    workspaceId: id.optional(),
    subject: z.enum(ActivitySubject).optional(),
    group: z.enum(ACTIVITY_GROUP_NAMES).optional(),
    period: period.optional(),
    search: search.optional(),
    limit: wholeNumber(1, MAX_ACTIVITY).default(50),
  }),
} satisfies NamespaceContract<'activity'>;

/**
 * The range compares two fields, so the check sits on the whole object and not on either date. A
 * single day passes: equal dates satisfy `from <= to`. In `log`, leaving out both paging fields
 * gives `limit` 50 and `offset` 0.
 */
export const reports = {
  get: z
    .strictObject({ ...figures, before: period.optional() })
    .refine(({ from, to }) => from <= to && daysBetween(from, to) <= MAX_RANGE_DAYS, 'Invalid range'),
  log: z.strictObject({
    ...figures,
    limit: wholeNumber(1, MAX_PAGE_SIZE).default(50),
    offset: wholeNumber(0, MAX_LOG).default(0),
  }),
  task: byId,
} satisfies NamespaceContract<'reports'>;
