/*
 * Creates and removes the document types of a workspace. Removing one also clears it from the
 * documents and templates that carry it, in one transaction, so none of them is left pointing at a
 * removed type.
 */
import type { ValidPayload } from '../../../shared/ipc-contract';
import { requireRecord, softDelete } from '../../database/records';
import { prepared } from '../../database/statements';
import { type LabelDependencies, NamedRecords, ofWorkspace } from './named-records';

export class DocumentTypeService extends NamedRecords {
  constructor(dependencies: LabelDependencies) {
    super(dependencies, ofWorkspace('document_types'));
  }

  create({ workspaceId, name, color }: ValidPayload<'documentTypes', 'create'>): { id: string } {
    requireRecord(this.db, 'workspaces', workspaceId);
    return this.insert({ workspaceId, name, color, sortOrder: this.nextOrder(workspaceId) });
  }

  remove({ id }: { id: string }): void {
    this.db.transaction(() => {
      const now = this.now();
      softDelete(this.db, 'document_types', id, now);
      // Neither update looks at deleted_at, so rows that are themselves removed lose the type too.
      // Each row that is touched gets a new version.
      for (const table of ['documents', 'document_templates']) {
        prepared(
          this.db,
          `UPDATE ${table} SET type_id = NULL, updated_at = ?, version = version + 1 WHERE type_id = ?`,
        ).run(now, id);
      }
    })();
  }
}
