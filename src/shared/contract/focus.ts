/*
 * Holds the payload schemas of the focus timer. `linkTask` accepts null for no task, but the key
 * itself must be there; `complete` needs a real id. `selectPhase` may leave out the minutes,
 * otherwise 1 to 180 pass.
 */
import { FocusPhase } from '@qor/core/focus-timer';
import { id, none, search, wholeNumber } from '@qor/core/payloads';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';

export const focus = {
  state: none,
  start: none,
  pause: none,
  stop: none,
  skip: none,
  selectPhase: z.strictObject({ phase: z.enum(FocusPhase), minutes: wholeNumber(1, 180).optional() }),
  linkTask: z.strictObject({ taskId: id.nullable() }),
  complete: z.strictObject({ taskId: id }),
  rest: none,
  queue: z.strictObject({ search: search.optional() }),
  history: z.strictObject({ days: wholeNumber(1, 366) }),
} satisfies NamespaceContract<'focus'>;
