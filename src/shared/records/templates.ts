import type { Profile } from '@qor/core/account';
import type { Color } from '@qor/core/colors';
import type { ErrorCode } from '@qor/core/errors';
import type { SheetSetting, SheetSettings } from '@qor/core/sheet-settings';
import type { FieldValues, TemplateField } from '@qor/core/template-fields';
import type { FileWarnings, RenderedPages, WarningCode } from '@qor/office/page-model';
import type { DesignProgress, FieldProblems } from './designs';
import type { SheetPreview } from './sheets';

export type TemplateFormat = 'xlsx' | 'docx';

export interface TemplateRecord {
  id: string;
  workspaceId: string;
  typeId: string | null;
  name: string;
  /** What the user gave; a converted Word document is a "word" template in the format "xlsx". */
  sourceKind: 'excel' | 'word';
  format: TemplateFormat;
  workbookFileId: string;
  fields: TemplateField[];
  warnings: WarningCode[];
  sheetSettings: SheetSettings;
  isActive: boolean;
  version: number;
  createdAt: number;
  updatedAt: number;
  typeName: string | null;
  typeColor: Color | null;
  documentCount: number;
}

export interface TemplateListItem extends Omit<TemplateRecord, 'fields'> {
  fieldCount: number;
  /** Documents can be made from at least one of its sheets. */
  isReady: boolean;
}

export interface TemplateSheet extends SheetSetting {
  name: string;
  /** The sheets with fields whose values it shows: itself alone, where it has some. */
  forms: string[];
}

export interface TemplateDetails extends TemplateRecord {
  isReady: boolean;
  sheets: TemplateSheet[];
  problems: FieldProblems;
  /** The Word document that this workbook was converted from is kept. */
  hasOriginal: boolean;
  profile: Profile;
  fileName: string;
}

export interface TemplateDesign extends TemplateDetails, DesignProgress {}

export type TemplatePreview =
  ({ kind: 'grid' } & SheetPreview) | ({ kind: 'pages'; name: string } & RenderedPages);

export type TemplateImportResult =
  | {
      fileName: string;
      id: string;
      format: TemplateFormat;
      fieldCount: number;
      /** Some marks became no fields: they were too many, or too long. */
      leavesMarks: boolean;
      missingFonts: string[];
      error?: never;
    }
  | { fileName: string; error: ErrorCode };

export interface TemplateImport {
  results: TemplateImportResult[];
}

/** A template made or changed by laying out a Word document. */
export interface ConvertedTemplate {
  id: string;
  warnings: WarningCode[];
  missingFonts: string[];
}

/** What was typed for a document that a template made. */
export interface EnteredDocument {
  templateId: string;
  values: FieldValues;
  extraRows: FieldValues[];
  /** Null when the whole file was made. */
  sheets: string[] | null;
}

export interface GeneratedDocument {
  documentId: string;
  fileId: string;
  found: FileWarnings;
}
