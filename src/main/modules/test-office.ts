import { AppStateStore } from '../database/app-state-store';
import type { Database } from '../database/connection';
import { openTestDatabase } from '../database/test-database';
import { DocumentRepository } from './documents/document-repository';
import { DocumentService } from './documents/document-service';
import { DocumentStatusService } from './labels/document-status-service';
import { DocumentTypeService } from './labels/document-type-service';
import { SettingsService } from './settings/settings-service';
import { TaskRepository } from './tasks/task-repository';
import { TaskService } from './tasks/task-service';
import { WorkspaceService } from './workspaces/workspace-service';

/**
 * The services of an open vault with one workspace, for tests that turn the clock by hand. The database is one in
 * memory unless the test brings its own.
 */
export function openTestOffice(localTime: string, ownDatabase?: Database) {
  const clock = { ms: Date.parse(localTime) };
  const now = () => clock.ms;
  const db = ownDatabase ?? openTestDatabase({ now });
  const documentTypes = new DocumentTypeService({ db, now });
  const workspaces = new WorkspaceService({ db, now, documentTypes });
  const taskRepository = new TaskRepository({ db, now });
  const documentRepository = new DocumentRepository({ db, now });
  const { id: workspaceId } = workspaces.create({ name: 'Công ty', kind: 'company', color: 'blue' });
  return {
    db,
    now,
    /** Goes on to a local time, or back to it. */
    setClock: (time: string) => {
      clock.ms = Date.parse(time);
    },
    wait: (ms: number) => {
      clock.ms += ms;
    },
    workspaceId,
    workspaces,
    documentTypes,
    documentStatuses: new DocumentStatusService({ db, now }),
    taskRepository,
    tasks: new TaskService({ db, now, repository: taskRepository }),
    documentRepository,
    documents: new DocumentService({ db, now, repository: documentRepository }),
    settings: new SettingsService({ stateStore: new AppStateStore(db) }),
  };
}
export type TestOffice = ReturnType<typeof openTestOffice>;
