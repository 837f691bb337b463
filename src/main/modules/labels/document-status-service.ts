import type { ValidPayload } from '../../../shared/ipc-contract';
import { requireRecord, softDelete } from '../../database/records';
import { prepared } from '../../database/statements';
import { type LabelDependencies, NamedRecords, ofWorkspace } from './named-records';

/** The names that a workspace gives to the fixed document statuses. */
export class DocumentStatusService extends NamedRecords {
  constructor(dependencies: LabelDependencies) {
    super(dependencies, ofWorkspace('document_statuses'));
  }

  create(payload: ValidPayload<'documentStatuses', 'create'>): { id: string } {
    const { workspaceId, name, color, baseStatus } = payload;
    requireRecord(this.db, 'workspaces', workspaceId);
    return this.insert({ workspaceId, name, color, baseStatus, sortOrder: this.nextOrder(workspaceId) });
  }

  /** Documents with this name keep the fixed status that it stood for. */
  remove({ id }: { id: string }): void {
    this.db.transaction(() => {
      const now = this.now();
      softDelete(this.db, 'document_statuses', id, now);
      prepared(
        this.db,
        `UPDATE documents SET custom_status_id = NULL, updated_at = ?, version = version + 1
         WHERE custom_status_id = ?`,
      ).run(now, id);
    })();
  }
}
