/*
 * Checks how cell formats of a styles part are read, and how a change to one becomes a new entry.
 * Most tests parse the small part in `STYLES`, call `WorkbookStyles` with a format index, and
 * compare either the described look or the XML left in the tree. The `with…` methods return an
 * index that later calls take, so the order of calls within a test decides the expected numbers.
 */
import { describe, expect, test } from 'vitest';
import { elements, first } from '../xml';
import { parseXml } from '../xml-reader';
import { WorkbookStyles } from './styles';
import { writtenXml } from './test-file';

/**
 * Colours are found by slot, not by position here: index 0 gives `lt1`, 1 gives `dk1` and 4 gives
 * `accent1`, although the slots between are absent.
 */
const THEME = parseXml(`<a:theme><a:themeElements><a:clrScheme>
  <a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1><a:lt1><a:sysClr val="window" lastClr="FFFFFF"/></a:lt1>
  <a:accent1><a:srgbClr val="4472C4"/></a:accent1></a:clrScheme></a:themeElements></a:theme>`);

/**
 * The `x:` prefix makes lookups work on local names and new nodes take over the prefix. Format 0
 * names no font, fill or border, so each of those ids counts as 0.
 */
const STYLES = `<x:styleSheet>
  <x:fonts count="2"><x:font><x:sz val="11"/><x:color theme="1"/><x:name val="Arial"/><x:family val="2"/><x:scheme val="minor"/></x:font>
    <x:font><x:b/><x:i val="0"/><x:u val="none"/><x:strike/><x:sz val="11"/><x:color theme="1"/><x:name val="Arial"/><x:family val="2"/><x:scheme val="minor"/></x:font></x:fonts>
  <x:fills count="3"><x:fill><x:patternFill patternType="none"/></x:fill><x:fill><x:patternFill patternType="gray125"/></x:fill>
    <x:fill><x:patternFill patternType="solid"><x:fgColor theme="4" tint="0.4"/></x:patternFill></x:fill></x:fills>
  <x:borders count="1"><x:border diagonalUp="1"><x:start style="thin"><x:color rgb="FF1F4E79"/></x:start><x:right style="none"/><x:top style="thin"/><x:bottom style="hair"><x:color indexed="64"/></x:bottom></x:border></x:borders>
  <x:cellXfs count="2"><x:xf numFmtId="14"/><x:xf numFmtId="5" fontId="1" fillId="2"><x:alignment wrapText="1" indent="2" textRotation="90"/><x:protection locked="0"/></x:xf></x:cellXfs>
</x:styleSheet>`;

/**
 * Parsed anew on each call, since changing a format alters the tree and would shift the indexes
 * that other tests expect.
 */
const open = () => new WorkbookStyles(parseXml(STYLES), THEME);
/**
 * Gives the last entry of the list at `path`, which is the new one only if the call before really
 * added an entry.
 */
const written = (styles: WorkbookStyles, ...path: string[]) =>
  writtenXml(elements(first(styles.root, ...path)).at(-1)!).split('\n')[1];

test('describes a cell format as the workbook means it', () => {
  expect(open().describe(1)).toEqual({
    font: {
      name: 'Arial',
      size: 11,
      bold: true,
      italic: false,
      underline: false,
      strike: true,
      color: '#000000',
    },
    fill: '#8faadc',
    border: {
      left: { style: 'thin', color: '#1F4E79' },
      right: null,
      top: { style: 'thin', color: '#000000' },
      bottom: { style: 'hair', color: '#000000' },
    },
    numberFormat: 'General',
    horizontal: 'general',
    vertical: 'bottom',
    wrap: true,
    indent: 2,
    rotation: 90,
    shrinks: false,
  });
  // There are only two formats, so index 7 falls back to id 0 for font and fill, and to the
  // default alignment.
  expect(open().describe(7)).toMatchObject({ font: { name: 'Arial', bold: false }, fill: null, wrap: false });
  expect(open().isDate(0)).toBe(true);
});

// With tint -0.5 white is halved, 255 to about 128, hence `#808080`. A theme index without a slot
// gives null even when `indexed` is there too. Automatic colours are null here, while a border
// side shows them as black.
test.each([
  ['<c rgb="FF1F4E79"/>', '#1F4E79'],
  ['<c theme="0" tint="-0.5"/>', '#808080'],
  ['<c theme="12" indexed="2"/>', null],
  ['<c indexed="2"/>', '#FF0000'],
  ['<c indexed="64"/>', null],
  ['<c auto="1"/>', null],
])('reads the colour %s', (node, color) => {
  expect(open().color(parseXml(node))).toBe(color);
});

describe('a changed format', () => {
  test('is added at the end and keeps the rest of the old one', () => {
    const styles = open();
    expect(styles.withAlignment(1, { horizontal: 'center', wrap: false })).toBe(2);
    expect(written(styles, 'cellXfs')).toBe(
      '<x:xf numFmtId="5" fontId="1" fillId="2" applyAlignment="1">' +
        '<x:alignment wrapText="0" indent="2" textRotation="90" horizontal="center"/><x:protection locked="0"/></x:xf>',
    );
    expect(first(styles.root, 'cellXfs')!.attributes.count).toBe('3');
    expect(styles.alignment(2)).toMatchObject({ horizontal: 'center', wrap: false });
    // Format 1 still wraps, because the change above went into a copy; so its own index comes back
    // and nothing is added.
    expect(styles.withWrap(1)).toBe(1);
    expect(styles.alignment(styles.withWrap(0)).wrap).toBe(true);
  });

  test('gets custom number formats from 164 on, each once', () => {
    const styles = open();
    // Format 0 has the built-in id 14, whose code is already this one, so no copy is made.
    expect(styles.withNumberFormat(0, 'dd/mm/yyyy')).toBe(0);
    // Asking for `0.0` twice adds two cell formats, 2 and 4, that share number format 164. `#,##0`
    // uses the built-in id 3, so `numFmts` ends with two entries.
    const codes = ['0.0', '0.000', '0.0', '#,##0'].map((code) => styles.withNumberFormat(0, code));
    expect(codes).toEqual([2, 3, 4, 5]);
    expect(codes.map((index) => styles.formats[index]!.attributes.numFmtId)).toEqual([
      '164',
      '165',
      '164',
      '3',
    ]);
    expect(codes.map((index) => styles.formatCode(index))).toEqual(['0.0', '0.000', '0.0', '#,##0']);
    expect(elements(styles.root)[0]).toMatchObject({ name: 'x:numFmts', attributes: { count: '2' } });
  });

  test('shares equal fonts, fills and borders', () => {
    const styles = open();
    const struck = styles.withFont(0, { bold: true, strike: true });
    expect(styles.fonts).toHaveLength(3);
    // Bold is already set, so the patched font has the same written form as the one at place 2 and
    // is reused, though the cell format is still copied.
    expect(styles.formats[styles.withFont(struck, { bold: true })]!.attributes.fontId).toBe('2');
    expect(
      styles.fontOf(
        styles.withFont(1, { name: 'Times New Roman', size: 12.5, color: 'c00000', bold: false }),
      ),
    ).toEqual({
      name: 'Times New Roman',
      size: 12.5,
      bold: false,
      italic: false,
      underline: false,
      strike: true,
      color: '#c00000',
    });
    // Turning bold off removes its element, and with the new name `family` and `scheme` are gone
    // too.
    expect(written(styles, 'fonts')).toBe(
      '<x:font><x:i val="0"/><x:strike/><x:u val="none"/><x:sz val="12.5"/><x:color rgb="FFc00000"/><x:name val="Times New Roman"/></x:font>',
    );

    // The first call adds the fill at place 3 and the second finds it there, so the list grows
    // from three to four.
    const yellow = [0, 1].map((index) => styles.describe(styles.withFill(index, 'ffff00')).fill);
    expect([yellow, styles.fills.length]).toEqual([['#FFFF00', '#FFFF00'], 4]);
    expect(styles.formats[styles.withFill(1, null)]!.attributes.fillId).toBe('0');

    const border = styles.describe(styles.withBorder(0, { bottom: false, top: { style: 'double' } })).border;
    expect(border).toEqual({
      left: null,
      right: null,
      top: { style: 'double', color: '#000000' },
      bottom: null,
    });
    expect(written(styles, 'borders')).toBe(
      '<x:border diagonalUp="1"><x:left/><x:right style="none"/>' +
        '<x:top style="double"><x:color indexed="64"/></x:top><x:bottom/><x:diagonal/></x:border>',
    );
  });

  test('can be made in a workbook that has no lists yet', () => {
    const styles = new WorkbookStyles(parseXml('<styleSheet><dxfs/></styleSheet>'));
    expect(styles.describe(0)).toMatchObject({
      font: { name: 'Calibri', size: 11 },
      fill: null,
      border: null,
    });
    // The first change fills in the missing lists, with two standard fills, so the new fill lands
    // at place 2 and the new format at index 1.
    expect(styles.describe(styles.withFill(0, '112233'))).toMatchObject({
      fill: '#112233',
      font: { size: 11 },
    });
    expect(elements(styles.root).map((node) => node.name)).toEqual([
      'fonts',
      'fills',
      'borders',
      'cellXfs',
      'dxfs',
    ]);
  });
});

test('an entry wrapped in mc:AlternateContent counts as its fallback', () => {
  const wrapped = (entry: string) =>
    `<mc:AlternateContent><mc:Choice><other/></mc:Choice><mc:Fallback>${entry}</mc:Fallback></mc:AlternateContent>`;
  // Were the wrapped entries skipped, `fontId="1"` would find no font and the second format would
  // move to index 0.
  const styles = new WorkbookStyles(
    parseXml(`<styleSheet><fonts>${wrapped('<font><sz val="9"/></font>')}${wrapped('<font><sz val="20"/></font>')}</fonts>
      <cellXfs>${wrapped('<xf numFmtId="4"/>')}<xf numFmtId="9" fontId="1"/></cellXfs></styleSheet>`),
  );
  const bold = styles.withFont(1, { bold: true });
  const seen = [0, 1, bold].map((index) => [index, styles.formatCode(index), styles.fontOf(index).size]);
  expect(seen).toEqual([
    [0, '#,##0.00', 9],
    [1, '0%', 20],
    [2, '0%', 20],
  ]);
});
