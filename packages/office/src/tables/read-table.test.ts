import { expect, it } from 'vitest';
import { packageOf } from '../xlsx/test-file';
import { readTable } from './read-table';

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
