import { readFileSync } from 'node:fs';
import { columnName, parseCell } from '@qor/core/cells';
import type { FieldValues, TemplateField } from '@qor/core/template-fields';
import { textsOf } from '@qor/office/docx/test-file';
import { storedValue } from '@qor/office/xlsx/calculation/stored-value';
import type { Sheet } from '@qor/office/xlsx/sheet';
import { Workbook } from '@qor/office/xlsx/workbook';
import { expect, test } from 'vitest';
import { openTestTemplates } from '../src/main/modules/templates/test-templates';
import { withSpareCells } from '../src/renderer/designers/sheet/grid';
import { mergedCellRef } from '../src/renderer/designers/sheet/selection';
import {
  type FieldDraft,
  fieldsForBlanks,
  fromFieldDraft,
  pickPlace,
  withPatch,
} from '../src/renderer/designers/template/field-drafts';
import {
  guessFieldFromCell,
  guessFieldFromText,
  guessFieldIn,
  unboundBlanks,
} from '../src/renderer/designers/template/proposals';
import { ipcContract } from '../src/shared/ipc-contract';
import type { TemplatePreview } from '../src/shared/records/templates';

/**
 * Forms of ordinary offices, made templates as the window does it, and filled with what people really type. Each
 * shows something that once went wrong, and says what its author meant.
 */

/** Everything is named by its cell. */
interface WorkbookPaper {
  file: string;
  /** What goes wrong here easily. */
  why: string;
  sheet: string;
  /** The cells that are clicked, in this order. Without them the marks of the file make the fields. */
  clicked?: string[];
  /** Their sheet, where `sheet` only calculates. */
  clickedOn?: string;
  /** A list stands in the lines of a repeated field. */
  typed: Record<string, string | string[]>;
  /** Settings that the user changes. */
  settings?: Record<string, Partial<TemplateField>>;
  /** What the document then holds in a column of the row that is named by its cell or by a text in it. */
  meant: [row: string, column: string, value: string | number | null][];
  /** What its pages show. */
  shown?: string[];
}

interface LetterPaper {
  file: string;
  why: string;
  /** By mark, or in the order of the blanks. */
  typed: Record<string, string> | string[];
  /** The words of the same letter, written by hand. */
  meant: string;
}

const read = (name: string) => readFileSync(new URL(`papers/${name}`, import.meta.url));
const papersOf = <Paper extends { file: string; why: string }>(name: string) =>
  (JSON.parse(read(name).toString('utf8')) as Paper[]).map(
    (paper) => [paper.file, paper.why, paper] as const,
  );

async function openPaper(file: string) {
  const office = openTestTemplates();
  const { id, fields } = await office.add(new Uint8Array(read(file)), undefined, file);
  /** Answers the bytes of the document that is filed, and its pages. */
  async function filed(entered: { values: FieldValues; extraRows?: FieldValues[]; number?: string }) {
    const payload = { id, title: file, documentDate: '2026-03-20', extraRows: [], ...entered };
    const { fileId } = await office.templates.generate(ipcContract.templates.generate.parse(payload));
    const { rendered } = await office.documentFiles.view({ id: fileId });
    return { bytes: await office.fileStore.read(fileId), pages: rendered!.pages };
  }
  async function preview<Kind extends TemplatePreview['kind']>(kind: Kind, options = {}) {
    const shown = await office.templates.preview({ id, ...options });
    expect(shown.kind).toBe(kind);
    return shown as Extract<TemplatePreview, { kind: Kind }>;
  }
  return { ...office, id, fields, preview, filed };
}

/** As the window's own input for days gives them. */
function entered({ type }: TemplateField, text: string): string {
  const [, day, month, year] = /^(\d{1,2})\/(\d{1,2})\/(\d{4})$/.exec(text) ?? [];
  return type === 'dateTime' && year ? `${year}-${month!.padStart(2, '0')}-${day!.padStart(2, '0')}` : text;
}

/** The values of a row, by column. */
function rowOf(sheet: Sheet, name: string): Record<string, unknown> {
  const cells = [...sheet.cells()].map(([address]) => ({ ...address, value: storedValue(sheet, address) }));
  const holds = ({ value }: (typeof cells)[0]) =>
    typeof value === 'string' && value.toLowerCase().includes(name.toLowerCase());
  const row = cells.find(holds)?.row ?? parseCell(name)?.row;
  const inRow = cells.filter((cell) => cell.row === row);
  return Object.fromEntries(inRow.map(({ column, value }) => [columnName(column), value]));
}

const squeezed = (text: string) => text.normalize('NFC').replace(/\s+/g, '');

test.each(papersOf<WorkbookPaper>('workbooks.json'))(
  '%s: %s',
  async (file, _, { sheet, clicked, clickedOn = sheet, typed, settings = {}, meant, shown = [] }) => {
    const { id, fields: marked, templates, preview, filed } = await openPaper(file);
    const changes = (cell: string) => ({
      ...(Array.isArray(typed[cell]) && { isRepeated: true }),
      ...settings[cell],
    });
    let fields = marked.map((field) =>
      field.source === 'pattern' ? field : { ...field, ...changes(field.cell) },
    );
    if (clicked) {
      const grid = withSpareCells(await preview('grid', { sheet: clickedOn, isDraft: true }));
      let drafts: FieldDraft[] = [];
      for (const cell of clicked) {
        const place = mergedCellRef(grid, cell);
        const picked = { sheet: clickedOn, cell: place, ...guessFieldFromCell(grid, place) };
        const { drafts: added, activeId } = pickPlace(drafts, undefined, picked);
        const { label } = added.find((draft) => draft.id === activeId)!;
        drafts = withPatch(added, activeId, { label: label || cell, ...changes(cell) });
      }
      fields = drafts.map(fromFieldDraft);
    }
    templates.update({ id, fields });

    const entries = fields.filter(({ source, cell }) => source !== 'pattern' && typed[cell] !== undefined);
    // The lines of a list follow each other by row, then by number.
    const lines = new Map<string, FieldValues>();
    for (const field of entries) {
      for (const [number, text] of [typed[field.cell]!].flat().entries()) {
        const place = number === 0 ? [0, 0] : [parseCell(field.cell)!.row, number];
        const key = place.map((part) => String(part).padStart(4, '0')).join(':');
        lines.set(key, { ...lines.get(key), [field.id]: entered(field, text) });
      }
    }
    const [values = {}, ...extraRows] = [...lines.keys()].sort().map((key) => lines.get(key)!);
    const { bytes, pages } = await filed({ values, extraRows });

    const document = Workbook.open(bytes).sheets.find(({ name }) => name === sheet)!;
    const held = meant.map(([row, column]) => [row, column, rowOf(document, row)[column] ?? null]);
    expect(held).toEqual(meant);
    const page = squeezed(
      pages.flatMap(({ items }) => items.map((item) => (item.type === 'text' ? item.text : ''))).join(''),
    );
    expect(shown.filter((text) => !page.includes(squeezed(text)))).toEqual([]);
  },
);

/** Nobody can tell the full stop behind a dotted blank from its dots; the number of a line, "1.", keeps its own. */
const withoutStops = (text: string) =>
  text.replace(/(\S+)\.(?= |$)/g, (word, rest) => (/^\d{1,2}$/.test(rest) ? word : rest));

const wordsOf = (text: string) => text.normalize('NFC').replace(/\s+/g, ' ').trim();

test.each(papersOf<LetterPaper>('letters.json'))('%s: %s', async (file, _, { typed, meant }) => {
  const { id, fields: marked, templates, preview, filed } = await openPaper(file);
  if (!Array.isArray(typed)) {
    const number = marked.find(({ source }) => source === 'documentNumber')?.token;
    const entries = marked.filter(
      ({ source }) => !['pattern', 'documentDate', 'documentTitle'].includes(source),
    );
    const values = Object.fromEntries(entries.map(({ id, token }) => [id, typed[token] ?? '']));
    const { bytes } = await filed({ values, number: number && typed[number] });
    expect(wordsOf(textsOf(bytes).join(' '))).toBe(wordsOf(meant));
    return;
  }
  const { name: sheet, targets } = await preview('pages');
  const blanks = unboundBlanks(targets, []).map((target) => ({
    ...{ sheet, cell: target.address },
    ...guessFieldFromText(target),
  }));
  const fields = fieldsForBlanks([], blanks).map(fromFieldDraft);
  templates.update({ id, fields });
  const { bytes } = await filed({
    values: Object.fromEntries(fields.map(({ id }, index) => [id, typed[index] ?? ''])),
  });
  expect(withoutStops(wordsOf(textsOf(bytes).join(' ')))).toBe(withoutStops(wordsOf(meant)));
});

// Here rather than in a browser: those of users may be older than this one, and the newest reads even a slow pattern at once.
test('a very long word is read in time', () => {
  const before = 'a'.repeat(300_000);
  const start = process.cpuUsage();
  guessFieldFromText({ kind: 'blank', text: `${before}……`, before });
  guessFieldIn(`Tên: ${before} ……`);
  // Microseconds of its own work, to which a busy machine adds none: half a second. Reading on from each letter takes a minute.
  expect(process.cpuUsage(start).user).toBeLessThan(5_000_000);
});
