import { id } from '@qor/core/payloads';
import * as z from 'zod';
import type { IpcMethod, IpcNamespace } from '../ipc-channels';

export const byId = z.strictObject({ id });

/** The payload schemas of one namespace: every method of it, and no other. */
export type NamespaceContract<N extends IpcNamespace> = { [M in IpcMethod<N>]: z.ZodType };
