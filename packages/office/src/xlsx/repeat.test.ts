/*
 * Checks how the lists of a form get room for their filled lines, and how the lines of an earlier
 * paper are taken out before that. A sheet is built from a map of cell names to contents, some
 * rows get a look that makes them pass for drawn lines, and then fill items go through `addRows`
 * or `clearLists`. Both change the sheet in place and return the items with the cells where they
 * stand afterwards, so the tests compare those places as well as the contents left in the sheet.
 * Where both run, `clearLists` comes first and its result is what `addRows` takes.
 */
import { cellName, MAX_COLUMN, parseCell } from '@qor/core/cells';
import { newField, type TemplateField } from '@qor/core/template-fields';
import type { FillItem } from '@qor/core/template-values';
import { describe, expect, test } from 'vitest';
import { Warnings } from '../page-items';
import { sibling } from '../xml';
import { type TestCells, workbookOf } from './calculation/test-workbook';
import { addRows, checkList, clearLists } from './repeat';
import type { Sheet } from './sheet';
import { contentsOf, relationships, workbookOf as workbookOfParts } from './test-file';

/**
 * The `!` checks nothing at run time, so pass only names of valid cells.
 */
const at = (name: string) => parseCell(name)!;

/**
 * The id is the name of the cell, so two fields on one cell would share it. `properties` comes
 * last and can override the defaults, as `single` does with `isRepeated`.
 */
function field(cell: string, properties: Partial<TemplateField> = {}): TemplateField {
  return newField({ id: cell, sheet: 'Sheet1', cell, isRepeated: true, ...properties });
}

/** The first line of the cells and as many further ones. */
function lines(count: number, ...cells: string[]): FillItem[] {
  // `lines(2, 'B5')` gives three items with the offsets 0, 1 and 2, all of them still naming B5;
  // moving them to B6 and B7 is left to `addRows`. With several cells the items come cell by cell,
  // not line by line, and the expected places follow that order.
  return cells.flatMap((cell) =>
    Array.from({ length: count + 1 }, (_, offset) => ({ field: field(cell), value: '', offset })),
  );
}

/**
 * A field that is filled once. It takes no further lines, but it has to follow when rows are
 * inserted above it.
 */
const single = (cell: string): FillItem => ({
  field: field(cell, { isRepeated: false }),
  value: '',
  offset: 0,
});

/** A sheet in which the cells of these rows exist with one look. */
function sheetOf(cells: TestCells, drawn: number[] = []): Sheet {
  const sheet = workbookOf({ Sheet1: cells }).sheets[0]!;
  // The look covers columns A to D alone; what a test puts into E or further right has no part in
  // it. A later test expects index 7 on an added line too.
  for (const row of drawn) for (const column of [1, 2, 3, 4]) sheet.setStyle({ row, column }, 7);
  return sheet;
}

/**
 * Keeps the order of the items, so a comparison fixes that order along with the cells.
 */
const places = (items: readonly FillItem[]) => items.map((item) => item.field.cell).join(' ');

describe('lists that grow', () => {
  test('use the lines that the form has drawn', () => {
    const sheet = sheetOf({ A9: 'Tổng' }, [5, 6, 7, 8]);
    // Row 5 and the three drawn rows below it hold all four lines. No row is inserted, which is
    // why the total is still in A9.
    expect(places(addRows(sheet.workbook, lines(3, 'B5')))).toBe('B5 B6 B7 B8');
    expect(contentsOf(sheet)).toEqual({ A9: 'Tổng' });
  });

  test('use them also where the first and the last are framed by other lines', () => {
    const sheet = sheetOf({ A5: 1, A6: 2, A7: 3 });
    const { styles } = sheet.workbook;
    // Gives the three rows three different looks, since only the outer edges are thin. They must
    // still count as lines of one list, or rows would be inserted and the 2 and 3 in column A
    // would move.
    const lineOf = (top: string, bottom: string) =>
      styles.withBorder(0, { top: { style: top }, bottom: { style: bottom } });
    sheet.setStyle(at('B5'), lineOf('thin', 'hair'));
    sheet.setStyle(at('B6'), lineOf('hair', 'hair'));
    sheet.setStyle(at('B7'), lineOf('hair', 'thin'));
    expect(places(addRows(sheet.workbook, lines(2, 'B5')))).toBe('B5 B6 B7');
    expect(contentsOf(sheet)).toEqual({ A5: '1', A6: '2', A7: '3' });
  });

  test('use them also where nothing frames them, but formulas go on and only the first line has a format', () => {
    // Only B5 gets a style, so the look says nothing about row 6. What speaks for it is D6, which
    // goes on from D5, and "Cộng" staying in D7 proves that no row was inserted.
    const sheet = sheetOf({ D5: '=$D$1+B5', D6: '=D5+B6', D7: 'Cộng' });
    sheet.setStyle(at('B5'), 1);
    expect(places(addRows(sheet.workbook, lines(1, 'B5')))).toBe('B5 B6');
    expect(contentsOf(sheet)).toEqual({ D5: '=$D$1+B5', D6: '=D5+B6', D7: 'Cộng' });
  });

  test('use them also where their empty cells kept another font, and write them as the first line', () => {
    const sheet = sheetOf({ A5: 1, A6: 2, B7: 'Cộng' });
    const { styles } = sheet.workbook;
    const framed = styles.withBorder(0, { top: { style: 'thin' }, bottom: { style: 'thin' } });
    sheet.setStyle(at('B5'), styles.withNumberFormat(styles.withFont(framed, { name: 'Arial' }), '0.0'));
    sheet.setStyle(at('B6'), styles.withFill(framed, 'DDEEFF'));
    expect(places(addRows(sheet.workbook, lines(1, 'B5')))).toBe('B5 B6');
    const drawn = styles.describe(sheet.styleIndex(at('B6')));
    // The used line is written like the first one, with its font and number format, but keeps the
    // fill that its own cell had.
    expect(drawn).toEqual({ ...styles.describe(sheet.styleIndex(at('B5'))), fill: '#DDEEFF' });
    expect(contentsOf(sheet)).toEqual({ A5: '1', A6: '2', B7: 'Cộng' });
  });

  test('use them also where only the first line calculates, and show what it copies there as it does', () => {
    const sheet = sheetOf({ C5: '=B5*2', B7: 'Cộng' });
    const { styles } = sheet.workbook;
    const framed = styles.withBorder(0, { top: { style: 'thin' }, bottom: { style: 'thin' } });
    for (const cell of ['B5', 'B6', 'C6']) sheet.setStyle(at(cell), framed);
    sheet.setStyle(at('C5'), styles.withNumberFormat(framed, '#,##0'));
    addRows(sheet.workbook, lines(1, 'B5'));
    // C6 was framed but empty. The formula of C5 is copied into it with B5 turned into B6, and the
    // number format '#,##0' has to come along, or the two results would look different.
    expect(contentsOf(sheet)).toEqual({ C5: '=B5*2', C6: '=B6*2', B7: 'Cộng' });
    expect(styles.describe(sheet.styleIndex(at('C6')))).toEqual(styles.describe(sheet.styleIndex(at('C5'))));
  });

  test('use them also where nothing but a total that names each of them shows them', () => {
    // Rows 6 and 7 have neither a look nor contents. Only the total in B8 names them, and that is
    // enough for row 6 to be used: B8 keeps its place and its formula, while row 6 gets the number
    // 2 and the style of B5.
    const sheet = sheetOf({ A5: 1, B8: '=B5+B6+B7' });
    sheet.setStyle(at('B5'), 1);
    expect(places(addRows(sheet.workbook, lines(1, 'B5')))).toBe('B5 B6');
    expect(contentsOf(sheet)).toEqual({ A5: '1', A6: '2', B8: '=B5+B6+B7' });
    expect(sheet.styleIndex(at('B6'))).toBe(1);
  });

  test('use empty rows below the frame that another sheet is ready to print, and frame them', () => {
    // The second sheet already looks at Sheet1!B5 to B7. Inserted rows would shift those
    // references, so its formulas must read the same afterwards.
    const ready = { A1: '=IF(Sheet1!B5="","",Sheet1!B5)', A2: '=Sheet1!B6&""', A3: '=Sheet1!B7&""' };
    const cells = { A4: 'STT', B4: 'Tên', A5: 1, B9: 'Người lập' };
    const [sheet, paper] = workbookOf({ Sheet1: cells, In: ready }).sheets as [Sheet, Sheet];
    const framed = sheet.workbook.styles.withBorder(0, { top: { style: 'thin' }, bottom: { style: 'thin' } });
    for (const cell of ['A5', 'B5', 'C5']) sheet.setStyle(at(cell), framed);
    expect(places(addRows(sheet.workbook, lines(2, 'B5')))).toBe('B5 B6 B7');
    expect(contentsOf(sheet)).toEqual({ ...cells, A5: '1', A6: '2', A7: '3' });
    expect(contentsOf(paper)).toEqual(ready);
    // Only row 5 was framed, so the frame of row 7 was added together with its number.
    expect(['A7', 'B7', 'C7'].map((cell) => sheet.styleIndex(at(cell)))).toEqual([framed, framed, framed]);
  });

  test('use them also where formulas number them, and number on in new ones', () => {
    const sheet = sheetOf({ A5: 1, A6: '=A5+1', A7: '=IF(B7="","",A6+1)', A8: '="Cộng: "&B7' }, [5, 6, 7, 8]);
    expect(places(addRows(sheet.workbook, lines(3, 'B5')))).toBe('B5 B6 B7 B8');
    // Four lines need rows 5 to 8, but A8 holds a text formula, so one row is inserted there. Its
    // number continues A7 by one row, B7 becoming B8 and A6 becoming A7. The old A8 moves to A9
    // and goes on looking at B7, which did not move.
    const numbers = { A5: '1', A6: '=A5+1', A7: '=IF(B7="","",A6+1)', A8: '=IF(B8="","",A7+1)' };
    expect(contentsOf(sheet)).toEqual({ ...numbers, A9: '="Cộng: "&B7' });

    // Labels typed as "1." and "2." count as numbering too: row 6 is used, and the "x" in A7 stays
    // where it is.
    const labelled = sheetOf({ A5: '1.', A6: '2.', A7: 'x' }, [5, 6, 7]);
    addRows(labelled.workbook, lines(1, 'B5'));
    expect(contentsOf(labelled)).toEqual({ A5: '1.', A6: '2.', A7: 'x' });
  });

  test('use them also where each has a name and a price of its own, or opens with what the last one left', () => {
    const sheet = sheetOf({
      ...{ A5: 'P101', B5: 900, C5: '=E2', A6: 'P102', B6: 700, C6: '=IF(D5="","",D5)' },
      ...{ A7: 'Cộng', D7: '=SUM(D5:D6)' },
    });
    const framed = sheet.workbook.styles.withBorder(0, { bottom: { style: 'thin' } });
    for (const row of [5, 6, 7]) for (const column of [1, 2, 3, 4]) sheet.setStyle({ row, column }, framed);
    expect(places(addRows(sheet.workbook, lines(2, 'D5')))).toBe('D5 D6 D7');
    // The third line needs one inserted row. Its C7 opens with what D6 left, but A7 and B7 stay
    // empty, since a name and a price belong to their own line. The sum moves to D8 and grows from
    // D5:D6 to D5:D7.
    expect(contentsOf(sheet)).toEqual({
      ...{ A5: 'P101', B5: '900', C5: '=E2', A6: 'P102', B6: '700', C6: '=IF(D5="","",D5)' },
      ...{ C7: '=IF(D6="","",D6)', A8: 'Cộng', D8: '=SUM(D5:D7)' },
    });
  });

  test('leave the other captions of a framed form alone', () => {
    const sheet = sheetOf({ A5: 'Thành viên', A6: 'Ghi chú' });
    const framed = sheet.workbook.styles.withBorder(0, { bottom: { style: 'thin' } });
    for (const row of [5, 6]) for (const column of [1, 2]) sheet.setStyle({ row, column }, framed);
    addRows(sheet.workbook, lines(1, 'B5'));
    // Row 6 has the same frame as row 5 but a caption of its own, so it is no free line. A row is
    // inserted above it, and "Ghi chú" goes from A6 to A7.
    expect(contentsOf(sheet)).toMatchObject({ A5: 'Thành viên', A7: 'Ghi chú' });
  });

  // Row 6 holds what may be left of an earlier paper, and its mixture decides. A day with an
  // amount is enough for the warning in the cash book, while a running number with an amount is
  // not: A6 = 2 and C6 = 300 warn of nothing under marks or under a bare 1.
  test.each([
    ['an earlier paper', { A5: 1, B5: 'Gạch', C5: 500, A6: 2, B6: 'Cát', C6: 300 }, ['listOldLines']],
    ['marks', { A5: '{{stt}}', B5: '{{hàng}}', C5: '{{tiền}}', A6: 2, B6: 'Cát', C6: 300 }, ['listOldLines']],
    [
      'marks above words',
      { A5: 1, B5: '{{tên}}', C5: '{{ca}}', A6: 2, B6: 'Lê An', C6: 'X' },
      ['listOldLines'],
    ],
    ['a cash book', { A5: '03/11/2026', B5: 'PT1', C5: 500, A6: '04/11/2026', C6: 300 }, ['listOldLines']],
    ['marks above a rate', { A5: 1, B5: '{{hàng}}', C5: '{{tiền}}', B6: 'Thuế', C6: 8 }, []],
    ['marks above a unit', { A5: 1, B5: '{{hàng}}', C5: '{{đơn vị}}', A6: 2, C6: 'kg' }, []],
    ['marks above a number', { A5: '{{stt}}', B5: '{{hàng}}', C5: '{{tiền}}', A6: 2, C6: 300 }, []],
    ['numbers alone', { A5: 1, A6: 2, C6: 300 }, []],
  ])('tell of old lines below them in %s', (_, cells, codes) => {
    const warnings = new Warnings();
    const sheet = sheetOf(cells);
    const framed = sheet.workbook.styles.withBorder(0, { bottom: { style: 'thin' } });
    for (const cell of ['A5', 'B5', 'C5', 'A6', 'B6', 'C6']) sheet.setStyle(at(cell), framed);
    // A count of 0 fills the first line alone. No row has to be used or inserted, so the warning
    // comes from what stands in row 6.
    addRows(sheet.workbook, lines(0, 'A5', 'B5', 'C5'), warnings);
    expect(warnings.list()).toEqual(codes);
  });

  // Two lines are filled beside three printed names. Days count as old when they stand under a
  // mark, as 22 and 20 do, or when one is left below the filled lines, as the 21 in C7 is.
  test.each<[string, TestCells, string, string[]]>([
    ['days of last month are old', { C5: '{{công}}', C6: 22, C7: 20 }, 'C5 C6', ['listOldLines']],
    ['a day is left below those that are typed', { C5: 21, C6: 21, C7: 21 }, 'C5 C6', ['listOldLines']],
    ['days are typed', { C5: '{{công}}' }, 'C5 C6', []],
  ])('tell beside printed names whether %s', (_, days, cells, codes) => {
    const names = { A5: 1, B5: 'An', A6: 2, B6: 'Bình', A7: 3, B7: 'Chi' };
    const warnings = new Warnings();
    const sheet = sheetOf({ A4: 'STT', B4: 'Tên', C4: 'Công', ...names, ...days });
    expect(places(addRows(sheet.workbook, lines(1, 'C5'), warnings))).toBe(cells);
    expect(warnings.list()).toEqual(codes);
    // Without a warning the printed names must have come through unchanged. The expected sheet has
    // neither headings nor days, hence the looser match.
    if (codes.length === 0) expect(contentsOf(sheet)).toMatchObject(contentsOf(sheetOf(names)));
  });

  test('use unframed ones with names of their own that calculate the same', () => {
    // No cell has a style here. Row 6 is recognised by C6, which is C5 moved down by one row,
    // although "Bao 2" differs from "Bao 1".
    const sheet = sheetOf({
      A5: 'Bao 1',
      C5: '=B5-1',
      A6: 'Bao 2',
      C6: '=B6-1',
      A7: 'Cộng',
      C7: '=SUM(C5:C6)',
    });
    expect(places(addRows(sheet.workbook, lines(1, 'B5')))).toBe('B5 B6');
    expect(contentsOf(sheet)).toMatchObject({ A6: 'Bao 2', A7: 'Cộng' });
  });

  test('push down what stands below, and totals take the new lines in', () => {
    const sheet = sheetOf({ D7: '=SUM(D5:D6)', C5: '=B5*2', C6: '=B6*2' }, [5, 6]);
    const items = addRows(sheet.workbook, [...lines(3, 'D5', 'B5'), single('B7')]);
    // Four lines on two drawn rows need two more. D5 and B5 share these rows, so they are inserted
    // once and not once per field: the single field goes from B7 to B9, and the total from D7 to
    // D9.
    expect(places(items)).toBe('D5 D6 D7 D8 B5 B6 B7 B8 B9');
    expect(contentsOf(sheet)).toEqual({
      ...{ C5: '=B5*2', C6: '=B6*2', C7: '=B7*2', C8: '=B8*2' },
      D9: '=SUM(D5:D8)',
    });
    // An inserted row looks like the drawn ones.
    expect(sheet.styleIndex(at('D8'))).toBe(7);
  });

  test('are summed whole, though the total names their one line alone', () => {
    const sheet = sheetOf(
      {
        B5: '=D5*2',
        D6: '=SUM(D5)',
        E6: '=SUBTOTAL(9, $E$5)',
        F6: '=B2-D5+D9',
        G6: '=D5*2+D9',
        H6: '=D5+E5',
      },
      [5],
    );
    addRows(sheet.workbook, lines(2, 'D5'));
    // Two rows are inserted below row 5, so D9 becomes D11. In the rows below the list, a D5 that
    // is summed or subtracted widens to D5:D7 and keeps its "$" signs, while `D5*2` and `D5+E5` go
    // on naming the first line alone.
    expect(contentsOf(sheet)).toMatchObject({
      ...{ B5: '=D5*2', D8: '=SUM(D5:D7)', E8: '=SUBTOTAL(9, $E$5:$E$7)' },
      ...{ F8: '=B2-SUM(D5:D7)+D11', G8: '=D5*2+D11', H8: '=D5+E5' },
    });
  });

  test('are summed whole where the rows below calculate from the amount above them, but not in a copy', () => {
    const sheet = sheetOf(
      {
        ...{
          D5: '=C5*2',
          A6: 'Cộng',
          C6: '=C5',
          D6: '=D5',
          A7: 'Thuế',
          D7: '=ROUND(D5*10%,0)',
          D8: '=D5+D7',
        },
        ...{ B9: '=B5', D9: '=D5', D11: '=D5' },
      },
      [5],
    );
    // The items come cell by cell, so B5 gets "Gạo" and "Cát", and C5 gets "5" and "-".
    const typed = lines(1, 'B5', 'C5').map((item, index) => ({
      ...item,
      value: ['Gạo', 'Cát', '5', '-'][index]!,
    }));
    addRows(sheet.workbook, typed);
    // One row is inserted, so all that stands below moves down by one. The rows that follow the
    // list directly calculate from its amounts, and their C5 and D5 become sums over rows 5 and 6,
    // also inside ROUND. The rows that began as 9 and 11 only show a cell of the first line once
    // more and keep their single references.
    expect(contentsOf(sheet)).toMatchObject({
      ...{ C7: '=SUM(C5:C6)', D7: '=SUM(D5:D6)', D8: '=ROUND(SUM(D5:D6)*10%,0)', D9: '=SUM(D5:D6)+D8' },
      ...{ B10: '=B5', D10: '=D5', D12: '=D5' },
    });
  });

  test('are summed whole, though the total names a merged cell by all that it covers', () => {
    const sheet = sheetOf({ D6: '=SUM(D5:E5)', F6: '=COUNTIF($D$5:$E$5,">1")', G6: '=SUM(D5:F5)' }, [5]);
    sheet.addMerge({ from: at('D5'), to: at('E5') });
    addRows(sheet.workbook, lines(2, 'D5'));
    // D5:E5 is exactly the merged cell, so it stands for one line and becomes D5:D7, in COUNTIF
    // with its "$" signs. D5:F5 reaches beyond the merged cell and stays a sum across the first
    // line.
    const totals = { D8: '=SUM(D5:D7)', F8: '=COUNTIF($D$5:$D$7,">1")', G8: '=SUM(D5:F5)' };
    expect(contentsOf(sheet)).toEqual(totals);
  });

  test('move the lists below them, which got their lines first', () => {
    const { workbook } = sheetOf({ A6: 'x', A13: 'y' }, [5, 12]);
    // The upper list inserts two rows, which moves the lower one from A12 to A14. The items of the
    // lower list must follow, although its own second line was added before that.
    expect(places(addRows(workbook, [...lines(2, 'A5'), ...lines(1, 'A12')]))).toBe('A5 A6 A7 A14 A15');
  });

  test.each<[string, TestCells, FillItem[]]>([
    ['holds a text', { A6: 'x' }, []],
    ['looks different', {}, []],
    ['is taken by another field', {}, [single('C6')]],
  ])('use no row that %s', (reason, cells, others) => {
    const sheet = sheetOf(cells, [5, 6]);
    if (reason === 'looks different') sheet.setStyle(at('B6'), 3);
    const [, second] = addRows(sheet.workbook, [...lines(1, 'B5'), ...others]);
    // The second line is in B6 in each case, but in an inserted row. The drawn row 6 was pushed
    // down, which is why the sheet now ends in row 7.
    expect(second!.field.cell).toBe('B6');
    expect(sheet.lastCell().row).toBe(7);
  });

  test('use no cells that are merged down the sheet', () => {
    const sheet = sheetOf({}, [5, 6, 7]);
    sheet.addMerge({ from: at('B6'), to: at('B7') });
    addRows(sheet.workbook, lines(2, 'B5'));
    // A line written to B6 would have reached into row 7 as well. Both further lines get inserted
    // rows instead, and the merged range begins two rows lower.
    expect(cellName(sheet.merges[0]!.from)).toBe('B8');
  });

  test('repeat what stands beside their fields: a number goes on, a unit and a formula stay', () => {
    const sheet = sheetOf(
      { A5: 1, B5: 'old', C5: 'cái', D5: '=B5*2', E5: 1.5, F5: '=SUM(B5:B7)' },
      [5, 6, 7],
    );
    // Another unit in C7 makes row 7 no line of this list, so only row 6 is used and two rows are
    // inserted above "hộp", which ends in C9.
    sheet.setRuns(at('C7'), [{ text: 'hộp', properties: null }]);
    sheet.setNumber(at('A6'), 2);
    addRows(sheet.workbook, lines(3, 'B5'));
    // The 1 left of the field counts on to 4, while "old", "cái" and 1.5 are repeated and `B5*2`
    // follows its line. The sum in F5 is not repeated; it grows from B5:B7 to B5:B9.
    expect(contentsOf(sheet)).toEqual({
      ...{ A5: '1', B5: 'old', C5: 'cái', D5: '=B5*2', E5: '1.5', F5: '=SUM(B5:B9)' },
      ...{ A6: '2', B6: 'old', C6: 'cái', D6: '=B6*2', E6: '1.5' },
      ...{ A7: '3', B7: 'old', C7: 'cái', D7: '=B7*2', E7: '1.5' },
      ...{ A8: '4', B8: 'old', C8: 'cái', D8: '=B8*2', E8: '1.5' },
      C9: 'hộp',
    });
  });
});

test.each([
  ['09', '10', '11'],
  ['1.', '2.', '3.'],
  ['1/', '2/', '3/'],
])('a number that was typed as the text %s goes on as text', (...[first, second, third]) => {
  const sheet = sheetOf({ A5: first }, [5]);
  addRows(sheet.workbook, lines(2, 'B5'));
  // The number counts on and the sign behind it stays. The leading zero only fills up two digits,
  // so 09 is followed by 10.
  expect(contentsOf(sheet)).toEqual({ A5: first, A6: second, A7: third });
});

test.each<[string, TestCells, TestCells]>([
  ['behind the day', { A4: 'Ngày', B4: 'STT', C4: 'Việc', B5: 1 }, { B6: '2', B7: '3' }],
  ['drawn behind the day', { A4: 'Ngày', B4: 'Số\nT.T.', C4: 'Việc', B5: 1, B6: 2 }, { B6: '2', B7: '3' }],
  [
    'above the numbers of columns',
    { B3: 'STT', A4: '(1)', B4: '(2)', C4: '(3)', B5: 1 },
    { B6: '2', B7: '3' },
  ],
  ['a quantity there', { A4: 'Ngày', B4: 'SL', C4: 'Việc', B5: 1 }, { B6: '1', B7: '1' }],
])('added lines are numbered where the form has its numbers: %s', (_, cells, added) => {
  const sheet = sheetOf({ ...cells, A5: '{{ngày}}', C5: '{{việc}}' }, [5, 6]);
  // Whether the 1 in column B counts on depends on the heading above it: under "STT" the added
  // lines get 2 and 3, under "SL" the quantity 1 is repeated. A row that numbers the columns is no
  // heading, so in the third case the one above it, in row 3, decides.
  addRows(sheet.workbook, lines(2, 'A5', 'C5'));
  expect(contentsOf(sheet)).toMatchObject(added);
});

describe('formulas of a list that grows', () => {
  test('take all lines in where "$" holds the end of a range, and go on as running totals elsewhere', () => {
    const sheet = sheetOf({
      ...{ C5: '=B5/SUM($B$5:$B$6)', C6: '=B6/SUM($B$5:$B$6)', D5: '=SUM(B$5:B5)', D6: '=SUM(B$5:B6)' },
      E1: '=SUMIF(D5:D6,">1",B5:B6)',
    });
    addRows(sheet.workbook, lines(2, 'B5'));
    // $B$5:$B$6 names the whole list and becomes $B$5:$B$7 in every line, also in the two that
    // were drawn. B$5:B6 has a loose end and is a running total: the older lines keep theirs, and
    // the new one ends at B7.
    expect(contentsOf(sheet)).toEqual({
      ...{ C5: '=B5/SUM($B$5:$B$7)', C6: '=B6/SUM($B$5:$B$7)', C7: '=B7/SUM($B$5:$B$7)' },
      ...{ D5: '=SUM(B$5:B5)', D6: '=SUM(B$5:B6)', D7: '=SUM(B$5:B7)', E1: '=SUMIF(D5:D7,">1",B5:B7)' },
    });
  });

  test('take all lines in where they name each drawn one', () => {
    const sheet = sheetOf(
      { B7: 'Cộng', C7: '=Sheet1!C5+Sheet1!C6+1', D7: '=D5+D6*2', E7: '=MAX($E5, $E6)' },
      [5, 6],
    );
    addRows(sheet.workbook, lines(2, 'B5', 'C5'));
    // C5 and C6 added together are the whole list, so they turn into one SUM and the "+1" stays.
    // `D5+D6*2` weighs its lines differently and is only moved. MAX keeps its name, and its two
    // arguments become one range.
    expect(contentsOf(sheet)).toEqual({
      ...{ B8: 'Cộng', C8: '=SUM(Sheet1!C5:C7)+1', D8: '=D5+D6*2', E8: '=MAX($E5:$E7)' },
    });
  });

  test('take in the drawn lines too, though they were written for the first alone', () => {
    const sheet = sheetOf({ C5: '=RANK(B5,$B$5:$B$5)', D5: '=SUM(B$5:B5)', B9: '=SUM(B5)' });
    const framed = sheet.workbook.styles.withBorder(0, { bottom: { style: 'thin' } });
    for (const cell of ['B5', 'B6', 'B7']) sheet.setStyle(at(cell), framed);
    addRows(sheet.workbook, lines(1, 'B5'));
    // Row 6 was drawn already, so nothing moves and the total stays in B9. The ranges that knew
    // only row 5 now end at row 6, the last filled line, and not at the framed but empty row 7.
    expect(contentsOf(sheet)).toEqual({
      ...{ C5: '=RANK(B5,$B$5:$B$6)', C6: '=RANK(B6,$B$5:$B$6)' },
      ...{ D5: '=SUM(B$5:B5)', D6: '=SUM(B$5:B6)', B9: '=SUM(B5:B6)' },
    });
  });

  test('are summed whole though an empty framed row parts them from the total', () => {
    const sheet = sheetOf({ B8: '=SUM(B5:B6)', C8: '=SUM(B5:B7)' });
    const framed = sheet.workbook.styles.withBorder(0, { bottom: { style: 'thin' } });
    for (const cell of ['B5', 'B6', 'B7']) sheet.setStyle(at(cell), framed);
    addRows(sheet.workbook, lines(3, 'B5'));
    // Four lines need one row more than the three framed ones. Both totals end at B8, although one
    // of them had left out the empty row 7.
    expect(contentsOf(sheet)).toEqual({ B9: '=SUM(B5:B8)', C9: '=SUM(B5:B8)' });
  });

  test.each(['$E$2', 'E2'])(
    'go on from the line above as the drawn lines of a cash book do, after %s',
    (opening) => {
      // E5 starts from an opening balance, while E6 starts from the line above it. Added lines
      // have to follow E6; a copy of E5 would begin with the opening again.
      const cells = {
        E5: `=${opening}+C5-D5`,
        E6: '=E5+C6-D6',
        A7: 'Cộng',
        E7: '=E6',
        F7: '=IF(E6<0,"thiếu","")',
      };
      const drawn = sheetOf(cells, [5, 6]);
      expect(places(addRows(drawn.workbook, lines(1, 'C5', 'D5')))).toBe('C5 C6 D5 D6');
      // Two lines fit the two drawn rows, so every formula must be exactly as it was.
      expect(contentsOf(drawn)).toEqual(cells);

      const grown = sheetOf(cells, [5, 6]);
      addRows(grown.workbook, lines(3, 'C5', 'D5'));
      // The references to the last line move with it: `=E6` below the list becomes `=E8`, or the
      // closing balance would leave out the two new lines.
      expect(contentsOf(grown)).toEqual({
        ...{ E5: cells.E5, E6: '=E5+C6-D6', E7: '=E6+C7-D7', E8: '=E7+C8-D8' },
        ...{ A9: 'Cộng', E9: '=E8', F9: '=IF(E8<0,"thiếu","")' },
      });
    },
  );
});

describe('what stands beside a list', () => {
  // A block of its own to the right of the list. E5 counts the list and E6 calculates from E5, so
  // neither belongs to the line in its row.
  const beside = { E4: 'Tổng hợp', E5: '=COUNTA(B5:B6)', E6: '=E5*B1', E7: 'x: xong' };

  test('is none of its lines, and leaves them their drawn rows', () => {
    const sheet = sheetOf({ A5: 1, A6: 2, C5: '=B5*2', ...beside });
    expect(places(addRows(sheet.workbook, lines(2, 'B5')))).toBe('B5 B6 B7');
    // One row is inserted for the third line. E5 and E6 stay and are not repeated, only the
    // counted range grows to B7, and the text in E7 is pushed down to E8.
    expect(contentsOf(sheet)).toEqual({
      ...{ A5: '1', A6: '2', A7: '3', C5: '=B5*2', C6: '=B6*2', C7: '=B7*2' },
      ...{ E4: 'Tổng hợp', E5: '=COUNTA(B5:B7)', E6: '=E5*B1', E8: 'x: xong' },
    });
  });

  test('is repeated where it looks at the line, as a second copy of the paper does', () => {
    const sheet = sheetOf({ A5: 1, E5: '=A5', F5: '=IF(B5="","",B5)', B6: 'Cộng', F6: '=COUNTA(F5:F5)' });
    addRows(sheet.workbook, lines(1, 'B5'));
    // E5 and F5 look at cells of their own row, so they are part of the line and get copies in row
    // 6. The count below moves to F7 and takes both lines in.
    expect(contentsOf(sheet)).toEqual({
      ...{ A5: '1', E5: '=A5', F5: '=IF(B5="","",B5)', A6: '2', E6: '=A6', F6: '=IF(B6="","",B6)' },
      ...{ B7: 'Cộng', F7: '=COUNTA(F5:F6)' },
    });
  });

  test('keeps a total of its own', () => {
    const cells = { E5: '1', E6: '2', E7: '=SUM(E5:E6)' };
    const sheet = sheetOf(cells, [5, 6, 7, 8]);
    addRows(sheet.workbook, lines(3, 'B5'));
    // The four lines fit rows 5 to 8. The total in E7 stands beside the list, so it neither widens
    // nor makes the numbers in column E count on.
    expect(contentsOf(sheet)).toEqual(cells);
  });

  test('is none of its frame, though it touches it', () => {
    const sheet = sheetOf({ B4: 'Tên', C4: 'A', C5: 'B', D4: 300, D5: 200 });
    // Only column B is framed, so the filled cells in C and D touch the frame without being inside
    // it. Nothing of them may be copied into row 6.
    for (const cell of ['B4', 'B5', 'B6']) {
      sheet.setStyle(at(cell), sheet.workbook.styles.withBorder(0, { bottom: { style: 'thin' } }));
    }
    addRows(sheet.workbook, lines(1, 'B5'));
    expect(contentsOf(sheet)).toEqual({ B4: 'Tên', C4: 'A', C5: 'B', D4: '300', D5: '200' });
  });

  test('is another list when it has fields, with numbers of its own', () => {
    const sheet = sheetOf({ A5: 1, E5: 1, C6: 'Cộng' });
    addRows(sheet.workbook, lines(1, 'B5', 'F5'));
    // Each field has a number to its left, A5 for B5 and E5 for F5, and both count on in the same
    // row 6.
    expect(contentsOf(sheet)).toEqual({ A5: '1', A6: '2', E5: '1', E6: '2', C7: 'Cộng' });
  });
});

test.each<[string, TestCells]>([
  ['1', { A5: 1, A6: 2, A7: 3 }],
  ['a mark', { A5: '{{stt}}', A6: '2.', A7: '3.' }],
  ['a formula', { A5: 1, A6: '=A5+1', A7: '=A6+1' }],
  ['a dotted blank', { A5: '……', A6: '……', A7: '……' }],
])('a field on %s uses the lines in which the form has printed the same or their number', (_, cells) => {
  const sheet = sheetOf(cells, [5, 6, 7]);
  expect(places(addRows(sheet.workbook, lines(2, 'A5', 'B5')))).toBe('A5 A6 A7 B5 B6 B7');
  // In the case with formulas A6 held `=A5+1`. The field has a line of its own there, so the
  // formula must be gone.
  expect(sheet.hasFormula(at('A6'))).toBe(false);
});

test('a line that says "and so on" is the next one', () => {
  const sheet = sheetOf({ A5: 1, A6: 2, A7: '…', C7: '...', A8: 'Cộng' }, [5, 6, 7]);
  addRows(sheet.workbook, lines(3, 'B5', 'C5'));
  // The "…" in A7 gives way to the number 3, and the "..." in C7 is cleared. Only the fourth line
  // needs an inserted row, which moves "Cộng" to A9.
  expect(contentsOf(sheet)).toEqual({ A5: '1', A6: '2', A7: '3', A8: '4', A9: 'Cộng' });
});

test('the drawn lines that a list uses are shown', () => {
  const sheet = sheetOf({ A5: 1, A6: 2, A7: 3 });
  // Both rows below the first line are hidden, but only row 6 will be used.
  for (const row of [6, 7]) sheet.rows.get(row)!.node.attributes.hidden = '1';
  addRows(sheet.workbook, lines(1, 'B5'));
  // The used row 6 is shown again with a height of 15. Row 7 stays hidden and counts as 0.
  expect([6, 7].map((row) => sheet.rowHeight(row))).toEqual([15, 0]);
});

test('whoever sees the preview is told when the marks of a list stand in a row that is not repeated', () => {
  const warnings = new Warnings();
  // Two fields in row 20 with the patterns {tên} and {tiền}, which are filled once. They name what
  // the list in row 5 has as its labels, and that match is what the warning is about.
  const copies = ['B20', 'C20'].map((cell, index) => {
    const pattern = `{${['tên', 'tiền'][index]}}`;
    return { field: field(cell, { source: 'pattern', pattern, isRepeated: false }), value: '', offset: 0 };
  });
  const marked = lines(1, 'B5', 'C5').map((item) => {
    const label = item.field.cell === 'B5' ? 'tên' : 'tiền';
    return { ...item, field: { ...item.field, label } };
  });
  // The two lines fit the drawn rows, so the warning does not depend on inserted rows.
  addRows(sheetOf({}, [5, 6]).workbook, [...marked, ...copies], warnings);
  expect(warnings.list()).toEqual(['listCopies']);
});

test('what the heading says too stands in every line, but not what is merged down or beside the list', () => {
  const sheet = sheetOf({ A4: 'Khách', B4: 'Hàng', C4: 'Ký' });
  sheet.addMerge({ from: at('C5'), to: at('C6') });
  const repeats = ['A5', 'C5', 'E5'].map((cell) => ({
    ...{ field: field(cell, { source: 'pattern', pattern: '{Khách}', isRepeated: false }), value: 'An' },
    offset: 0,
  }));
  // The heading in A4 says "Khách" like the pattern, so A5 gets a further line in A6, which is
  // added behind all given items. C5 is merged down over both lines, and E5 stands beside the
  // list, so each of them remains a single item.
  expect(places(addRows(sheet.workbook, [...lines(1, 'B5'), ...repeats]))).toBe('B5 B6 A5 C5 E5 A6');
});

test('whoever sees the preview is told when the two rows of each item are torn apart', () => {
  const warnings = new Warnings();
  // Two repeated fields one below the other are taken as two lists, each with a further line, and
  // not as one item of two rows.
  addRows(sheetOf({}, [5, 6]).workbook, lines(1, 'B5', 'B6'), warnings);
  expect(warnings.list()).toEqual(['listRows']);
});

test('a rate that stands right of the first field is the same in every line', () => {
  const sheet = sheetOf({ C5: 200_000, D5: '=B5*C5' }, [5, 6]);
  sheet.setNumber(at('C6'), 200_000);
  expect(places(addRows(sheet.workbook, lines(2, 'B5')))).toBe('B5 B6 B7');
  // C7 repeats 200000 and does not count on to 200001. The first two lines already agree, and only
  // the third needs an inserted row.
  expect(contentsOf(sheet)).toMatchObject({ C6: '200000', C7: '200000', D7: '=B7*C7' });
});

test('what is merged down beside the lines stands there once, beside the new ones too', () => {
  const sheet = sheetOf({ C5: 500, D5: 'Quản đốc ký' }, [5, 6, 7]);
  sheet.addMerge({ from: at('C5'), to: at('C6') });
  sheet.addMerge({ from: at('D5'), to: at('D7') });
  addRows(sheet.workbook, lines(4, 'B5'));
  expect(contentsOf(sheet)).toEqual({ C5: '500', D5: 'Quản đốc ký' });
  // Five lines on three drawn rows need two more at the end. C5:C6 ends inside the list and stays
  // as it was; D5:D7 covers the list down to its last drawn line and stretches to D9.
  expect(sheet.merges.map(({ to }) => cellName(to))).toEqual(['C6', 'D9']);
});

describe('a formula that looks at another row', () => {
  // With rows 5 and 6 drawn, a count of 1 still fits, while 2 needs a new row. The result is the
  // places, followed by the codes of the warnings.
  const grow = (cells: TestCells, count: number) => {
    const warnings = new Warnings();
    const items = addRows(sheetOf({ B1: 2000, ...cells }, [5, 6]).workbook, lines(count, 'B5'), warnings);
    return [places(items), ...warnings.list()];
  };

  test('keeps a list from growing, for no new line would have it', () => {
    // One row lower, B1 would become B2, so the formula has no copy that surely means the same.
    // While the drawn rows suffice this is only a warning; as soon as a row would have to be
    // inserted, it is an error that names the cell.
    expect(grow({ C5: '=B5*B1' }, 1)).toEqual(['B5 B6', 'listFormulas']);
    expect(() => grow({ C5: '=B5*B1' }, 2)).toThrow(
      expect.objectContaining({ code: 'TEMPLATE_CELL', details: { cell: 'C5', reason: 'listFormula' } }),
    );
  });

  test('is in new lines too when the drawn ones show what it goes on looking at', () => {
    const sheet = sheetOf({ C5: '=B5*B1', C6: '=B6*B1', A7: 'Cộng' }, [5, 6]);
    addRows(sheet.workbook, lines(3, 'B5'));
    // C6 shows which part of the formula moves: B5 became B6 and B1 stayed. The new lines can
    // follow that, so here the list may grow.
    expect(contentsOf(sheet)).toMatchObject({ C7: '=B7*B1', C8: '=B8*B1', A9: 'Cộng' });
  });

  test.each(['=B6*B1', '=B6*$B$1', '=B6*B2'])('may stand in a drawn line as %s', (formula) => {
    // Row 6 has a formula of its own, so nothing has to be copied from C5 and no warning is given,
    // whether that formula looks at B1 or at B2.
    expect(grow({ C5: '=B5*B1', C6: formula, A7: 'Cộng' }, 1)).toEqual(['B5 B6']);
  });
});

describe('lists in tables', () => {
  /** A report of an earlier month: headings in row 4, four lines with their minutes in the rows 5 to 8, below them a text. */
  function report(rest = ''): Sheet {
    // Each cell carries the number of its row in its contents, so after rows went one can still
    // tell which ones are left. All rows begin hidden.
    const rows = [4, 5, 6, 7, 8, 9].map(
      (row) =>
        `<row r="${row}" hidden="1"><c r="A${row}" t="str"><v>Việc ${row}</v></c><c r="B${row}"><v>${row}</v></c></row>`,
    );
    // The table covers rows 4 to 8, its headings included. Row 9 lies just below it and must
    // outlive the clearing.
    return workbookOfParts([`<sheetData>${rows.join('')}</sheetData>${rest}`], {
      'xl/_rels/sheet1.xml.rels': relationships(['table', 'table.xml']),
      'xl/table.xml':
        '<table ref="A4:B8"><autoFilter ref="A4:B8"><filterColumn colId="0"/></autoFilter></table>',
    }).sheets[0]!;
  }
  // The first and the last row of the sheet's first table.
  const tableRows = (sheet: Sheet) => sheet.tables().map(({ range }) => [range.from.row, range.to.row])[0];

  test('lose their old rows and grow with the new ones', () => {
    const sheet = report();
    // Rows 6 to 8 go and the first line stays for the new work. The table shrinks to rows 4 and 5,
    // and the single field in A9 follows its text to A6.
    const cleared = clearLists(sheet.workbook, [...lines(2, 'A5'), single('A9')]);
    expect(places(cleared)).toBe('A5 A5 A5 A6');
    expect([tableRows(sheet), contentsOf(sheet)]).toEqual([
      [4, 5],
      { A4: 'Việc 4', B4: '4', A5: 'Việc 5', A6: 'Việc 9', B6: '9' },
    ]);
    // The first line was hidden with the others and is shown again, since it will be filled.
    expect(sheet.rowHeight(5)).toBe(15);
    // Two rows are inserted inside the table, which now ends in row 7, and the single field is
    // pushed on from A6 to A8.
    expect(places(addRows(sheet.workbook, cleared))).toBe('A5 A6 A7 A8');
    expect(tableRows(sheet)).toEqual([4, 7]);
  });

  test('keep what their first line says while no other one is filled', () => {
    const sheet = report();
    // Empties the whole list before "giờ" is written back to B5. With no other line filled, that
    // text belongs to the blank form and stays.
    for (const row of [5, 6, 7, 8]) for (const column of [1, 2]) sheet.setRuns({ row, column }, []);
    sheet.setRuns(at('B5'), [{ text: 'giờ', properties: null }]);
    clearLists(sheet.workbook, lines(1, 'A5'));
    expect(contentsOf(sheet)).toMatchObject({ B5: 'giờ' });
  });

  test('never use free rows below the table', () => {
    const sheet = report();
    const cleared = clearLists(sheet.workbook, lines(1, 'A5'));
    // After the clearing the table ends in row 5, and row 6 is the former row 9. Emptying it makes
    // it a free row, but one outside the table, so a row is inserted and the table ends in row 6.
    for (const cell of ['A6', 'B6']) sheet.setRuns(at(cell), []);
    addRows(sheet.workbook, cleared);
    expect(tableRows(sheet)).toEqual([4, 6]);
  });

  test('use their free rows, whatever stands beside them', () => {
    const sheet = report();
    // D6 is outside the table, which has only columns A and B, so its text does not keep row 6
    // from being used. The table still ends in row 8.
    sheet.setRuns(at('D6'), [{ text: 'Tổng', properties: null }]);
    sheet.setRuns(at('A6'), [{ text: 'Việc 5', properties: null }]);
    sheet.setRuns(at('B6'), []);
    addRows(sheet.workbook, lines(1, 'B5'));
    expect(tableRows(sheet)).toEqual([4, 8]);
  });

  test('keep old rows that a merged range crosses', () => {
    // The merged range begins inside the table and ends below it. Taking out rows 6 to 8 would cut
    // through it, so the table keeps all its rows.
    const sheet = report('<mergeCells><mergeCell ref="B7:B9"/></mergeCells>');
    clearLists(sheet.workbook, lines(1, 'A5'));
    expect(tableRows(sheet)).toEqual([4, 8]);
  });

  test('cannot stand in the headings', () => {
    // Row 4 holds the headings, so a list there is refused with a code. A5 is a line of the table
    // and A9 lies below it; both are allowed.
    const { workbook } = report();
    expect(['A4', 'A5', 'A9', ''].map((cell) => checkList(workbook, field(cell)))).toEqual([
      'listInTable',
      null,
      null,
      null,
    ]);
  });
});

describe('the report of an earlier month as the form', () => {
  // Three old lines in rows 5 to 7. The cases below lay their own cells over these, so one that
  // names A6 replaces the 2.
  const month: TestCells = {
    A5: 1,
    B5: 'Lương',
    C5: 'Tốt',
    A6: 2,
    B6: 'Kho',
    C6: 'Khá',
    A7: 3,
    B7: 'Tổng hợp',
    C7: 'Đạt',
  };
  /** The fields of a report are called by their sources. */
  const report = (sources: Record<string, string>): FillItem[] =>
    Object.entries(sources).map(([cell, label]) => {
      // One item with offset 0 for each field: only the first line is filled, and `clearLists` has
      // no further lines to reckon with.
      return { field: field(cell, { label }), value: 'Việc mới', offset: 0 };
    });
  const NUMBERED = { A5: 'task.number', B5: 'task.title' };
  /** What stands from row 5 on once the old lines went, of which the first is written anew. */
  const cleared = (
    cells: TestCells,
    framed: number[] = [],
    fields: Record<string, string> = NUMBERED,
    warnings?: Warnings,
  ) => {
    const filled = Object.entries(cells).filter(([, value]) => value !== '');
    const sheet = sheetOf({ A4: 'STT', B4: 'Việc', C4: 'Đánh giá', ...Object.fromEntries(filled) });
    // The frame covers columns A to C, so a row in `framed` looks like one more line of the form,
    // even if it holds a total or a remark.
    const frame = sheet.workbook.styles.withBorder(0, { top: { style: 'thin' }, bottom: { style: 'thin' } });
    for (const row of framed) for (const column of [1, 2, 3]) sheet.setStyle({ row, column }, frame);
    clearLists(sheet.workbook, report(fields), warnings);
    // The headings and the two filled cells are the same in the cases and are left out. C5 is not
    // among them, so an old result that survived there would show up.
    const { A4, B4, C4, A5, B5, ...rest } = contentsOf(sheet);
    return rest;
  };

  test.each<[string, TestCells, number[], object]>([
    [
      'a total',
      { B8: 'Cộng', C8: '=SUM(C5:C7)', B10: 'Người lập' },
      [],
      { B6: 'Cộng', C6: '=SUM(C5:C5)', B8: 'Người lập' },
    ],
    ['single addends', { B8: 'Tổng số', C8: '=C5+C6+C7' }, [], { B6: 'Tổng số', C6: '=SUM(C5:C5)' }],
    [
      'a total that leaves out the steps',
      { A6: '-', A7: 2, B8: 'Cộng', C8: '=C5+C7' },
      [],
      { B6: 'Cộng', C6: '=SUM(C5:C5)' },
    ],
    ['a formula that looks at one of them', { B9: '=B7' }, [], { B9: '=B7' }],
    ['a typed total in the frame', { B8: 'Tổng cộng', C8: 7 }, [5, 6, 7, 8], { B6: 'Tổng cộng', C6: '7' }],
    ['numbers that count on', { A6: '=A5+1', A7: '=A6+1', B9: 'Người lập' }, [], { B7: 'Người lập' }],
    ['free lines', { A8: 4, B9: 'Cộng' }, [5, 6, 7, 8], { A6: '2', A7: '3', A8: '4', B9: 'Cộng' }],
    ['what stands beside them', { F6: 'Ghi chú' }, [], { F6: 'Ghi chú' }],
    ['a remark in the frame', { B8: 'Nhận xét: tốt' }, [5, 6, 7, 8], { B6: 'Nhận xét: tốt' }],
    ['a second list', { A8: 1, B8: 'Kế hoạch' }, [5, 6, 7, 8], { A6: '1', B6: 'Kế hoạch' }],
    ['another section', { A8: 'B.', B8: 'Kế hoạch' }, [5, 6, 7, 8], { A6: 'B.', B6: 'Kế hoạch' }],
    [
      'steps and an empty row between them',
      { C5: '05/11/2026', A6: '-', A7: 'a)', B7: 'Xếp', A9: 2, B9: 'Nhập', C9: '07/11/2026' },
      [5, 6, 7, 8, 9],
      {},
    ],
    [
      'a title between them',
      { A7: 'II', B7: 'Việc phát sinh', C7: '', A8: 3, B8: 'Họp' },
      [5, 6, 7, 8],
      { A6: 'II', B6: 'Việc phát sinh', A7: '3', B7: 'Họp' },
    ],
    ['a section of another sign', { A8: '4.', B8: 'Khó khăn' }, [], { A6: '4.', B6: 'Khó khăn' }],
    [
      'a heading behind an empty row',
      { A9: '4.', B9: 'Khó khăn', C9: 'Máy in' },
      [],
      { A7: '4.', B7: 'Khó khăn', C7: 'Máy in' },
    ],
    [
      'a section behind an empty row',
      { A9: 4, B9: 'Kiến nghị', C9: 'Máy in' },
      [],
      { A7: '4', B7: 'Kiến nghị', C7: 'Máy in' },
    ],
    [
      'a section that has lines of its own',
      { A8: 4, B8: 'Công tác hành chính', B9: '- Văn thư' },
      [5, 6, 7, 8, 9],
      { A6: '4', B6: 'Công tác hành chính', B7: '- Văn thư' },
    ],
    ['a numbered total', { A8: 4, B8: 'Tổng cộng' }, [], { A6: '4', B6: 'Tổng cộng' }],
    [
      'a running total',
      { D5: '=C5', D6: '=D5+C6', D7: '=D6+C7' },
      [],
      { D5: '=C5', D6: '=D5+C6', D7: '=D6+C7' },
    ],
  ])('gives up its lines, with %s', (_, cells, framed, rest) => {
    // Old lines go in one of two ways. Mostly rows 6 and 7 are taken out and what follows moves
    // up, as a total does from row 8 to row 6, its sum shrinking to C5:C5. Where something depends
    // on these rows, such as a note in F6 or a formula that looks at B7, they are only emptied,
    // and the rest keeps its place.
    expect(cleared({ ...month, ...cells }, framed)).toEqual(rest);
  });

  test('gives up framed lines without a number that have a day', () => {
    // What must be left at the end, apart from the first day and the remark; the cells of `steps`
    // are laid over it for the start.
    const rest = { A4: 'STT', B4: 'Việc', C4: 'Hạn', A5: '1', B5: 'Kho' };
    const steps = {
      C5: 46331,
      B6: 'Lập tổ',
      C6: 46332,
      A7: 2,
      B7: 'Lương',
      C7: 46333,
      B8: 'Nhận xét',
      C8: 'Tốt',
    };
    const sheet = sheetOf({ ...rest, ...steps });
    const { styles } = sheet.workbook;
    const frame = styles.withBorder(0, { top: { style: 'thin' }, bottom: { style: 'thin' } });
    for (const row of [5, 6, 7, 8]) {
      for (const column of [1, 2]) sheet.setStyle({ row, column }, frame);
      // All four rows have the format of a day in column C, so the format alone does not tell a
      // line from the remark. Row 6 has a real day there, row 8 has the word "Tốt".
      sheet.setStyle({ row, column: 3 }, styles.withNumberFormat(frame, 'dd/mm/yyyy'));
    }
    clearLists(sheet.workbook, lines(1, 'A5', 'B5', 'C5'));
    // Rows 6 and 7 went and the remark moved up from row 8 to row 6. The number 46331 in C5 reads
    // as 05/11/2026 through its format.
    expect(contentsOf(sheet)).toEqual({ ...rest, C5: '05/11/2026', B6: 'Nhận xét', C6: 'Tốt' });
  });

  test('gives up its lines beside a merged cell, which says nothing more where there were several', () => {
    // Takes column C out of the month, because the merged cells below are to fill it.
    const { C5, C6, C7, ...counted } = month;
    const states = { D5: 'Xong', D6: 'Xong', D7: 'Xong' };
    const merged = (...groups: [name: string, from: number, to: number][]) => {
      const sheet = sheetOf({ A4: 'STT', B4: 'Việc', C4: 'Tổ', ...counted, ...states, B8: 'Cộng' });
      for (const [name, from, to] of groups) {
        sheet.setRuns({ row: from, column: 3 }, [{ text: name, properties: null }]);
        sheet.addMerge({ from: { row: from, column: 3 }, to: { row: to, column: 3 } });
      }
      clearLists(sheet.workbook, report({ ...NUMBERED, D5: 'task.status' }));
      return contentsOf(sheet);
    };
    const rest = { A4: 'STT', B4: 'Việc', C4: 'Tổ', A5: '1', B5: 'Lương', D5: 'Xong', B8: 'Cộng' };
    // One merged cell over all three lines is true of the new work as well and keeps its text.
    // With one group for rows 5 and 6 and another for row 7, neither name holds for the new line,
    // so both go. "Cộng" is still in row 8, so the lines were emptied and not taken out.
    expect(merged(['Kế toán', 5, 7])).toEqual({ ...rest, C5: 'Kế toán' });
    expect(merged(['Kế toán', 5, 6], ['Kho', 7, 7])).toEqual(rest);
  });

  test('says nothing of the new work that its only line said, but what a blank form says of each', () => {
    // With a title beside it, "Tốt" was said of old work and goes, though there is only this one
    // line. Without a title, "giờ" is a unit that the blank form prints, and it stays.
    expect(cleared({ A5: 1, B5: 'Lương', C5: 'Tốt' })).toEqual({});
    expect(cleared({ A5: 1, C5: 'giờ' })).toEqual({ C5: 'giờ' });
  });

  test('gives up the lines of a filter, which may also have the total', () => {
    const sheet = sheetOf({ A4: 'STT', B4: 'Việc', C4: 'Đánh giá', ...month, B8: 'Cộng' });
    // The filter reaches down to row 8 and so includes the total. The total still must not go as a
    // line; it moves up to row 6.
    sheet.root.children.push(sibling(sheet.root, 'autoFilter', { ref: 'A4:C8' }));
    clearLists(sheet.workbook, lines(1, 'A5', 'B5'));
    expect(contentsOf(sheet)).toMatchObject({ A5: '1', B6: 'Cộng' });
  });

  test.each<[string, TestCells, cleared: string, left?: string]>([
    ['further groups', { A8: 'II. Kho', A9: 1, B9: 'Nhập', A10: 2, B10: 'Xuất', B11: 'Cộng' }, '5–7', '9–10'],
    [
      'a plan',
      { A8: 'Cộng', A10: 'STT', B10: 'Kế hoạch', A11: 1, B11: 'Mua máy in', C11: 'An', B13: 'Người lập' },
      '5–7',
      '11',
    ],
    [
      'what is due in the next month, above standing duties',
      {
        ...{ A9: 'VIỆC THÁNG TỚI', A10: 'STT', B10: 'Nội dung', A11: 1, B11: 'Mua máy in' },
        ...{ A13: 'VIỆC THƯỜNG XUYÊN', A14: 'STT', B14: 'Nội dung', A15: 1, B15: 'Trực điện thoại' },
      },
      '5–7',
      '11',
    ],
    [
      'standing duties, though one has its day',
      { A9: 'STT', B9: 'Nhiệm vụ', A10: 1, B10: 'Trực', A11: 2, B11: 'Nộp thuế', C11: '20/12/2026' },
      '5–7',
    ],
    ['more work', { A10: 'STT', B10: 'Việc', C10: 'Kết quả', A11: 1, B11: 'Kho', C11: 'Tốt' }, '5–7', '11'],
    ['its remarks', { B8: '- Máy in hỏng', B10: '- Thiếu giấy', B12: 'Người lập' }, '5–7', '8, 10'],
    ['its signatures', { B9: 'Người lập', C9: 'Trưởng phòng' }, '5–7'],
  ])('keeps the rows of %s, and names those that go or may be old lines', (_, cells, gone, left) => {
    const sheet = sheetOf({ A4: 'STT', B4: 'Việc', C4: 'Đánh giá', ...month, ...cells });
    const warnings = new Warnings();
    clearLists(sheet.workbook, report(NUMBERED), warnings);
    // Compares the texts without their cells, since the rows below the list may have moved up.
    expect(Object.values(contentsOf(sheet))).toEqual(
      expect.arrayContaining(Object.values(cells).map(String)),
    );
    // Both name the rows by their numbers before anything was taken out: `gone` for the lines that
    // were cleared, `left` for those that stay in the sheet but may be old.
    expect(warnings.places()).toEqual({ listClearedLines: [gone], ...(left && { listOldLines: [left] }) });
  });

  test.each<[string, TestCells, string[]]>([
    [
      'a question amid the work',
      { C5: 'Xong', B6: 'Tình hình nhân sự', C6: '', C7: 'Đã in' },
      ['5–7 (“Tình hình nhân sự”)'],
    ],
    ['no work that says how far it went', { C5: 'Xong', C6: 'Đang in', C7: 'Chờ ký' }, ['5–7']],
    ['no steps', { C5: 'Xong', A6: '-', B6: 'Lập biểu', C6: '', C7: 'Xong' }, ['5–7']],
    [
      'what stood in the first blank line',
      { B5: '', C5: 'Ghi rõ lý do nếu chưa xong việc đúng hạn đã định', A7: '', B7: '', C7: '' },
      ['5 (“Ghi rõ lý do nếu chưa xong việc đúng hạn…”)'],
    ],
  ])('names by its words %s', (_, cells, places) => {
    const warnings = new Warnings();
    // Column C is a field here too, so the status of the old work is known as such and only
    // unusual words have to be named.
    cleared({ ...month, ...cells }, [5, 6, 7], { ...NUMBERED, C5: 'task.status' }, warnings);
    // The rows are followed by words where a text went that may have been more than old work. A
    // long text is cut between two words, here after "đúng hạn", and gets an ellipsis.
    expect(warnings.places().listClearedLines).toEqual(places);
  });

  test.each<[string, TestCells, framed: number[], string[]]>([
    [
      'names the old lines that an empty row parts from the headings',
      { A6: 1, B6: 'Kho', C6: 'Tốt' },
      [5, 6],
      ['6'],
    ],
    ['names nobody who signs a blank form', { B7: 'Lê An', C7: 'Vũ Bình' }, [5, 6], []],
  ])('%s', (_, cells, framed, places) => {
    const warnings = new Warnings();
    cleared(cells, framed, NUMBERED, warnings);
    // In the first case row 5 is blank and row 6 still holds numbered work: it stays, but is
    // named. Two names without a number or a result are signatures and cause no warning.
    expect(warnings.places().listOldLines ?? []).toEqual(places);
  });

  test.each<[string, TestCells, string[]]>([
    [
      'what came of them, and what has nothing but a name stays below',
      { A9: 4, B9: 'Hàng tồn' },
      ['Hàng tồn'],
    ],
    ['another number than the next', { A7: 4 }, []],
    ['nothing, above one that does', { C6: '' }, []],
    ['what belongs to the line above', { A7: '' }, []],
    ['a result behind what may be asked', { B7: 'Công nợ tháng 1' }, []],
    ['what a group is called', { A7: '', B7: 'Tổ xe', C7: '' }, ['Tổ xe', 'Họp']],
    ['what superiors ask', { B7: 'Khó khăn trong tháng' }, ['Khó khăn trong tháng', 'Họp']],
    ['what no work does', { B7: 'Bạn cần gì?' }, ['Bạn cần gì?', 'Họp']],
  ])('gives up framed lines that say %s', (_, cells, rest) => {
    // "Họp" in row 8 is ordinary work behind the line that a case changes. If it is among the
    // rest, the clearing stopped at the changed line above it; if it is missing, that line was
    // taken for work as well.
    const work = { ...month, A8: 4, B8: 'Họp', C8: 'Tốt', ...cells };
    const left = Object.entries(cleared(work, [5, 6, 7, 8, 9]));
    // Looks at column B only, from top to bottom.
    expect(left.flatMap(([name, text]) => (name.startsWith('B') ? text : []))).toEqual(rest);
  });

  test.each<[string, TestCells, object]>([
    ['a section', { A8: 'Khó khăn' }, { A6: 'Khó khăn' }],
    ['the signatures', { A8: 'Người lập', C8: 'Quản lý' }, { A6: 'Người lập', C6: 'Quản lý' }],
  ])('gives up framed lines without numbers, down to %s', (_, cells, rest) => {
    const work = { A5: 'Lương', B5: 'Tốt', A6: 'Kho', A7: 'Họp', B7: '07/11/2026' };
    // With the title in column A there are no numbers to go by, only the frame. The section and
    // the signatures are framed like the work and still stay, moving up from row 8 to row 6.
    expect(cleared({ ...work, ...cells }, [5, 6, 7, 8], { A5: 'task.title' })).toEqual(rest);
  });

  test('gives up lines with days that have neither numbers nor a frame', () => {
    const work = { A5: '02/11/2026', B5: 'Lương', C5: 'Tốt', A6: '03/11/2026', B6: 'Kho' };
    const fields = { A5: 'task.done', B5: 'task.title' };
    // The days in column A mark the lines. The last row has a day as well, but "Người lập" beside
    // it makes it a signature, so it only moves up from row 7 to row 6.
    expect(cleared({ ...work, A7: '30/11/2026', B7: 'Người lập' }, [], fields)).toEqual({
      A6: '30/11/2026',
      B6: 'Người lập',
    });
  });

  test.each<[string, TestCells, string[]]>([
    ['a new line', {}, ['Trực cổng', 'Tưới cây', '', 'Người lập']],
    [
      'those of last month',
      { A7: 1, B7: 'Kho', C7: 'Xong', A8: 2, B8: 'Họp', C8: 'Xong' },
      ['Trực cổng', 'Tưới cây', 'Kho'],
    ],
  ])('keeps the duties that a superior has listed, and begins below them in %s', (_, cells, titles) => {
    // Two numbered titles without any result, which are duties and not old work. The signature is
    // added only where a case brings no lines of last month.
    const duties = {
      A5: 1,
      B5: 'Trực cổng',
      A6: 2,
      B6: 'Tưới cây',
      ...(cells.B7 ? {} : { B7: 'Người lập' }),
    };
    const sheet = sheetOf({ A4: 'STT', B4: 'Việc', C4: 'Kết quả', ...duties, ...cells });
    // The fields stood in row 5 and come back in row 7, below the duties. In the first case a row
    // is made for them, which pushes the signature to row 8; in the second they take over the row
    // of "Kho".
    expect(places(clearLists(sheet.workbook, lines(0, 'A5', 'B5', 'C5')))).toBe('A7 B7 C7');
    const shown = titles.map((_, index) => sheet.displayText({ row: index + 5, column: 2 }));
    expect(shown).toEqual(titles);
    // The row behind the last expected title must be empty, which in the second case shows that
    // "Họp" is gone from row 8.
    expect(sheet.displayText({ row: 5 + titles.length, column: 2 })).toBe('');
  });

  test('says of no new line whose the first one was, also where the others stay', () => {
    const others = { A6: 'Kho', B6: 'Chị Hoa', C6: 'Tốt' };
    const sheet = sheetOf({ A4: 'Việc', B4: 'Người', C4: 'Kết quả', A5: 'Lương', B5: 'Anh Bình', ...others });
    clearLists(sheet.workbook, lines(1, 'A5', 'C5'));
    // Column B has no field, so "Anh Bình" would be left beside work that is not his. The second
    // line keeps its name, because its own work stays in the sheet.
    expect(contentsOf(sheet)).not.toHaveProperty('B5');
    expect(contentsOf(sheet)).toMatchObject(others);
  });

  test.each<[string, TestCells]>([
    ['is empty', { A6: 2, B6: 'Việc đột xuất' }],
    ['is dotted', { B5: '……', A6: 2, B6: '……' }],
  ])('is none where the first line %s', (_, cells) => {
    const { B5, ...others } = cells;
    // A first line that is empty or only dotted says that this is a blank form. The 2 and the text
    // beside it are then part of the form and must not be cleared. B5 is left out of the
    // comparison, as `cleared` drops it.
    expect(cleared({ A5: 1, ...cells })).toEqual({ ...others, A6: '2' });
  });
});

test('a list below ten thousand short lines finds its numbers in its headings', () => {
  const sheet = sheetOf({});
  // Fills 9,999 rows above the list with one number each. A search for headings that is slow for
  // each of them would end in a timeout rather than in a wrong place.
  for (let row = 1; row < 10_000; row += 1) sheet.setNumber({ row, column: 2 }, 1);
  sheet.setNumber({ row: 10_000, column: 1 }, 1);
  expect(places(addRows(sheet.workbook, lines(1, 'B10000')))).toBe('B10000 B10001');
});

test('a list row as wide as the sheet is repeated without searching it once per cell', () => {
  const sheet = sheetOf({});
  for (let column = 1; column <= MAX_COLUMN; column += 1) sheet.setNumber({ row: 5, column }, 1);
  addRows(sheet.workbook, lines(3, 'B5'));
  // The fourth line is in row 8. Column A lies left of the field and counts on to 4, while the
  // last column lies right of it and repeats the 1.
  expect([1, MAX_COLUMN].map((column) => sheet.rawText({ row: 8, column }))).toEqual(['4', '1']);
});
