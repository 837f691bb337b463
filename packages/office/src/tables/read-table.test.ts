import { expect, it } from 'vitest';
import { packageOf } from '../xlsx/test-file';
import { type ReadCell, readTable } from './read-table';

const text = (cell: string, value: string) =>
  `<c r="${cell}" t="inlineStr"><is><t xml:space="preserve">${value}</t></is></c>`;
const data = (rows: string) => `<sheetData>${rows}</sheetData>`;

function withStates(states: string[], sheets: string[]): Uint8Array {
  const entries = states.map(
    (state, index) => `<sheet name="S${index}" state="${state}" r:id="r${index + 1}"/>`,
  );
  return packageOf(sheets, {
    'xl/workbook.xml': `<workbook><sheets>${entries.join('')}</sheets></workbook>`,
  }).save();
}

it('reads what the cells show, in their places, without the empty rows', () => {
  const rows = `<row r="5"><c r="A5" s="3"><v>0.25</v></c><c r="B5"><f>1+1</f></c>${text('IQ5', 'too far')}</row>
    <row r="1">${text('B1', ' Họ tên ')}<c r="D1" s="1"/></row><row r="2">${text('A2', '  ')}</row><row r="3"/>`;
  expect(readTable(packageOf([data(rows)]).save())).toEqual([
    ['', 'Họ tên', '', ''],
    ['25%', ''],
  ]);
});

it('stops at 2,000 filled rows', () => {
  const rows = Array.from({ length: 3000 }, (_, index) => `<row/><row><c><v>${index + 1}</v></c></row>`);
  const read = readTable(packageOf([data(rows.join(''))]).save());
  expect([read.length, read.at(-1)]).toEqual([2000, ['2000']]);
});

it('takes the first visible sheet, and refuses a workbook without one', () => {
  const sheets = ['ẩn', 'hiện'].map((value) => data(`<row>${text('A1', value)}</row>`));
  expect(readTable(withStates(['veryHidden', 'visible'], sheets))).toEqual([['hiện']]);
  expect(() => readTable(withStates(['hidden', 'hidden'], sheets))).toThrow(
    expect.objectContaining({ code: 'TEMPLATE_INVALID' }),
  );
});

it.each<[number, string, ReadCell]>([
  [46086, 'd/m/yyyy', { text: '5/3/2026', value: '05/03/2026' }],
  [46086, 'm/d/yyyy', '05/03/2026'],
  [46086, 'mm/yyyy', { text: '03/2026', value: '05/03/2026' }],
  [46086.604166666664, 'm/d/yy h:mm AM/PM', '05/03/2026 14:30'],
  [0.604166666666667, 'h:mm AM/PM', { text: '2:30 PM', value: '14:30' }],
  [1.25, '[h]:mm', '30:00'],
  [2.345, 'General', '2,3450'],
  [12.5, 'General', '12.5'],
  [0.4, '0', { text: '0', value: '0,4' }],
  [-1234, '#,##0;[Red]#,##0', '-1234'],
  [333333.25, '#,##0', { text: '333,333', value: '333333,25' }],
  [0.12345, '0%', { text: '12%', value: '12,3450%' }],
  [912345678, '0000000000', '0912345678'],
])('reads %d as what it is, though the cell shows it as %s', (number, code, read) => {
  const styles = `<styleSheet><numFmts><numFmt numFmtId="200" formatCode="${code}"/></numFmts>
    <cellXfs><xf numFmtId="200"/></cellXfs></styleSheet>`;
  const cells = data(`<row><c><v>${number}</v></c></row>`);
  expect(readTable(packageOf([cells], { 'xl/styles.xml': styles }).save())).toEqual([[read]]);
});

it('refuses a table whose cells share one long text', () => {
  const rows = `<row>${'<c t="s"><v>0</v></c>'.repeat(200)}</row>`.repeat(100);
  const strings = `<sst><si><t>${'x'.repeat(10_000)}</t></si></sst>`;
  expect(() => readTable(packageOf([data(rows)], { 'xl/strings.xml': strings }).save())).toThrow(
    expect.objectContaining({ code: 'TEMPLATE_TOO_LARGE' }),
  );
});
