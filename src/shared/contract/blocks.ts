import { MAX_SEARCH_LENGTH } from '@qor/core/limits';
import { id } from '@qor/core/payloads';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';
import type { IpcMethod, IpcNamespace } from '../ipc-channels';

export const byId = z.strictObject({ id });
export const search = text(0, MAX_SEARCH_LENGTH);

/** The payload schemas of one namespace: every method of it, and no other. */
export type NamespaceContract<N extends IpcNamespace> = { [M in IpcMethod<N>]: z.ZodType };
