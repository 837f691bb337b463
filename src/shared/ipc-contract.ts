/*
 * Gathers the schemas of all namespaces into one object, looked up by namespace and then by
 * method, and derives the payload types from it. `satisfies` demands an entry for each namespace
 * of the channels yet keeps the exact type of every schema. From the same schema come the type
 * before parsing, where a field with a default may be missing, and the type after it, where the
 * field is there. Freezing covers the outer object only.
 */
import type * as z from 'zod';
import { about, account, app, settings, update } from './contract/app';
import type { NamespaceContract } from './contract/blocks';
import { documentFiles, documentReminders, documents } from './contract/documents';
import { focus } from './contract/focus';
import {
  choiceLists,
  classificationOptions,
  classifications,
  documentStatuses,
  documentTypes,
  tags,
} from './contract/labels';
import { lan } from './contract/lan';
import { print } from './contract/print';
import { reportTemplates } from './contract/report-templates';
import { activity, dashboard, reports } from './contract/reports';
import { storage } from './contract/storage';
import { tables } from './contract/tables';
import { attachments, tasks } from './contract/tasks';
import { templates } from './contract/templates';
import { backup, vault } from './contract/vault';
import { statuses, workspaces } from './contract/workspaces';
import type { IpcNamespace } from './ipc-channels';

/** What each call takes. Nothing that breaks these schemas reaches a service. */
export const ipcContract = Object.freeze({
  app,
  about,
  update,
  vault,
  settings,
  workspaces,
  statuses,
  tags,
  classifications,
  classificationOptions,
  tasks,
  attachments,
  documentTypes,
  documents,
  documentStatuses,
  choiceLists,
  documentReminders,
  tables,
  reports,
  reportTemplates,
  documentFiles,
  templates,
  account,
  storage,
  lan,
  print,
  dashboard,
  activity,
  focus,
  backup,
} satisfies { [N in IpcNamespace]: NamespaceContract<N> });

/**
 * Taken from the value, so a changed schema changes `IpcPayload` and `ValidPayload` with it and no
 * second list has to be kept in step.
 */
export type IpcContract = typeof ipcContract;

/** What the window sends. */
export type IpcPayload<
  N extends keyof IpcContract,
  M extends keyof IpcContract[N],
> = IpcContract[N][M] extends z.ZodType ? z.input<IpcContract[N][M]> : never;

/** What the service gets: texts trimmed, defaults filled in. */
export type ValidPayload<
  N extends keyof IpcContract,
  M extends keyof IpcContract[N],
> = IpcContract[N][M] extends z.ZodType ? z.output<IpcContract[N][M]> : never;
