/*
 * Serves the status calls under the longer names that the workspaces service has for them, such as
 * reorderStatuses for reorder.
 */
import type { CallsOf } from '../call-types';
import type { HandlerParts } from '../handler-parts';
import { serviceOf } from '../services';

/** A workspace's task statuses belong to the service of workspaces. */
export function statusHandlers({ session }: HandlerParts): CallsOf<'statuses'> {
  // A function and not a value: the service is looked up anew for each call.
  const workspaces = () => serviceOf(session, 'workspaces');
  return {
    create: (payload) => workspaces().createStatus(payload),
    update: (payload) => workspaces().updateStatus(payload),
    reorder: (payload) => workspaces().reorderStatuses(payload),
    remove: (payload) => workspaces().removeStatus(payload),
  };
}
