import { PERSONAL_KIND } from '@qor/core/workspaces';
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

/** The templates for a report of one workspace: its own, and the user's own, which serve for all work. */
export function useOfferedTemplates(workspaceId?: string): Query<ReportTemplateRecord[]> {
  const query = useReportTemplates();
  const isOffered = (template: ReportTemplateRecord) =>
    !workspaceId || template.workspaceId === workspaceId || template.workspaceKind === PERSONAL_KIND;
  return { ...query, data: query.data?.filter(isOffered) };
}
