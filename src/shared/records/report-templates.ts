/*
 * Describes report templates: the record with its file and workspace, the design that adds sheets,
 * progress and field problems to that record, and the answer to adding one, which has only an id,
 * a field count and turned sheets.
 */
import type { ReportConfig } from '@qor/core/report-files';
import type { WorkspaceKind } from '@qor/core/workspaces';
import type { DesignProgress, FieldProblems } from './designs';

export interface ReportTemplateRecord {
  id: string;
  name: string;
  config: ReportConfig;
  fileId: string;
  updatedAt: number;
  fileName: string;
  workspaceId: string;
  workspaceName: string;
  workspaceKind: WorkspaceKind;
}

export interface ReportTemplateDesign extends ReportTemplateRecord, DesignProgress {
  sheets: { name: string }[];
  problems: FieldProblems;
}

export interface AddedReportTemplate {
  id: string;
  fieldCount: number;
  /** Wide sheets that were turned to fit the paper. */
  turnedSheets: string[];
}
