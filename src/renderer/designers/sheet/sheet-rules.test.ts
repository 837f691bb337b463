/*
 * Checks the sheet editor's rules without drawing a component: how keys move a selection, how
 * tables go to and from the clipboard, and what fills, decimal steps and spare cells come out.
 * Sheets are built by cell name, where a name such as C2:D4 makes a merged cell, and selections
 * are compared as range names. The clipboard tests use `DataTransfer` and `DOMParser`, so they
 * need a browser-like environment.
 */
import { parseRange } from '@qor/core/cells';
import { describe, expect, it } from 'vitest';
import { PLAIN_STYLE, sheetPreview } from '../../testing/sheet-previews';
import { formatClipboardTable, rangeToHtmlTable, readClipboardTable } from './clipboard-text';
import { fillEdit, stepDecimals } from './commands';
import { withSpareCells } from './grid';
import { sheetKeyCommand } from './keys';
import { extendSelection, rangeRef } from './selection';

const range = (name: string) => parseRange(name)!;

describe('keys', () => {
  const view = sheetPreview({ A1: 'x', A2: 'x', A3: 'x', 'C2:D4': 'gộp', F3: 'x', B7: 'x', A10: 'x' });

  // Splits a name such as `Ctrl+Shift+Home` into held keys and the last part, the key itself.
  // `hasClip` is false throughout, so the Escape case below speaks only for that state.
  function commandOf(keys: string, selection = range('A1')) {
    const [ctrlKey, shiftKey, altKey] = ['Ctrl+', 'Shift+', 'Alt+'].map((held) => keys.includes(held));
    const press = { key: keys.split('+').at(-1)!, ctrlKey: ctrlKey!, shiftKey: shiftKey!, altKey: altKey! };
    return sheetKeyCommand({ ...press, metaKey: false }, { view, selection, hasClip: false });
  }

  // Ctrl+ArrowDown stops at the end of a filled run (A3), then at the next filled cell (A10), then
  // at the grid's last row (A20). Ctrl+End picks F10, where the last used column and row cross,
  // though that cell is blank. From C1, Shift+ArrowDown meets the merged cell and widens to column
  // D; Shift+ArrowUp then gives up the rows but keeps D, hence C1:D1.
  it.each([
    ['B3', 'ArrowRight', 'C2:D4'],
    ['C2', 'ArrowDown', 'C5'],
    ['A1', 'ArrowUp ArrowLeft', 'A1'],
    ['B2', 'Shift+Tab Shift+Enter', 'A1'],
    ['A1', 'Ctrl+ArrowDown', 'A3'],
    ['A3', 'Ctrl+ArrowDown', 'A10'],
    ['A10', 'Ctrl+ArrowDown Ctrl+ArrowDown', 'A20'],
    ['A4', 'Ctrl+ArrowRight', 'C2:D4'],
    ['F9', 'Ctrl+ArrowRight', 'F9'],
    ['B2', 'Shift+ArrowDown Shift+ArrowDown', 'B2:B4'],
    ['B2', 'Shift+ArrowDown Shift+ArrowUp Shift+ArrowUp', 'B1:B2'],
    ['C2', 'Shift+ArrowRight Shift+ArrowDown', 'C2:E5'],
    ['C2', 'Ctrl+Shift+Home', 'A1:D4'],
    ['C1', 'Shift+ArrowDown Shift+ArrowUp', 'C1:D1'],
    ['B3', 'End', 'F3'],
    ['E5', 'End', 'A5'],
    ['B2', 'Ctrl+End', 'F10'],
    ['B9', 'PageDown', 'B20'],
    ['A1', 'Shift+PageDown Shift+PageDown', 'A1:A16'],
  ])('from %s, %s selects %s', (start, keys, expected) => {
    // Going to the start as a move, not by parsing its name, makes C2 select the whole merged cell
    // C2:D4.
    let selection = extendSelection(view, range('A1'), start, false);
    for (const key of keys.split(' ')) {
      // Each press works from the selection that the one before it left, so the order within a
      // case matters.
      const command = commandOf(key, selection);
      if (command?.kind === 'move')
        selection = extendSelection(view, selection, command.target, command.isMore);
      if (command?.kind === 'grow') selection = extendSelection(view, selection, command.corner, true);
    }
    expect(rangeRef(selection)).toBe(expected);
  });

  // Undefined leaves the key to the browser or to other handlers. `Process` is what browsers
  // report while an input method composes a letter, so taking it would disturb typing.
  it.each(['Ctrl+c', 'Ctrl+v', 'Ctrl+s', 'Alt+Enter', 'Escape', 'Process'])('leaves %s alone', (keys) => {
    expect(commandOf(keys)).toBeUndefined();
  });
});

describe('the clipboard', () => {
  function rowsOf(text: string, html = ''): string[][] {
    const data = new DataTransfer();
    data.setData('text/plain', text);
    data.setData('text/html', html);
    return readClipboardTable(data);
  }

  // A final line break ends the last row instead of opening another, so `a\n\n` has two rows.
  // Quotes are removed only where they enclose the whole field: `"Sen" Việt` and `21"` keep
  // theirs, and a doubled quote inside an enclosed field becomes one.
  it.each([
    ['a\tb\r\nc\r\n', [['a', 'b'], ['c']]],
    ['\n', [['']]],
    ['a\n\n', [['a'], ['']]],
    ['"hai\ndòng"\t"ống ""A"""', [['hai\ndòng', 'ống "A"']]],
    ['"Sen" Việt\t21"\tx\ry', [['"Sen" Việt', '21"', 'xy']]],
  ])('reads %j', (text, rows) => {
    expect(rowsOf(text)).toEqual(rows);
  });

  it('takes the shape of a table from its HTML where the text has a line for each paragraph', () => {
    // The name spans two rows and 007 two columns, so the places they cover must come back as
    // empty strings to keep the columns aligned.
    const html = `<table>
      <tr><td rowspan="2"><p>
        Họ   tên</p></td><td colspan="2"><p>007</p></td></tr>
      <tr><td><p><b>Lê</b> Hà</p>
        <p>hai<br>ba</p></td><td><p><br></p></td></tr></table>`;
    expect(rowsOf('Họ tên\n007\nLê Hà\nhai\nba\n\n', html)).toEqual([
      ['Họ tên', '007', ''],
      ['', 'Lê Hà\nhai\nba', ''],
    ]);
    // The first line of this text is not in the HTML table, so the text wins and gives six rows;
    // following the HTML would lose that line.
    expect(rowsOf('Trên bảng\nHọ tên\n007\nLê Hà\nhai\nba', html)).toHaveLength(6);
  });

  it('reads back what it writes', () => {
    const view = sheetPreview({ A1: 'a"b', B1: 'c\td', 'A2:B2': 'e\nf' });
    expect(rowsOf(formatClipboardTable(view, range('A1:B2')))).toEqual([
      ['a"b', 'c\td'],
      ['e\nf', ''],
    ]);
  });

  it('writes a table in which merged cells span, and no text or font name becomes markup', () => {
    const font = { ...PLAIN_STYLE.font, name: `A'"><b>`, bold: true };
    const border = { top: null, left: null, right: null, bottom: { style: 'double', color: '#FF0000' } };
    const view = sheetPreview(
      { 'A1:A2': 'trên', B2: { text: '<i>&\nx', style: 1 }, 'B3:C4': 'gộp' },
      { styles: { 0: PLAIN_STYLE, 1: { ...PLAIN_STYLE, font, border } } },
    );
    // A2:C4 starts below A1, which holds the merged cell's text, so A2 is expected as an empty
    // cell of its own.
    const html = new DOMParser().parseFromString(rangeToHtmlTable(view, range('A2:C4')), 'text/html');
    const rows = [...html.querySelectorAll('tr')].map((row) => [...row.cells]);
    // Each string is row span, column span and content: `22gộp` spans two by two, which leaves the
    // last row with one cell.
    expect(rows.map((row) => row.map((cell) => `${cell.rowSpan}${cell.colSpan}${cell.innerHTML}`))).toEqual([
      ['11', '11&lt;i&gt;&amp;<br>x', '11'],
      ['11', '22gộp'],
      ['11'],
    ]);
    // `getAttribute` returns the decoded value, so the font name's markup characters are seen as
    // plain text; its single quote is gone, as it would end the CSS string.
    expect(rows[0]![1]!.getAttribute('style')).toBe(
      `font-family:'A"><b>';font-size:10pt;font-weight:700;vertical-align:bottom;border-bottom:2.5pt double #FF0000`,
    );
  });

  it('gives numbers their value, which another country would read differently, and days none', () => {
    const styles = Object.fromEntries(
      ['#,##0 "đ"', 'dd'].map((numberFormat, index) => [index, { ...PLAIN_STYLE, numberFormat }]),
    );
    const view = sheetPreview(
      {
        A1: { text: '412,000 đ', raw: '412000', isNumber: true },
        B1: { text: '15', isNumber: true, style: 1 },
      },
      { styles },
    );
    const cells = [...rangeToHtmlTable(view, range('A1:B1')).matchAll(/<td(.*?) style="(.*?)"/g)];
    // Spreadsheets read the number from `x:num` or `sdval` instead of parsing `412,000`, whose
    // comma is a decimal sign in some countries.
    expect(cells.map(([, value]) => value)).toEqual([
      ' x:num="412000" sdval="412000" sdnum="1033;0;#,##0 &quot;đ&quot;"',
      '',
    ]);
    expect(cells[0]![2]).toContain(String.raw`mso-number-format:&quot;\#\,\#\#0\ \0022đ\0022&quot;`);
  });
});

// Several lines copy their first into the rest; a single line copies the one before it. Row 1 has
// none before it, hence undefined.
it.each([
  ['A1:C1', 'row', undefined],
  ['A2:C2', 'row', { source: 'A1:C1', range: 'A2:C2' }],
  ['A2:C5', 'row', { source: 'A2:C2', range: 'A3:C5' }],
  ['A2:C5', 'column', { source: 'A2:A5', range: 'B2:C5' }],
] as const)('fills %s by %s', (selected, axis, ranges) => {
  expect(fillEdit('Phiếu', range(selected), axis)).toEqual(
    ranges && { kind: 'pasteCells', sourceSheet: 'Phiếu', ...ranges },
  );
});

it.each([
  ['General', undefined, '0.0'],
  ['#,##0.0', '#,##0', '#,##0.00'],
  ['0.000', '0.00', undefined],
  ['0.00%', '0.0%', undefined],
  ['#,##0 "₫"', undefined, undefined],
])('steps the decimals of %s', (code, fewer, more) => {
  expect([stepDecimals(code, -1), stepDecimals(code, 1)]).toEqual([fewer, more]);
});

// With 295 rows only five more fit under the limit of 300.
it('adds spare cells only up to the largest grid', () => {
  const { rows, columns } = withSpareCells(sheetPreview({}, { rows: Array(295).fill(20) }));
  expect([rows.length, columns.length]).toEqual([300, 9]);
});
