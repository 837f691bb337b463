/*
 * Checks how a sheet reads and changes its column widths, row heights, page setup, tables and
 * filters. Sheets are built from small XML fragments, changed through their methods, and then
 * compared both by what they answer and by the XML they would write. The written form matters as
 * much as the answers, since the order of elements and the splitting of entries show only there.
 */
import { parseCell, parseRange } from '@qor/core/cells';
import { describe, expect, test } from 'vitest';
import { elements, first } from '../xml';
import { parseXml } from '../xml-reader';
import type { Sheet } from './sheet';
import { relationships, workbookOf, writtenXml } from './test-file';

const sheetOf = (inside: string, parts?: Record<string, string>) => workbookOf([inside], parts).sheets[0]!;
/**
 * Takes the second line of the output, so the element must be written without line breaks inside;
 * the rest of it would be cut off.
 */
const written = (sheet: Sheet, name: string) => writtenXml(first(sheet.root, name)!).split('\n')[1];

describe('columns', () => {
  // At 7 pixels a character, width 10 gives 70 pixels and 8.43 gives 59.01, rounded to 59. A base
  // width has padding added and is rounded up to a multiple of 8: 10 * 7 + 5 = 75 becomes 80, and
  // the usual 8 characters become 64. A hidden column counts as 0 whatever its width.
  test.each([
    ['<cols><col min="1" max="9" width="8.43"/></cols>', 59, 8.43],
    ['<sheetFormatPr defaultColWidth="10"/>', 70, 10],
    ['<sheetFormatPr baseColWidth="10"/>', 80, 80 / 7],
    ['', 64, 64 / 7],
    ['<cols><col min="1e-300" max="9" width="10"/><col min="0" max="9"/></cols>', 70, 10],
    ['<cols><col min="3" max="3" width="9" hidden="true"/></cols>', 0, 0],
  ])('with %s are as wide as people see them', (before, pixels, characters) => {
    const sheet = sheetOf(`${before}<sheetData/>`);
    expect(sheet.columnWidth(3)).toBe(pixels);
    expect(sheet.columnUnits(3)).toBe(characters);
    // Points are 0.75 of the pixels. In the hidden case C adds nothing and D has the default
    // width: (0 + 64) * 0.75 = 48.
    expect(sheet.rangeWidth(parseRange('C1:D9')!)).toBe((pixels + sheet.columnWidth(4)) * 0.75);
  });

  test('are set alone, also where one entry speaks for many', () => {
    const sheet = sheetOf('<cols><col min="2" max="9" width="5" hidden="1" style="1"/></cols><sheetData/>');
    // Splits the entry for 2 to 9 into 2 to 4, 5, and 6 to 9, so that the neighbours stay hidden
    // while column 5 is shown. 100 / 7 is stored cut to 1/256 of a character: 3657 / 256 =
    // 14.28515625, which still reads back as 100 pixels.
    sheet.setColumnWidth(5, 100);
    sheet.copyColumn(5, 1);
    // Column 12 has no entry, and copying it leaves column 2 as it was.
    sheet.copyColumn(12, 2);
    expect(written(sheet, 'cols')).toBe(
      '<cols><col min="1" max="1" width="14.28515625" style="1" customWidth="1"/>' +
        '<col min="2" max="4" width="5" hidden="1" style="1"/>' +
        '<col min="5" max="5" width="14.28515625" style="1" customWidth="1"/>' +
        '<col min="6" max="9" width="5" hidden="1" style="1"/></cols>',
    );
    expect([1, 4, 5].map((column) => sheet.columnWidth(column))).toEqual([100, 0, 100]);
    const plain = sheetOf('<sheetPr/><sheetData/>');
    plain.setColumnWidth(2, 33);
    // The new `cols` must stand between `sheetPr` and `sheetData`, which moves the data from index
    // 1 to 2.
    expect([plain.columnWidth(2), plain.root.children.indexOf(plain.data)]).toEqual([33, 2]);
  });

  test('move with their cells and entries', () => {
    const sheet = sheetOf(`<cols><col min="2" max="16384"/><col min="3" max="3"/><col min="4" max="5"/></cols>
      <sheetData><row r="1" spans="1:4"><c r="A1"/><c r="C1"/><c r="D1"/></row></sheetData>`);
    sheet.moveRows({
      axis: 'column',
      // Deletes column 3: null stands for a span that is gone, and what lies behind moves one to
      // the left, so D1 becomes C1.
      span: (from, to) =>
        from === 3 && to === 3 ? null : [from > 3 ? from - 1 : from, to > 3 ? to - 1 : to],
    });
    expect(written(sheet, 'sheetData')).toBe(
      '<sheetData><row r="1"><c r="A1"/><c r="C1"/></row></sheetData>',
    );
    // The entry that reaches 16384, the last column of a sheet, keeps that end although the span
    // gives 16383. The entry of the deleted column stays in the tree and is marked `isGone`
    // instead.
    expect(
      elements(first(sheet.root, 'cols')).map(({ attributes, isGone }) => [
        attributes.min,
        attributes.max,
        isGone,
      ]),
    ).toEqual([
      ['2', '16384', undefined],
      ['3', '3', true],
      ['3', '4', undefined],
    ]);
  });
});

describe('rows', () => {
  const open = () =>
    sheetOf(
      `<sheetFormatPr defaultRowHeight="15"/><sheetData><row r="2" ht="20" hidden="1"><c r="B2"/></row><row r="3" ht="30"/></sheetData>`,
    );

  test('have a height in points', () => {
    const sheet = open();
    // Row 1 isn't in the file and takes the default; row 2 is hidden and counts as 0 despite its
    // 20 points.
    expect([1, 2, 3].map((row) => sheet.rowHeight(row))).toEqual([15, 0, 30]);
    sheet.setRowHeight(2, 18.5);
    sheet.setRowHeight(7, 40);
    expect(written(sheet, 'sheetData')).toBe(
      '<sheetData><row r="2" ht="18.5" customHeight="1"><c r="A2"/><c r="B2"/></row><row r="3" ht="30"/>' +
        '<row r="7" ht="40" customHeight="1"><c r="A7"/></row></sheetData>',
    );
  });

  // Rows 5 and 6 have 15 points each, 30 together. For 20 nothing changes; for 50 the last needs
  // 15 + 50 - 30 = 35, rounded up to 47 whole pixels, or 35.25 points; for 1000 it stops at the
  // limit of 409.
  test.each([
    [20, 15],
    [50, 35.25],
    [1000, 409],
  ])('grow together to %d points by their last one', (points, last) => {
    const sheet = open();
    sheet.growHeight(parseRange('C5:D6')!, points);
    expect([5, 6].map((row) => sheet.rowHeight(row))).toEqual([15, last]);
  });

  test('are renumbered, added and removed', () => {
    const sheet = open();
    sheet.moveRows({ axis: 'row', span: (from, to) => (from < 3 ? [from, to] : [from + 2, to + 2]) });
    sheet.addRow(3, parseXml('<row r="3"/>'), parseXml('<row r="4"><c r="A4"/></row>'));
    sheet.reset();
    sheet.removeRow(2);
    // Row 2 is already gone; the second call must neither fail nor take the row that follows.
    sheet.removeRow(2);
    expect(written(sheet, 'sheetData')).toBe(
      '<sheetData><row r="3"/><row r="4"><c r="A4"/></row><row r="5" ht="30"/></sheetData>',
    );
    expect([...sheet.rows.keys()]).toEqual([3, 4, 5]);
  });
});

describe('the page', () => {
  test('is upright A4 until the file says otherwise', () => {
    const sheet = sheetOf('<sheetPr><tabColor/><x/></sheetPr><sheetData/><headerFooter/>');
    expect([sheet.orientation, sheet.paper, sheet.fit, sheet.hasPageSetup]).toEqual([
      'portrait',
      9,
      'none',
      false,
    ]);
    sheet.orientation = 'landscape';
    sheet.paper = 8;
    sheet.fit = 'width';
    expect([sheet.orientation, sheet.paper, sheet.fit, sheet.hasPageSetup]).toEqual([
      'landscape',
      8,
      'width',
      true,
    ]);
    // `pageSetUpPr` goes behind `tabColor` and `pageSetup` ahead of `headerFooter`, as the schema
    // fixes the order of these elements. A height of 0 pages leaves the number of pages down open.
    expect(writtenXml(sheet.root)).toContain(
      '<sheetPr><tabColor/><pageSetUpPr fitToPage="1"/><x/></sheetPr><sheetData/>' +
        '<pageSetup paperSize="8" orientation="landscape" fitToWidth="1" fitToHeight="0"/><headerFooter/>',
    );
    sheet.fit = 'none';
    expect(written(sheet, 'pageSetup')).toBe('<pageSetup paperSize="8" orientation="landscape"/>');
  });

  // Three pages down has no fit of its own and is read as 'page'.
  test.each([
    ['1', '3', 'page'],
    ['true', '2', 'twoPages'],
    ['0', '0', 'none'],
  ])('with fitToPage %s and %s pages down is fitted to %s', (isFitted, pagesDown, fit) => {
    const sheet = sheetOf(
      `<sheetPr><pageSetUpPr fitToPage="${isFitted}"/></sheetPr><sheetData/><pageSetup fitToHeight="${pagesDown}"/>`,
    );
    expect(sheet.fit).toBe(fit);
  });
});

describe('tables and filters', () => {
  // Table a has a heading and a totals row, table b has no heading, and the third relationship
  // points at a part that doesn't exist, which must be passed over. The filter of the sheet itself
  // covers other columns of the same rows as table a.
  const open = (conditions: string) =>
    sheetOf(`<sheetData><row r="3" hidden="1"/></sheetData><autoFilter ref="F1:G20"/>`, {
      'xl/_rels/sheet1.xml.rels': relationships(
        ['table', 'a.xml'],
        ['table', 'b.xml'],
        ['table', 'lost.xml'],
      ),
      'xl/a.xml': `<table ref="A1:D10" totalsRowCount="1"><autoFilter ref="A1:D9">${conditions}</autoFilter></table>`,
      'xl/b.xml': '<table ref="A30:B32" headerRowCount="0"/>',
    });

  test('tell their data rows and headings', () => {
    const sheet = open('');
    expect(sheet.tables()).toEqual([{ range: parseRange('A1:D10') }, { range: parseRange('A30:B32') }]);
    // Row 10 is the totals row of table a, so its answer comes from the sheet's own filter, F1:G20
    // without its heading. Row 30 is data at once, because table b has no heading.
    expect([1, 2, 9, 10, 30, 33].map((row) => sheet.dataRows(row))).toEqual([
      null,
      { from: 2, to: 9 },
      { from: 2, to: 9 },
      { from: 2, to: 20 },
      { from: 30, to: 32 },
      null,
    ]);
    const headings = ['A1', 'D1', 'E1', 'A2', 'A30'].map((name) => sheet.isTableHeader(parseCell(name)!));
    expect(headings).toEqual([true, true, false, false, false]);
  });

  test('show all rows when they hide some', () => {
    // Without a filter condition the row was not hidden by the filter, so it stays hidden.
    const unfiltered = open('');
    unfiltered.showAllRows();
    expect(unfiltered.rowHeight(3)).toBe(0);
    const filtered = open('<filterColumn colId="0"/>');
    filtered.showAllRows();
    expect(filtered.rowHeight(3)).toBe(15);
    expect(writtenXml(filtered.workbook.archive.xml('xl/a.xml')!)).toContain('<autoFilter ref="A1:D9"/>');
    // The table is a part of its own; unless it is marked as changed too, the removed condition
    // would not be known to need saving.
    expect(filtered.workbook.archive.trees.get('xl/a.xml')?.isChanged).toBe(true);
  });
});
