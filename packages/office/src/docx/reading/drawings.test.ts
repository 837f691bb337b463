/*
 * Runs DrawingML and VML snippets through `DrawingReader` and checks the parts, positions and
 * warnings that come back, with lengths in points. `read` builds a new reader for each snippet,
 * with stubs for what the document would supply, and calls the method that the notation names.
 * Both groups of tests go through it, so results from either notation are checked in the same
 * shape. Expected objects state just the properties that a case is about.
 */
import { describe, expect, it } from 'vitest';
import { Theme } from '../../drawingml/theme';
import { Warnings } from '../../page-items';
import { parseXml } from '../../xml-reader';
import type { TextBoxPart, WordBlock } from './blocks';
import { DrawingReader } from './drawings';

/**
 * One byte is enough, as the cases only ask that this object comes back in a part.
 */
const picture = { name: 'word/media/logo.png', bytes: Uint8Array.of(1) };
/**
 * It defines the dark text colour alone. The cases name it `tx1`, which stands for `dk1`, and so
 * expect 112233.
 */
const THEME =
  '<theme><themeElements><clrScheme><dk1><srgbClr val="112233"/></dk1></clrScheme></themeElements></theme>';
/**
 * What a line gets that states neither colour nor width. Cases of both notations expect it.
 */
const BLACK_LINE = { color: '000000', points: 0.75 };

/**
 * Has just the fields that these tests need, hence the cast. A colour of null or undefined stands
 * for words that state none.
 */
const paragraphOf = (color: string | null | undefined) =>
  ({
    type: 'paragraph',
    content: [],
    label: null,
    markFont: { name: 'Arial', size: 9, color },
  }) as unknown as WordBlock;

/** Text boxes hold a paragraph for each of `colors`. */
function read(notation: 'drawing' | 'vml', inside: string, colors: (string | null | undefined)[] = []) {
  // New for every call, so that the list holds the warnings of this snippet alone.
  const warnings = new Warnings();
  const reader = new DrawingReader({
    // Any id but "logo" leads to no picture, which the case of the lost picture relies on.
    image: (id) => (id === 'logo' ? picture : null),
    // The container is ignored: the words of a box come from `colors`, so `w:txbxContent` can stay
    // empty in the markup.
    blocks: () => colors.map(paragraphOf),
    theme: new Theme(parseXml(THEME)),
    diagram: () => undefined,
    warnings,
  });
  const drawing = reader[notation](parseXml(`<w:any>${inside}</w:any>`));
  // Without a drawing the parts are an empty list, so a case can expect `[]` whether or not the
  // reader returned null.
  return { drawing, parts: drawing?.parts ?? [], warnings: warnings.list() };
}

describe('DrawingML', () => {
  /** 100 by 50 points. */
  const graphic = (inside: string) =>
    `<wp:extent cx="1270000" cy="635000"/><a:graphic><a:graphicData>${inside}</a:graphicData></a:graphic>`;
  const shape = (properties: string, more = '') =>
    `<wps:wsp><wps:spPr>${properties}</wps:spPr>${more}</wps:wsp>`;
  // `crop` goes beside the `a:blip`, while `properties` takes the `a:xfrm` that places or turns
  // the picture.
  const pic = (id: string, crop = '', properties = '') =>
    `<pic:pic><pic:blipFill><a:blip r:embed="${id}"/>${crop}</pic:blipFill><pic:spPr>${properties}</pic:spPr></pic:pic>`;
  const FILL = '<a:solidFill><a:schemeClr val="tx1"/></a:solidFill>';
  // Index 0 means no line at all, even with a colour given, so a shape with nothing else shows
  // nothing.
  const lineStyle = (index: number) =>
    `<wps:style><a:lnRef idx="${index}"><a:srgbClr val="FF0000"/></a:lnRef></wps:style>`;

  // Each row has a name, markup, parts and warnings. Offsets are in EMU, 12700 to a point: 127000
  // gives 10. A crop of 10000 is 10%, and a turn of 5400000 is 90 degrees. The turned picture
  // keeps its 100 by 50 but lies in a drawing 50 by 100, so sharing its middle (25, 50) puts it at
  // x -25, y 25. The group maps 200 by 100 units from x 20 onto 100 by 50 points: x is (60 - 20) /
  // 2 = 20.
  it.each<[string, string, object[], string[]]>([
    [
      'a canvas, whose members keep their own places',
      `<wpc:wpc>${pic('logo', '', '<a:xfrm><a:off x="127000" y="0"/><a:ext cx="254000" cy="127000"/></a:xfrm>')}</wpc:wpc>`,
      [{ x: 10, width: 20, height: 10 }],
      [],
    ],
    [
      'a cropped picture',
      pic('logo', '<a:srcRect l="10000"/>'),
      [{ picture, width: 100, height: 50, crop: { left: 0.1, top: 0, right: 0, bottom: 0 } }],
      [],
    ],
    [
      'a turned picture',
      pic('logo', '<a:srcRect/>', '<a:xfrm rot="5400000"/>'),
      [{ crop: null, angle: 90, x: -25, y: 25, width: 100, height: 50 }],
      [],
    ],
    ['a lost picture', pic('lost'), [], ['shapes']],
    [
      'an outline of the style',
      shape('', lineStyle(1)),
      [{ shape: { fill: null, outline: { color: 'FF0000' } } }],
      [],
    ],
    ['a shape that shows nothing', shape('', lineStyle(0)), [], ['shapes']],
    [
      'a triangle',
      shape(`<a:prstGeom prst="triangle"/>${FILL}`),
      [{ shape: { fill: '112233', outline: null, preset: 'triangle' } }],
      [],
    ],
    [
      'a flipped connector',
      shape('<a:xfrm flipH="1" rot="1"/><a:prstGeom prst="straightConnector1"/>'),
      [{ line: { ...BLACK_LINE, isFlipped: true } }],
      [],
    ],
    [
      'a text box over its shape',
      shape(FILL, '<wps:txbx><w:txbxContent/></wps:txbx><wps:bodyPr lIns="0" anchor="ctr"/>'),
      [{ shape: {} }, { blocks: [], vertical: 'center', insets: { left: 0, right: 7.2, top: 3.6 } }],
      [],
    ],
    [
      'a group in its own coordinates',
      `<wpg:wgp><wpg:grpSpPr><a:xfrm><a:chOff x="20" y="0"/><a:chExt cx="200" cy="100"/></a:xfrm></wpg:grpSpPr>
        ${shape(`<a:xfrm><a:off x="60" y="10"/><a:ext cx="80" cy="40"/></a:xfrm>${FILL}`)}</wpg:wgp>`,
      [{ x: 20, y: 5, width: 40, height: 20 }],
      [],
    ],
  ])('reads %s', (_, inside, parts, warnings) => {
    // Objects may have more properties than expected, but lists must match in length, so an extra
    // part or warning fails the case.
    expect(read('drawing', `<wp:inline>${graphic(inside)}</wp:inline>`)).toMatchObject({ parts, warnings });
  });

  it('gives the words of a text box the colour of its style where they state none', () => {
    const style = '<wps:style><a:fontRef idx="minor"><a:schemeClr val="tx1"/></a:fontRef></wps:style>';
    const { parts } = read(
      'drawing',
      `<wp:inline>${graphic(shape(FILL, `${style}<wps:txbx><w:txbxContent/></wps:txbx>`))}</wp:inline>`,
      ['FF0000', null, undefined],
    );
    // The filled shape is the first part and its text box the second.
    const [, box] = parts as TextBoxPart[];
    // The type check narrows the block, as tables have no `markFont`.
    const colors = box!.blocks.map((block) => block.type === 'paragraph' && block.markFont.color);
    expect(colors).toEqual(['FF0000', '112233', '112233']);
  });

  it('reads where an anchor stands, from the older form of a position in percent too', () => {
    // The empty `mc:Choice` leaves the position to the fallback: -254000 EMU are -20 points. The
    // `distR` of the wrap, 3 points, wins over the 1 point of the anchor, whose `distL` still
    // counts. A tight wrap is read as a square one.
    const anchor = `<wp:anchor behindDoc="1" distL="12700" distR="12700">
      <wp:positionH relativeFrom="margin"><wp:align>right</wp:align></wp:positionH>
      <mc:AlternateContent><mc:Choice/><mc:Fallback>
        <wp:positionV relativeFrom="page"><wp:posOffset>-254000</wp:posOffset></wp:positionV>
      </mc:Fallback></mc:AlternateContent>
      <wp:wrapTight distR="38100"/>${graphic(pic('logo'))}</wp:anchor>`;
    expect(read('drawing', anchor).drawing).toMatchObject({
      position: {
        horizontal: { from: 'margin', offset: null, align: 'right' },
        vertical: { from: 'page', offset: -20, align: null },
      },
      wrap: { type: 'square', left: 1, right: 3, top: 0, bottom: 0 },
      isBehind: true,
    });
  });
});

describe('VML', () => {
  // A bare number is in pixels, so a height of 40 gives 30 points, and .5in gives 36. In the first
  // group x is (300 - 100) / 1000 × 100 = 20. Black at an opacity of .2 becomes CCCCCC, as 255 ×
  // 0.8 is 204. A gain of 19661f is 19661 / 65536, about 0.3. The upward text box swaps its 20 by
  // 100 to 100 by 20 about the middle (10, 50), hence x -40 and y 40. An inset left blank keeps
  // its default, here 3.6 at the top.
  it.each<[string, object | null]>([
    [
      '<v:rect style="position:absolute; margin-left:10pt;margin-top:.5in;width:100pt;height:40;z-index:-2"/>',
      {
        width: 100,
        height: 30,
        parts: [{ shape: { fill: 'FFFFFF', outline: BLACK_LINE } }],
        position: { horizontal: { from: 'column', offset: 10 }, vertical: { from: 'paragraph', offset: 36 } },
        wrap: { type: 'none' },
        isBehind: true,
      },
    ],
    [
      '<v:oval filled="f" strokecolor="#f00 [3]" strokeweight="2pt"/>',
      { parts: [{ shape: { fill: null, outline: { color: 'ff0000', points: 2 }, geometry: 'ellipse' } }] },
    ],
    [
      '<v:line from="90pt,4pt" to="30pt,4pt" strokecolor="Navy"/>',
      {
        width: 60,
        height: 0,
        parts: [{ line: { color: '000080' } }],
        position: { horizontal: { offset: 30 } },
      },
    ],
    [
      '<v:line style="flip:x" from="30pt,4pt" to="90pt,24pt"><v:stroke endarrow="block"/></v:line>',
      {
        parts: [
          {
            line: {
              isFlipped: true,
              path: [
                ['M', [1, 0]],
                ['L', [0, 1]],
              ],
              hasEndHead: true,
            },
          },
        ],
      },
    ],
    [
      `<v:group style="width:100pt;height:50pt" coordorigin="100,0" coordsize="1000,100">
        <v:shape style="left:300;top:10;width:500;height:20"><v:imagedata r:id="logo"/></v:shape></v:group>`,
      { parts: [{ picture, x: 20, y: 5, width: 50, height: 10 }] },
    ],
    [
      `<v:group style="width:100pt;height:50pt" coordsize="100,50">
        <v:group style="left:50;top:0;width:50;height:50" coordsize="10,10">
          <v:line from="10,0" to="0,10"/></v:group></v:group>`,
      { parts: [{ line: { isFlipped: true }, x: 50, y: 0, width: 50, height: 50 }] },
    ],
    [
      `<v:shape type="#_x0000_t136" fillcolor="black" style="position:absolute;width:90pt;height:30pt;rotation:315;
        mso-position-vertical:center;mso-position-vertical-relative:margin"><v:fill opacity=".2"/>
        <v:textpath style="font-family:'Arial'" string="BẢN NHÁP"/></v:shape>`,
      {
        parts: [
          {
            angle: 315,
            shape: { letters: { text: 'BẢN NHÁP', font: { name: 'Arial', color: 'CCCCCC' } } },
          },
        ],
        position: { vertical: { from: 'margin', align: 'center' } },
      },
    ],
    [
      '<v:shape style="width:9pt"><v:imagedata r:id="logo" gain="19661f" blacklevel="22938f"/></v:shape>',
      { parts: [{ picture, opacity: expect.closeTo(0.3, 4) }] },
    ],
    [
      `<v:rect filled="f" stroked="f" style="width:20pt;height:100pt">
        <v:textbox style="layout-flow:vertical;mso-layout-flow-alt:bottom-to-top" inset="0,,1mm"><w:txbxContent/></v:textbox></v:rect>`,
      {
        parts: [
          {
            x: -40,
            y: 40,
            width: 100,
            height: 20,
            angle: -90,
            insets: { left: 0, top: 3.6, right: 2.83465 },
          },
        ],
      },
    ],
  ])('reads %s', (inside, drawing) => {
    expect(read('vml', inside)).toMatchObject({ drawing, warnings: [] });
  });

  // Unlike the box with a vertical text flow, this one has no angle of its own, so undefined means
  // that its words stay level.
  it.each([
    ['stands upright', '', undefined],
    ['turns with its shape where it is told to', 'mso-rotate-with-shape:t', 180],
  ])('reads the page number of a turned circle, which %s', (_, style, angle) => {
    const circle = `<v:oval style="position:absolute;width:44pt;height:44pt;rotation:180;flip:x;mso-position-vertical:center;
      mso-position-vertical-relative:bottom-margin-area"><v:textbox style="${style}"><w:txbxContent/></v:textbox></v:oval>`;
    const { drawing, parts } = read('vml', circle);
    // The circle comes first and its text box second. Only the second angle depends on the style.
    expect(parts.map((part) => part.angle)).toEqual([180, angle]);
    // The VML name of the area is turned into the one that DrawingML uses, so that anchors of both
    // notations read alike.
    expect(drawing).toMatchObject({ position: { vertical: { from: 'bottomMargin', align: 'center' } } });
  });

  it('warns of an embedded object without a picture', () => {
    // `v:shapetype` only defines a shape for others to use and draws nothing itself, so there is
    // no drawing, just the warning.
    expect(read('vml', '<v:shapetype/><o:OLEObject/>')).toMatchObject({
      drawing: null,
      warnings: ['shapes'],
    });
  });
});
