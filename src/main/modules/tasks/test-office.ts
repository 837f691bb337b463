import { StatusCategory } from '@qor/core/tasks';
import { openTestDatabase } from '../../database/test-database';
import { DocumentTypeService } from '../labels/document-type-service';
import { WorkspaceService } from '../workspaces/workspace-service';
import { TaskRepository } from './task-repository';
import { TaskService } from './task-service';

const START = '2026-03-10T10:00';

/** For tests: a new vault with one workspace beside the personal one, and a clock that the test sets. */
export function openOffice() {
  let time = new Date(START).getTime();
  const now = () => time;
  const db = openTestDatabase({ now });
  const workspaces = new WorkspaceService({ db, now, documentTypes: new DocumentTypeService({ db, now }) });
  workspaces.ensurePersonal();
  const { id: workspaceId } = workspaces.create({ name: 'Kế toán', kind: 'company', color: 'blue' });
  const repository = new TaskRepository({ db, now });
  const statusOf = (category: StatusCategory) => repository.firstStatus(workspaceId, category)!.id;
  return {
    db,
    now,
    /** A local time, "2026-03-10T10:00". */
    setClock: (local: string) => {
      time = new Date(local).getTime();
    },
    wait: (ms: number) => {
      time += ms;
    },
    workspaces,
    workspaceId,
    repository,
    tasks: new TaskService({ db, now, repository }),
    todo: statusOf(StatusCategory.TODO),
    doing: statusOf(StatusCategory.IN_PROGRESS),
    done: statusOf(StatusCategory.DONE),
  };
}

export type Office = ReturnType<typeof openOffice>;
