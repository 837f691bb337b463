import { StatusCategory } from '@qor/core/tasks';
import { openTestOffice } from '../test-office';

/** The open office of most tests about tasks, on the morning of 10 March 2026, with the personal workspace beside it. */
export function openOffice() {
  const office = openTestOffice('2026-03-10T10:00');
  const { workspaces, workspaceId, taskRepository: repository } = office;
  workspaces.ensurePersonal();
  const statusOf = (category: StatusCategory) => repository.firstStatus(workspaceId, category)!.id;
  return {
    ...office,
    repository,
    todo: statusOf(StatusCategory.TODO),
    doing: statusOf(StatusCategory.IN_PROGRESS),
    done: statusOf(StatusCategory.DONE),
  };
}

export type Office = ReturnType<typeof openOffice>;
