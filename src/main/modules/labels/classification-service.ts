/*
 * Creates and removes the classifications of a workspace. Removal goes down through what hangs on
 * the row, in one transaction with one timestamp: first the classification, then its options, then
 * the choices that tasks made from them.
 */
import type { ValidPayload } from '../../../shared/ipc-contract';
import { requireRecord, softDelete } from '../../database/records';
import { prepared } from '../../database/statements';
import { type LabelDependencies, NamedRecords, ofWorkspace } from './named-records';
import { detachFromTasks } from './task-choices';

export class ClassificationService extends NamedRecords {
  constructor(dependencies: LabelDependencies) {
    super(dependencies, ofWorkspace('classifications'));
  }

  create({ workspaceId, name }: ValidPayload<'classifications', 'create'>): { id: string } {
    requireRecord(this.db, 'workspaces', workspaceId);
    return this.insert({ workspaceId, name, sortOrder: this.nextOrder(workspaceId) });
  }

  remove({ id }: { id: string }): void {
    this.db.transaction(() => {
      const now = this.now();
      softDelete(this.db, 'classifications', id, now);
      // Options removed earlier are left out, so they keep the time of their own removal and their
      // version.
      prepared(
        this.db,
        `UPDATE classification_options SET deleted_at = :now, updated_at = :now, version = version + 1
         WHERE classification_id = :id AND deleted_at IS NULL`,
      ).run({ now, id });
      // Going by the classification covers the choices of all its options in one step.
      detachFromTasks(this.db, 'classification_id', id, now);
    })();
  }
}
