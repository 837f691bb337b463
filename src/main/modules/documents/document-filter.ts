import { addDays, dayOf } from '@qor/core/dates';
import type { DocumentFilter } from '@qor/core/payloads';
import type { SqlValue } from '../../database/connection';
import { searchCondition } from '../../database/search-condition';

/** A document that expires within this many days needs attention, and so does one that has expired. */
const EXPIRING_DAYS = 30;

/** The conditions of a filter that compare with one value. */
const VALUE_CONDITIONS = {
  workspaceId: 'd.workspace_id = :workspaceId',
  typeId: 'd.type_id = :typeId',
  taskId: 'd.task_id = :taskId',
  templateId: 'd.id IN (SELECT document_id FROM generated_documents WHERE template_id = :templateId)',
} as const;

const FILTERED_TABLES = `documents AS d
  JOIN workspaces AS w ON w.id = d.workspace_id
  LEFT JOIN document_statuses AS named ON named.id = d.custom_status_id`;

/**
 * The rest of a query from its FROM on: the documents `d` that a filter lets through whatever their status, with
 * their named status `named`.
 */
export function filteredDocuments(filter: Partial<DocumentFilter>, now: number) {
  const where = ['d.deleted_at IS NULL', 'w.deleted_at IS NULL'];
  const params: Record<string, SqlValue> = {};

  for (const [key, condition] of Object.entries(VALUE_CONDITIONS)) {
    const value = filter[key as keyof typeof VALUE_CONDITIONS];
    if (value === undefined) continue;
    where.push(condition);
    params[key] = value;
  }
  if (filter.workspaceId === undefined) where.push('w.is_archived = 0');
  if (filter.period) {
    where.push('d.document_date BETWEEN :periodFrom AND :periodTo');
    params.periodFrom = filter.period.from;
    params.periodTo = filter.period.to;
  }
  if (filter.expiringOnly) {
    where.push('d.expires_on <= :expiresBy');
    params.expiresBy = addDays(dayOf(now), EXPIRING_DAYS);
  }
  const typed = searchCondition('d.search_text', filter.search);
  return {
    matching: `FROM ${FILTERED_TABLES} WHERE ${[...where, ...typed.where].join(' AND ')}`,
    params: { ...params, ...typed.params },
  };
}
