/*
 * Checks references to table columns by writing a formula into E3, beside a data row of the table,
 * recalculating the workbook and reading the text that the cell displays. A last test covers the
 * description of tables itself.
 */
import { parseCell } from '@qor/core/cells';
import { expect, it } from 'vitest';
import { describeTables } from '../tables';
import { relationships, workbookOf } from '../test-file';
import { recalculate } from './calculate';

/**
 * With one totals row, the data of A1:C4 are rows 2 and 3 alone. The escape _x000a_ is a line
 * break, which the formulas write as a real one.
 */
const TABLE = `<table displayName="Hàng" ref="A1:C4" totalsRowCount="1"><tableColumns><tableColumn name="Tên_x000a_hàng"/>
  <tableColumn name="Số [kg]"/><tableColumn name="Giá"/></tableColumns></table>`;

/** The result in row 3 of the sheet with the table "Hàng" in A1:C4. */
function resultOf(formula: string): string {
  const row = (number: number, ...values: (number | string)[]) =>
    `<row r="${number}">${values
      .map((value) =>
        typeof value === 'number' ? `<c><v>${value}</v></c>` : `<c t="str"><v>${value}</v></c>`,
      )
      .join('')}${number === 3 ? `<c r="E3"><f>${formula}</f></c>` : ''}</row>`;
  const rows = [
    row(1, 'Tên', 'Số [kg]', 'Giá'),
    row(2, 'a', 2, 10),
    row(3, 'b', 3, 20),
    row(4, 'Tổng', 5, 30),
  ];
  const workbook = workbookOf([`<sheetData>${rows.join('')}</sheetData>`], {
    'xl/_rels/sheet1.xml.rels': relationships(['table', 'table.xml']),
    'xl/table.xml': TABLE,
  });
  recalculate(workbook, { now: new Date(2026, 0, 15) });
  return workbook.sheets[0]!.displayText(parseCell('E3')!);
}

// Giá alone sums to 10 + 20 = 30, and #All adds the total for 60. A bare Hàng[Giá] takes the value
// in the formula's own row, 20. Unknown tables or columns leave the cell without text.
it.each([
  ["hàng[[#This Row],[Số '[kg']]]*Hàng[[#This Row],[Giá]]", '60'],
  ['SUM(Hàng[Giá])', '30'],
  ['SUBTOTAL(109,Hàng[Giá])', '30'],
  ["SUM(Hàng[[Số '[kg']]:[Giá]])", '35'],
  ['SUM(Hàng[[#All],[Giá]])', '60'],
  ['Hàng[[#Totals],[Giá]]&amp;Hàng[[#Headers],[Tên\nhàng]]', '30Tên'],
  ['SUMIF(Hàng[Tên\nhàng],"b",Hàng[Giá])', '20'],
  ['ROWS(Hàng)', '2'],
  ['Hàng[Giá]', '20'],
  ['SUM(Hàng[Nope])', ''],
  ['COUNTA(Hàng[Tên\r\nhàng])', '2'],
  ['LEN("a\r\nb")', '3'],
  ['SUM(Nope[Giá])', ''],
])('%s is %s', (formula, result) => {
  expect(resultOf(formula)).toBe(result);
});

// Both relationships lead to the same table file, which must yield one description.
it('describes a table once, however often its sheet names it', () => {
  const { sheets } = workbookOf(['<sheetData/>'], {
    'xl/_rels/sheet1.xml.rels': relationships(['table', 'table.xml'], ['table', 'table.xml']),
    'xl/table.xml': TABLE,
  });
  expect(describeTables(sheets[0]!)).toHaveLength(1);
});
