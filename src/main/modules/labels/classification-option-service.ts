/*
 * Creates and removes the options of a classification, whose names must differ within that
 * classification and not within the workspace. Removal also takes the option from the tasks that
 * chose it, in the same transaction.
 */
import type { ValidPayload } from '../../../shared/ipc-contract';
import { requireRecord, softDelete } from '../../database/records';
import { type LabelDependencies, NamedRecords } from './named-records';
import { detachFromTasks } from './task-choices';

export class ClassificationOptionService extends NamedRecords {
  constructor(dependencies: LabelDependencies) {
    super(dependencies, {
      table: 'classification_options',
      ownerColumn: 'classification_id',
      ownerKey: 'classificationId',
    });
  }

  create({ classificationId, name, color }: ValidPayload<'classificationOptions', 'create'>): { id: string } {
    // The workspace is read from the classification and not taken from the caller, so an option
    // cannot land in a different workspace than its owner.
    const { workspaceId } = requireRecord<{ workspaceId: string }>(
      this.db,
      'classifications',
      classificationId,
    );
    const sortOrder = this.nextOrder(classificationId);
    return this.insert({ classificationId, workspaceId, name, color, sortOrder });
  }

  remove({ id }: { id: string }): void {
    this.db.transaction(() => {
      const now = this.now();
      softDelete(this.db, 'classification_options', id, now);
      detachFromTasks(this.db, 'option_id', id, now);
    })();
  }
}
