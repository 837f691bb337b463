import type { ReportTemplateRecord } from '../../../shared/records/report-templates';
import { ipcClient } from '../../client/ipc-client';
import { type Query, useQuery } from '../../client/use-query';

/** The user's report templates: those of one workspace, or without one those of all. */
export function useReportTemplates(workspaceId?: string): Query<ReportTemplateRecord[]> {
  return useQuery(
    () => ipcClient.reportTemplates.list(workspaceId ? { workspaceId } : undefined),
    `report-files:${workspaceId ?? ''}`,
  );
}
