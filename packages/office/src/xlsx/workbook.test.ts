/*
 * Builds small workbook packages in memory from XML text, opens them and checks what is refused,
 * listed, converted, hidden and saved. The helpers start from a complete valid package, so a test
 * passes only the parts that differ, and a part given as undefined is left out. Results are read
 * from the workbook itself, from its XML written out again, or from saved bytes that are opened
 * anew.
 */
import { ErrorCode } from '@qor/core/errors';
import { describe, expect, test } from 'vitest';
import { OfficeArchive } from '../archive';
import { packageOf, relationships, workbookOf, writtenXml } from './test-file';
import { Workbook } from './workbook';

const DATA = '<sheetData/>';
/**
 * Replaces the content types with a single entry that names no part. The check on opening reads
 * nothing but the ContentType of each entry, so Override and Default count alike.
 */
const typed = (type: string, entry = 'Override') => ({
  '[Content_Types].xml': `<Types><${entry} Extension="xml" ContentType="application/vnd.${type}"/></Types>`,
});

describe('opening', () => {
  // Each row spoils one thing in a package that would open otherwise. The last three sheet rows
  // pass the search for parts, which never reads a worksheet, and fail when the sheets are built.
  // With only a chart, r1 is no worksheet, so the list of sheets is empty.
  test.each<[string, Record<string, string | undefined>]>([
    ['no content types', { '[Content_Types].xml': undefined }],
    ['no main part', typed('x')],
    ['no workbook part', { 'xl/workbook.xml': undefined }],
    ['another root', { 'xl/workbook.xml': '<document/>' }],
    ['no styles', { 'xl/styles.xml': undefined }],
    ['no sheet data', { 'xl/sheet1.xml': '<worksheet/>' }],
    ['a lost sheet', { 'xl/sheet1.xml': undefined }],
    ['a broken sheet', { 'xl/sheet1.xml': '<worksheet>' }],
    [
      'only a chart',
      { 'xl/_rels/workbook.xml.rels': relationships(['chartsheet', 'sheet1.xml'], ['styles', 'styles.xml']) },
    ],
  ])('refuses a package with %s', (_, parts) => {
    expect(() => workbookOf([DATA], parts)).toThrow(
      expect.objectContaining({ code: ErrorCode.TEMPLATE_INVALID }),
    );
  });

  // Each type ends in "main+xml" but is not that of a plain workbook, so it gets the error for
  // other kinds of file instead of the one for invalid files.
  test.each([
    'ms-excel.sheet.macroEnabled.main+xml',
    'openxmlformats-officedocument.spreadsheetml.template.main+xml',
    'openxmlformats-officedocument.wordprocessingml.document.main+xml',
    'openxmlformats-officedocument.presentationml.presentation.main+xml',
  ])('refuses the kind %s', (type) => {
    const unsupported = {
      code: ErrorCode.TEMPLATE_UNSUPPORTED,
      message: 'Only .xlsx workbooks are supported',
    };
    expect(() => workbookOf([DATA], typed(type))).toThrow(expect.objectContaining(unsupported));
  });

  test('takes a type that holds for all parts, and finds a workbook that no relationship names', () => {
    // Without the package relationships the workbook is looked for at its default place,
    // xl/workbook.xml.
    const type = typed('openxmlformats-officedocument.spreadsheetml.sheet.main+xml', 'Default');
    expect(workbookOf([DATA], { ...type, '_rels/.rels': undefined }).sheets).toHaveLength(1);
  });

  test('lists worksheets by their place among all sheets, each part once', () => {
    // Chart is skipped for its type, and "A again" because r6 leads to the same part as r1. B
    // still keeps index 3, its place among all four entries, since hiding and activeTab count by
    // that. The lost theme does no harm: a theme is optional.
    const workbook = workbookOf([DATA, DATA, DATA], {
      'xl/workbook.xml': `<workbook><sheets><sheet name="A" r:id="r1"/><sheet name="Chart" r:id="r5"/>
        <sheet name="A again" r:id="r6"/><sheet name="B" state="veryHidden" r:id="r3"/></sheets></workbook>`,
      'xl/_rels/workbook.xml.rels': relationships(
        ['worksheet', 'sheet1.xml'],
        ['styles', 'styles.xml'],
        ['worksheet', 'sheet3.xml'],
        ['theme', 'lost.xml'],
        ['chartsheet', 'sheet2.xml'],
        ['worksheet', './sheet1.xml'],
      ),
    });
    expect(workbook.sheets.map(({ name, index, isHidden }) => [name, index, isHidden])).toEqual([
      ['A', 0, false],
      ['B', 3, true],
    ]);
    expect([workbook.sheet('B')?.partName, workbook.sheet('b')]).toEqual(['xl/sheet3.xml', null]);
  });

  test.each([
    ['Calibri', 11, 7],
    ['Arial', 10, 7],
    ['TIMES NEW ROMAN', 12, 8],
    ['Other', 1, 1],
  ])('knows that a digit of %s %d is %d pixels wide', (name, size, width) => {
    // Size times 96/72 times the font's ratio, rounded: Calibri 11 gives 11 * 1.333 * 0.507 = 7.4,
    // so 7. Names are matched in any case, and an unlisted font takes 0.52.
    const styles = `<styleSheet><fonts><font><sz val="${size}"/><name val="${name}"/></font></fonts></styleSheet>`;
    expect(workbookOf([DATA], { 'xl/styles.xml': styles }).digitWidth).toBe(width);
  });
});

test('counts days from the beginning that the workbook names', () => {
  const since1904 = workbookOf([DATA], {
    'xl/workbook.xml':
      '<workbook><workbookPr date1904="true"/><sheets><sheet name="A" r:id="r1"/></sheets></workbook>',
  });
  // The two systems lie 1462 days apart: 45292 - 43830.
  expect(workbookOf([DATA]).dateSerial('2024-01-01')).toBe(45292);
  expect(since1904.dateSerial('2024-01-01')).toBe(43830);
  expect(since1904.formatNumber(43830, 2)).toBe('01/01/2024');
});

test('shows only the chosen sheets, of which the first is opened', () => {
  const view = '<sheetViews><sheetView tabSelected="1"/></sheetViews><sheetData/>';
  const workbook = workbookOf([view, view, view], {
    'xl/workbook.xml': `<workbook><bookViews><workbookView activeTab="0" firstSheet="1"/></bookViews><sheets>
      <sheet name="A" r:id="r1"/><sheet name="B" r:id="r2"/><sheet name="C" state="hidden" r:id="r3"/></sheets></workbook>`,
  });
  const before = writtenXml(workbook.root);
  // C is hidden already and the other name is unknown, so nothing is left to open and the call
  // returns before it changes anything.
  workbook.showOnly(['C', 'missing']);
  expect(writtenXml(workbook.root)).toBe(before);

  // Naming C does not bring it back: a hidden sheet stays hidden, and B, the first visible match,
  // is opened.
  workbook.showOnly(['B', 'C']);
  expect(workbook.sheets.map((sheet) => sheet.isHidden)).toEqual([true, false, true]);
  expect(writtenXml(workbook.root)).toContain('<workbookView activeTab="1" firstSheet="0"/>');
  expect(writtenXml(workbook.root)).toContain(
    '<sheet name="A" r:id="r1" state="hidden"/><sheet name="B" r:id="r2"/>',
  );
  const selected = workbook.sheets.map((sheet) => writtenXml(sheet.root).includes('tabSelected="1"'));
  expect(selected).toEqual([false, true, false]);
});

test('choosing sheets leaves the bytes of those whose selection stays', () => {
  // Single quotes and "true" are spellings that writing the XML anew would not keep, so equal
  // bytes show that neither sheet was marked as changed. Hiding the second one touches the
  // workbook part alone.
  const views = ["<sheetView tabSelected='true'/>", "<sheetView tabSelected='false'/>"];
  const workbook = workbookOf(views.map((view) => `<sheetViews>${view}</sheetViews><sheetData/>`));
  const parts = () => workbook.sheets.map(({ partName }) => workbook.archive.bytes(partName));
  const before = parts();
  workbook.showOnly([workbook.sheets[0]!.name]);
  workbook.save();
  expect(parts()).toEqual(before);
});

describe('saving', () => {
  test.each([
    [
      '<sheets>S</sheets><definedNames/><calcPr calcId="7"/>',
      '<definedNames/><calcPr calcId="7" fullCalcOnLoad="1"/>',
    ],
    ['<sheets>S</sheets><definedNames/><extLst/>', '<definedNames/><calcPr fullCalcOnLoad="1"/><extLst/>'],
    ['<sheets>S</sheets><extLst/>', '</sheets><calcPr fullCalcOnLoad="1"/><extLst/>'],
  ])('asks for a calculation in %s', (inside, expected) => {
    // The settings must follow definedNames, or sheets where there are none, and precede extLst.
    // Existing settings keep their other attributes.
    const root = `<workbook>${inside.replace('S', '<sheet name="A" r:id="r1"/>')}</workbook>`;
    const saved = OfficeArchive.open(workbookOf([DATA], { 'xl/workbook.xml': root }).save());
    expect(new TextDecoder().decode(saved.bytes('xl/workbook.xml'))).toContain(expected);
  });

  test('leaves out a part that was removed, and everything that names it', () => {
    // The last Override has no PartName: it carries the type that lets the package open, and
    // removal must pass over it.
    const archive = packageOf([DATA], {
      '[Content_Types].xml': `<Types><Override PartName="/xl/workbook.xml" ContentType="spreadsheetml.sheet.main+xml"/>
        <Override PartName="/xl/calcChain.xml"/><Override ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/></Types>`,
      'xl/_rels/workbook.xml.rels': relationships(
        ['worksheet', 'sheet1.xml'],
        ['styles', 'styles.xml'],
        ['calcChain', 'calcChain.xml'],
      ),
      'xl/calcChain.xml': '<calcChain/>',
    });
    const workbook = new Workbook(archive);
    workbook.removePart('calcChain');
    // The second call finds no such relationship and must do nothing.
    workbook.removePart('calcChain');
    const saved = OfficeArchive.open(workbook.save());
    expect(saved.has('xl/calcChain.xml')).toBe(false);
    expect(writtenXml(saved.xml('[Content_Types].xml')!)).not.toContain('calcChain');
    expect([...saved.relationships('xl/workbook.xml').keys()]).toEqual(['r1', 'r2']);
  });
});
