/*
 * Makes template files in memory and opens a template service on a test office, with helpers
 * around it. The small builders give the bytes and fields that a test feeds in, and
 * openTestTemplates joins the office, its files and the service over one database. Its add helper
 * goes through the service's own import and update, so a test starts from a template made in the
 * same way as a dropped file.
 */
import { randomUUID } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { newField, type TemplateField } from '@qor/core/template-fields';
import { docxOf, paragraph } from '@qor/office/docx/test-file';
import { createFontMetrics } from '@qor/office/font-metrics';
import { type TestCells, workbookOf } from '@qor/office/xlsx/calculation/test-workbook';
import { contentsOf } from '@qor/office/xlsx/test-file';
import { Workbook } from '@qor/office/xlsx/workbook';
import { AppStateStore } from '../../database/app-state-store';
import { ChoiceListService } from '../labels/choice-list-service';
import { AccountService } from '../settings/account-service';
import { openTestFiles } from '../test-files';
import { openTestOffice } from '../test-office';
import { TemplateService } from './template-service';

/**
 * The copy is an array over a plain ArrayBuffer, which is the type that add asks for.
 */
export const workbook = (sheets: Record<string, TestCells>) => new Uint8Array(workbookOf(sheets).save());

export const letter = (...lines: string[]) =>
  new Uint8Array(docxOf(lines.map((line) => paragraph(line)).join('')));

/**
 * The settings are spread last, so a test can replace the sheet, the label or even the id. Without
 * that, each call draws a new id.
 */
export const field = (cell: string, settings: Partial<TemplateField> = {}) =>
  newField({ id: randomUUID(), sheet: 'Phiếu', cell, label: cell, ...settings });

/** An open office with its templates. */
export function openTestTemplates() {
  const office = openTestOffice('2026-03-05T09:00:00');
  const files = openTestFiles(office);
  const choiceLists = new ChoiceListService(office);
  const account = new AccountService({ stateStore: new AppStateStore(office.db) });
  const templates = new TemplateService({
    ...office,
    ...files,
    account,
    choiceLists,
    // The lookup answers null whatever it is asked, so the measurements don't depend on the fonts
    // of the machine.
    metrics: () => createFontMetrics(() => null),
  });
  return {
    ...office,
    ...files,
    choiceLists,
    account,
    templates,
    /** Answers the new template. Its fields are those of its placeholders, unless others are given. */
    async add(bytes: Uint8Array<ArrayBuffer>, fields?: TemplateField[], fileName = 'Phiếu chi.xlsx') {
      const { results } = await templates.importDropped({
        workspaceId: office.workspaceId,
        files: [{ fileName, bytes }],
      });
      // One file goes in, so the first result is the one wanted. The cast takes it for a success,
      // which makes add fit only for files that the import accepts.
      const { id } = results[0] as { id: string };
      templates.update({ id, fields });
      return templates.get({ id });
    },
    /** A file of the user. */
    chosen(fileName: string, bytes: Uint8Array) {
      // Gives a real path on the disk, as importPaths and replaceFile expect.
      const path = join(files.folder('chosen'), fileName);
      writeFileSync(path, bytes);
      return path;
    },
    /** What the first sheet of a stored workbook holds. */
    cellsOf: async (fileId: string) =>
      contentsOf(Workbook.open(await files.fileStore.read(fileId)).sheets[0]!),
  };
}
