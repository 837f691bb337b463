/*
 * Builds a workbook around pieces of drawing XML, has readDrawings turn them into things to draw,
 * and checks their place, colours, texts and order. The small helpers nest: text goes into shape,
 * shape into anchor, and choice wraps either an anchor or a control. Everything then passes
 * through read, which adds the theme, the relationships and a grid of even columns and rows, and
 * returns the drawings, their trimmed texts and the warnings.
 */
import { expect, it } from 'vitest';
import { createFontMetrics } from '../../font-metrics';
import { PageBudget } from '../../page-budget';
import { Warnings } from '../../page-items';
import { relationships, workbookOf } from '../test-file';
import { readDrawings } from './drawings';

/**
 * The light and dark colours are not pure white and black, so a colour that matches must have come
 * from the theme and not from a default.
 */
const THEME = `<theme><themeElements><clrScheme><dk1><srgbClr val="111111"/></dk1><lt1><srgbClr val="EEEEEE"/></lt1>
  <accent1><srgbClr val="4472C4"/></accent1></clrScheme></themeElements></theme>`;
/** What Excel gives every shape that is drawn by hand. */
const STYLE = `<style><lnRef idx="2"><schemeClr val="accent1"/></lnRef><fillRef idx="1"><schemeClr val="accent1"/></fillRef>
  <fontRef idx="minor"><schemeClr val="lt1"/></fontRef></style>`;

/**
 * Anchors count columns and rows from 0, the positions in read from 1. Column 1 here is thus the
 * second one, which starts at 50 points.
 */
const mark = (name: string, column: number, row: number) =>
  `<${name}><col>${column}</col><colOff>0</colOff><row>${row}</row><rowOff>0</rowOff></${name}>`;
/** Over two columns of 50 points and two rows of 20. */
const anchor = (inside: string, client = '') =>
  `<twoCellAnchor>${mark('from', 1, 1)}${mark('to', 3, 3)}${inside}<clientData ${client}/></twoCellAnchor>`;
const text = (words: string) => `<txBody><bodyPr/><p><r><t>${words}</t></r></p></txBody>`;
/**
 * The id is what a form control refers to by its shapeId, and hidden is a whole attribute, not a
 * value.
 */
const shape = (more: string, id = 2, hidden = '', link = '') =>
  `<sp textlink="${link}"><nvSpPr><cNvPr id="${id}" ${hidden}/></nvSpPr>${more}</sp>`;
/**
 * The fallback is empty, so what stands inside is found only by a reader that enters the Choice.
 */
const choice = (inside: string) =>
  `<AlternateContent><Choice Requires="a14">${inside}</Choice><Fallback/></AlternateContent>`;

/**
 * The keys of controls are file names, and their order counts: the drawing takes r1 among the
 * sheet's relationships, and these files follow as r2, r3 and so on.
 */
function read(anchors: string, sheetEnd = '', controls: Record<string, string> = {}) {
  // The text in A1 is what the test of linked shapes expects to be shown.
  const data =
    '<sheetData><row r="1"><c r="A1" t="inlineStr"><is><t>Trần Thị B</t></is></c></row></sheetData>';
  const names = Object.keys(controls);
  const workbook = workbookOf([`${data}<drawing r:id="r1"/>${sheetEnd}`], {
    'xl/_rels/workbook.xml.rels': relationships(
      ['worksheet', 'sheet1.xml'],
      ['styles', 'styles.xml'],
      ['theme', 'theme.xml'],
    ),
    'xl/_rels/sheet1.xml.rels': relationships(
      ['drawing', 'drawing.xml'],
      ...names.map((name): [string, string] => ['ctrlProp', name]),
    ),
    'xl/_rels/drawing.xml.rels': relationships(['image', 'sign.png']),
    'xl/drawing.xml': `<wsDr>${anchors}</wsDr>`,
    'xl/theme.xml': THEME,
    'xl/sign.png': 'png',
    ...Object.fromEntries(names.map((name) => [`xl/${name}`, controls[name]])),
  });
  const warnings = new Warnings();
  const metrics = createFontMetrics(() => ({ advance: () => 0.5, ascent: 0.8, descent: 0.2, leading: 0 }));
  const positions = { x: (column: number) => (column - 1) * 50, y: (row: number) => (row - 1) * 20 };
  const tools = { metrics, warnings, budget: new PageBudget(warnings) };
  const drawings = readDrawings(workbook.sheets[0]!, positions, tools);
  const texts = drawings.flatMap((drawing) => (drawing.texts ?? []).map((item) => item.text.trim()));
  return { drawings, texts, warnings: warnings.list() };
}

it('gives a shape the colours of its style, and its text the one that shows on them', () => {
  // A shape and its text come out as two drawings, the text second so that it lies on the fill.
  // The width of 100 is the distance from 50 to 150, where the fourth column starts.
  expect(read(anchor(shape(STYLE + text('Duyệt')))).drawings).toMatchObject([
    { x0: 50, y0: 20, width: 100, shape: { fill: '4472C4', outline: { color: '4472C4' } } },
    { texts: [{ text: 'Duyệt', font: { size: 11, color: 'EEEEEE' } }] },
  ]);
});

it.each([
  ['a hidden shape', shape(text('x'), 2, 'hidden="1"'), ''],
  ['one that is not printed', shape(text('x')), 'fPrintsWithSheet="0"'],
])('leaves out %s', (_name, node, client) => {
  // Leaving these out is no loss to report, hence no warnings.
  expect(read(anchor(node, client))).toMatchObject({ drawings: [], warnings: [] });
});

// In the drawing the shapes of these controls are marked as hidden, which elsewhere keeps a shape
// off the page. Here the control that belongs to a shape decides.
it('shows the tick boxes of a form, with their ticks, and none that is not printed', () => {
  // One number serves as both the shape's id and the relationship's, so control 2 reads a.xml, the
  // first file given. Control 4 has print="0" and is a button besides, and nothing of it may
  // appear.
  const controls = [2, 3, 4].map((id) =>
    choice(`<control shapeId="${id}" r:id="r${id}"><controlPr ${id === 4 ? 'print="0"' : ''}/></control>`),
  );
  const box = (id: number, words: string) => choice(anchor(shape(text(words), id, 'hidden="1"')));
  const { drawings, texts, warnings } = read(
    box(2, 'Tiền mặt') + box(3, 'Chuyển khoản') + box(4, 'In'),
    choice(`<controls>${controls.join('')}</controls>`),
    {
      'a.xml': '<formControlPr objectType="CheckBox" checked="Checked"/>',
      'b.xml': '<formControlPr objectType="CheckBox"/>',
      'c.xml': '<formControlPr objectType="Button"/>',
    },
  );
  expect([texts, warnings]).toEqual([['Tiền mặt', 'Chuyển khoản'], []]);
  // The order is that of drawing: the box, the tick on it if there is one, then the words. The
  // second box is not checked and so has no tick.
  expect(drawings.map((drawing) => (drawing.texts ? 'text' : drawing.shape?.path ? 'tick' : 'box'))).toEqual([
    'box',
    'tick',
    'text',
    'box',
    'text',
  ]);
});

// The drawing itself is empty here, so what is found comes from the VML alone.
it('shows tick boxes that only the VML of Excel 2007 describes', () => {
  // The br has no end tag, so this is not well-formed XML, and yet the words on both sides of it
  // must be read. The shape of a note is passed over without a warning.
  const vml = `<xml><v:shape id="_x0000_s1025"><v:textbox><div><font size="160">Nhận<br>tiền</font></div></v:textbox>
    <x:ClientData ObjectType="Checkbox"><x:Anchor>1, 4, 1, 0, 3, 0, 3, 0</x:Anchor><x:Checked>1</x:Checked></x:ClientData>
    </v:shape><v:shape><x:ClientData ObjectType="Note"/></v:shape></xml>`;
  const { drawings, texts, warnings } = read('', '<legacyDrawing r:id="r2"/>', { 'old.vml': vml });
  expect([texts.join(' '), warnings]).toEqual(['Nhận tiền', []]);
  // The anchor lists column, offset, row and offset for the start and then for the end, with
  // offsets in pixels. Column 1 starts at 50 points and 4 pixels are 3 points, which gives 53; the
  // end at 150 leaves a width of 97.
  expect(drawings).toMatchObject([{}, { shape: { path: [{}, {}, {}] } }, { x0: 53, width: 97 }]);
});

// The link may name the sheet, in quotes, or leave it out. A9 is empty, and in that case the text
// saved with the shape stays.
it.each([
  ['$A$1', 'Trần Thị B'],
  ["'Sheet1'!$A$1", 'Trần Thị B'],
  ['$A$9', 'Nguyễn Văn A'],
])('takes the text of a shape that is linked to %s from the cell as it is now', (link, shown) => {
  // The saved text differs from that of A1, so the result shows which of the two was taken.
  const body = '<txBody><bodyPr/><p><fld type="TxLink"><t>Nguyễn Văn A</t></fld></p></txBody>';
  expect(read(anchor(shape(body, 2, '', link))).texts.join(' ')).toBe(shown);
});

// The anchor covers 100 by 40 points around the centre (100, 40). A picture turned by 90 degrees
// fills it only if it is 40 wide and 100 high before the turn, so it starts at 100 - 20 = 80 and
// 40 - 50 = -10, above the top of the sheet.
it('places a picture on its side where its anchor says, and lets its clear colour show what is below', () => {
  // White is replaced by white with an alpha of 0, which makes it clear. The picture is then
  // expected to be marked as ink.
  const clear =
    '<clrChange><clrFrom><srgbClr val="FFFFFF"/></clrFrom><clrTo><srgbClr val="FFFFFF"><alpha val="0"/></srgbClr></clrTo></clrChange>';
  // The rotation is given in 60,000ths of a degree, so 5400000 is 90. The r1 here belongs to the
  // drawing's own relationships and means the image, not the sheet's r1.
  const picture = `<pic><blipFill><blip r:embed="r1">${clear}</blip></blipFill><spPr><xfrm rot="5400000"/></spPr></pic>`;
  expect(read(anchor(picture)).drawings).toMatchObject([
    { x0: 80, y0: -10, width: 40, height: 100, angle: 90, isInk: true },
  ]);
});
