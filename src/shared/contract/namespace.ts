import type * as z from 'zod';
import type { IpcMethod, IpcNamespace } from '../ipc-channels';

/** The payload schemas of one namespace: every method of it, and no other. */
export type NamespaceContract<N extends IpcNamespace> = { [M in IpcMethod<N>]: z.ZodType };
