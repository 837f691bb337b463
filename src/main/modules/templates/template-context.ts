import type { FontMetrics } from '@qor/office/font-metrics';
import type { IpcContract, ValidPayload } from '../../../shared/ipc-contract';
import type { Database } from '../../database/connection';
import type { FileStore } from '../../files/file-store';
import { limitedModule } from '../../office/time-limit';
import type { DocumentFileService } from '../documents/document-file-service';
import type { DocumentService } from '../documents/document-service';
import type { ChoiceListService } from '../labels/choice-list-service';
import type { AccountService } from '../settings/account-service';
import type { TemplateDrafts } from './template-drafts';

export type Payload<Method extends keyof IpcContract['templates']> = ValidPayload<'templates', Method>;

/** What is designed beside the file of a template. */
export type DesignValues = Payload<'keepDesign'>['values'];

export interface TemplateDependencies {
  db: Database;
  now: () => number;
  fileStore: FileStore;
  documents: DocumentService;
  documentFiles: DocumentFileService;
  account: AccountService;
  choiceLists: ChoiceListService;
  /** Answers a new measuring object: each collects the missing fonts of one file. */
  metrics: () => FontMetrics;
}

export interface TemplateContext extends TemplateDependencies {
  drafts: TemplateDrafts<DesignValues>;
}

/** Most days nobody opens a template, so the program starts without the office engine. */
export const loadEngine = async () => limitedModule(await import('./template-engine'));
