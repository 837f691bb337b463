/*
 * Puts workbooks and Word documents behind one interface, so that callers look up an engine in
 * `FORMATS` and need not tell the two apart. `readTraits` or `convertToWorkbook` settles which
 * format a template has; inspecting, previewing and filling then go through the engine of that
 * format. Editing stands outside the interface, because the two kinds of file take different
 * edits, but both answer an `EditedFile`, with which a draft moves its fields. Files come in and
 * go out as whole byte arrays.
 */
import { type TemplateField, WORD_SHEET } from '@qor/core/template-fields';
import type { FillItem } from '@qor/core/template-values';
import { isWordDocument } from '@qor/office/docx/document';
import { editWord, movedPlace } from '@qor/office/docx/editing/edit';
import { checkWordFields, fillWordMarked } from '@qor/office/docx/fill';
import { renderWord } from '@qor/office/docx/render';
import { convertWordToExcel } from '@qor/office/docx/to-workbook/convert';
import type { FontMetrics } from '@qor/office/font-metrics';
import type { FileWarnings, RenderedPages, WarningCode } from '@qor/office/page-model';
import { editWorkbook } from '@qor/office/xlsx/edit';
import { cellBefore, movedCell } from '@qor/office/xlsx/editing/moved-cell';
import { type FillOptions, fillWorkbookMarked } from '@qor/office/xlsx/fill';
import { formReader } from '@qor/office/xlsx/filling/shown-sheets';
import { checkField, findDuplicates } from '@qor/office/xlsx/filling/target';
import { describeWorkbook, previewSheet } from '@qor/office/xlsx/preview';
import { pageLayout, renderExcel } from '@qor/office/xlsx/printing/render';
import { checkList } from '@qor/office/xlsx/repeat';
import { Workbook } from '@qor/office/xlsx/workbook';
import type { FieldProblems } from '../../../shared/records/designs';
import type { SheetPreview } from '../../../shared/records/sheets';
import type { TemplateFormat, TemplatePreview, TemplateRecord } from '../../../shared/records/templates';
import { limited } from '../../office/time-limit';
import type { Payload } from './template-context';
import type { EditedFile } from './template-drafts';

/** All that templates ask of the office engine. The other modules reach this one through `loadEngine` alone. */

export { followFields } from '@qor/office/new-edition';
export { findPlaceholders } from '@qor/office/placeholder-scan';

/** What a template records of its file. */
export interface FileTraits extends Pick<TemplateRecord, 'sourceKind' | 'format'> {
  warnings: WarningCode[];
  missingFonts: string[];
}

interface FormatEngine {
  /** The sheets that people see, and the fields whose places cannot take a value. */
  inspect(
    bytes: Uint8Array,
    fields: readonly TemplateField[],
  ): {
    sheets: string[];
    /**
     * By the id of the field; one without a problem has no entry.
     */
    problems: FieldProblems;
    /** The names of those with fields whose values a sheet shows. */
    formsOf(sheet: string): string[];
  };
  preview(bytes: Uint8Array, options: { sheet: string; metrics: FontMetrics; now: Date }): TemplatePreview;
  /**
   * The filled bytes are there at once, while the pages are worked out only when `render` is
   * called. Who needs just the file does not pay for them.
   */
  fill(
    bytes: Uint8Array,
    items: readonly FillItem[],
    /** `date` is the document's, with the time at which it is made. */
    options: FillOptions & { date: Date },
  ): { bytes: Uint8Array; found: FileWarnings; render(): RenderedPages };
}

/** The pages of a filled file. Who looks at them is also told what was found while it was filled. */
export function pagesWith(found: FileWarnings, rendered: RenderedPages): RenderedPages {
  // `found` is spread last and would replace the warnings of the rendering, so the two lists are
  // joined explicitly, those of the filling first. A code that is in both stays twice.
  return { ...rendered, ...found, warnings: [...found.warnings, ...rendered.warnings] };
}

/**
 * Takes an opened workbook, so that a caller who has one need not open it again.
 */
export function inspectWorkbook(workbook: Workbook, fields: readonly TemplateField[]) {
  const problems: FieldProblems = {};
  // Written first, so a problem found in the loop below replaces `duplicate`: a field has one
  // entry, and what is wrong with its own place wins.
  for (const id of findDuplicates(workbook, fields)) problems[id] = 'duplicate';
  for (const field of fields) {
    // A field without a place has an empty cell, which ends the check here without a problem. The
    // list is checked only when the field itself passes.
    const problem = field.cell && (checkField(workbook, field) ?? checkList(workbook, field));
    if (problem) problems[field.id] = problem;
  }
  return { sheets: workbook.sheets.filter(({ isHidden }) => !isHidden).map(({ name }) => name), problems };
}

const excel: FormatEngine = {
  inspect(bytes, fields) {
    const workbook = Workbook.open(bytes);
    const read = formReader(workbook, new Set(fields.map(({ sheet }) => sheet)));
    // Called after `inspect` has returned, so it gets a limit of its own. It keeps the opened
    // workbook in memory for as long as it is held, and needs the name of a sheet that the
    // workbook has.
    const formsOf = limited((sheet: string) => read(workbook.sheet(sheet)!));
    return { ...inspectWorkbook(workbook, fields), formsOf };
  },
  preview: (bytes, { sheet, ...tools }) => ({ kind: 'grid', ...previewSheetFile(bytes, sheet, tools) }),
  fill(template, items, options) {
    const { bytes, marks, found } = fillWorkbookMarked(template, items, options);
    const { metrics } = options;
    // Renders the filled bytes, not the template, with the marks that the filling left and the
    // same metrics.
    return { bytes, found, render: limited(() => pagesWith(found, renderExcel(bytes, { metrics, marks }))) };
  },
};

const word: FormatEngine = {
  // A Word document has no sheets, so one fixed name stands where a workbook lists its own.
  inspect: (bytes, fields) => ({
    sheets: [WORD_SHEET],
    problems: checkWordFields(bytes, fields),
    formsOf: () => [],
  }),
  preview: (bytes, { metrics }) => ({
    kind: 'pages',
    name: WORD_SHEET,
    ...renderWord(bytes, { metrics, isEditable: true }),
  }),
  fill(template, items, { metrics, date }) {
    const { bytes, marks, found } = fillWordMarked(template, items, date);
    return { bytes, found, render: limited(() => pagesWith(found, renderWord(bytes, { metrics, marks }))) };
  },
};

/**
 * The key is the format, not the source: a Word file that was converted has `sourceKind` `word`
 * but `format` `xlsx`, and goes to the Excel engine.
 */
export const FORMATS: Readonly<Record<TemplateFormat, FormatEngine>> = { xlsx: excel, docx: word };

/** Fails with the reason why a file can be no template. */
export function readTraits(bytes: Uint8Array, metrics: FontMetrics): FileTraits {
  // Decided by the content. Whatever is no Word document is taken for a workbook, and has to pass
  // as one below.
  if (isWordDocument(bytes)) {
    const { warnings, missingFonts } = renderWord(bytes, { metrics });
    return { sourceKind: 'word', format: 'docx', warnings, missingFonts };
  }
  // Called only for its failure; the description is dropped.
  describeWorkbook(bytes);
  return { sourceKind: 'excel', format: 'xlsx', warnings: [], missingFonts: [] };
}

export function convertToWorkbook(
  bytes: Uint8Array,
  mode: Payload<'convert'>['wordMode'],
  metrics: FontMetrics,
): FileTraits & { bytes: Uint8Array } {
  // Brings the new bytes along with the warnings and missing fonts of the conversion. Every mode
  // but `exact` converts with `isExact` false.
  const converted = convertWordToExcel(bytes, { metrics, isExact: mode === 'exact' });
  return { sourceKind: 'word', format: 'xlsx', ...converted };
}

/** The accents of "Ế" stand above the line. On paper they show there; the grid's header would cover them. */
const ROOM_FOR_MARKS = 1.1;

export function previewSheetFile(
  bytes: Uint8Array,
  sheet: string,
  tools: { metrics: FontMetrics; now: Date },
): SheetPreview {
  const workbook = Workbook.open(bytes);
  const grid = previewSheet(workbook, sheet, tools);
  // Asks by the name that the grid answers, so heights and page belong to the sheet that is shown.
  // `rowHeight` is taken out because it is a function for use here, not part of the page.
  const { rowHeight, ...page } = pageLayout(workbook, grid.name, tools);
  // Most files leave the height of their rows open, to be fitted to the text.
  const rows = grid.rows.map((height, index) => {
    // The index counts from 0, rows from 1.
    const fitted = rowHeight(index + 1);
    // Rows only grow, and only those that grow get the extra room: with a height of 20, a fitted
    // 30 gives 33, while a fitted 18 leaves 20.
    return fitted > height ? fitted * ROOM_FOR_MARKS : height;
  });
  return { ...grid, rows, page };
}

export function editSheetFile(
  bytes: Uint8Array,
  sheet: string,
  edit: Payload<'edit'>['edit'],
  tools: { metrics: FontMetrics; now: Date },
): EditedFile {
  // An edit touches one sheet, so fields on others keep their cells. A null from `move` becomes
  // the empty string, which a draft reads as having no place.
  const onSheet = (move: typeof movedCell) => (field: { sheet: string; cell: string }) =>
    field.sheet === sheet ? (move(field.cell, edit) ?? '') : field.cell;
  return {
    bytes: editWorkbook(bytes, sheet, edit, tools),
    placeAfter: onSheet(movedCell),
    placeBefore: onSheet(cellBefore),
  };
}

/**
 * The one edit yields two maps, `moved` for the way forth and `origins` for the way back.
 * `movedPlace` reads both alike, so undo needs no reversed edit.
 */
export function editWordFile(file: Uint8Array, edit: Payload<'editWord'>['edit']): EditedFile {
  const { bytes, moved, origins } = editWord(file, edit);
  return {
    bytes,
    // The sheet of the field is not compared, as a Word document has just one.
    placeAfter: ({ cell }) => movedPlace(cell, moved) ?? '',
    placeBefore: ({ cell }) => movedPlace(cell, origins) ?? '',
  };
}
