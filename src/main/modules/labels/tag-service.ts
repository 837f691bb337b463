/*
 * Creates and removes the tags of a workspace. Unlike the other labels here, a tag is inserted
 * without a sort order.
 */
import type { ValidPayload } from '../../../shared/ipc-contract';
import { requireRecord, softDelete } from '../../database/records';
import { prepared } from '../../database/statements';
import { type LabelDependencies, NamedRecords, ofWorkspace } from './named-records';

export class TagService extends NamedRecords {
  constructor(dependencies: LabelDependencies) {
    super(dependencies, ofWorkspace('tags'));
  }

  create({ workspaceId, name, color }: ValidPayload<'tags', 'create'>): { id: string } {
    requireRecord(this.db, 'workspaces', workspaceId);
    return this.insert({ workspaceId, name, color });
  }

  remove({ id }: { id: string }): void {
    this.db.transaction(() => {
      softDelete(this.db, 'tags', id, this.now());
      // The links are deleted outright and the tasks keep their version: losing a tag does not
      // count as a change of the task.
      prepared(this.db, 'DELETE FROM task_tags WHERE tag_id = ?').run(id);
    })();
  }
}
