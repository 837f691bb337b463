/*
 * Builds small presentations in memory from snippets of markup, renders them and compares the page
 * items with places worked out by hand. The snippet helpers nest: runs go into paragraphs, those
 * into a body, a body into a shape and shapes into a part, and `render` packs the parts into an
 * archive with fixed names and relationships. The fake font gives simple widths and baselines, so
 * an expected position can be checked by arithmetic.
 */
import { describe, expect, it } from 'vitest';
import { OfficeArchive } from '../archive';
import { createFontMetrics } from '../font-metrics';
import type { PageItem, TextItem } from '../page-model';
import { relationships } from '../xlsx/test-file';
import { renderPowerPoint } from './render';

/** At 10 points every character is 5 wide and a line 10 high. */
const FACE = { advance: () => 0.5, ascent: 0.8, descent: 0.2, leading: 0 };
/**
 * Lengths in the markup are in EMU, 12,700 to a point, while the expected items are in points.
 */
const emu = (points: number) => points * 12_700;

/**
 * `dk1` carries its colour in `lastClr`, which is what `tx1` resolves to below. The two line
 * widths differ, so a reference with `idx="2"` shows itself by a width of 3.
 */
const THEME = `<theme><themeElements><clrScheme><dk1><sysClr val="windowText" lastClr="111111"/></dk1>
  <accent1><srgbClr val="4472C4"/></accent1></clrScheme>
  <fontScheme><majorFont><latin typeface="Lớn"/></majorFont><minorFont><latin typeface="Nhỏ"/></minorFont></fontScheme>
  <fmtScheme><lnStyleLst><ln w="${emu(1)}"/><ln w="${emu(3)}"/></lnStyleLst></fmtScheme></themeElements></theme>`;

/**
 * A group needs this pair twice, once renamed to `chOff` and `chExt`, so it comes without the
 * `xfrm` around it.
 */
const place = (x: number, y: number, width: number, height: number) =>
  `<off x="${emu(x)}" y="${emu(y)}"/><ext cx="${emu(width)}" cy="${emu(height)}"/>`;
const at = (x: number, y: number, width = 100, height = 50, more = '') =>
  `<xfrm ${more}>${place(x, y, width, height)}</xfrm>`;
const solid = (color: string) => `<solidFill><srgbClr val="${color}"/></solidFill>`;
const run = (text: string, more = '') => `<r><rPr ${more}/><t>${text}</t></r>`;
const paragraph = (text: string, properties = '<pPr/>') => `<p>${properties}${run(text)}</p>`;
/**
 * With the insets at zero, text starts right at the shape's corner: the first baseline of 10-point
 * text is 8 below the top.
 */
const body = (inside: string, more = '') =>
  `<txBody><bodyPr lIns="0" rIns="0" tIns="0" bIns="0" ${more}/>${inside}</txBody>`;
const shape = (properties: string, more = '') => `<sp><spPr>${properties}</spPr>${more}</sp>`;
/**
 * The non-visual part follows `spPr` here. It is found by the `nv` that its name starts with, so
 * its position does not matter.
 */
const placeholder = (attributes: string, properties = '', more = '') =>
  shape(properties, `<nvSpPr><nvPr><ph ${attributes}/></nvPr></nvSpPr>${more}`);
const frame = (data: string, uri = '') =>
  `<graphicFrame>${at(10, 20)}<graphic><graphicData uri="${uri}">${data}</graphicData></graphic></graphicFrame>`;
/**
 * Serves for slides, layouts and masters alike, since the renderer looks inside the root without
 * checking its name. `more` goes after `cSld`, where a master has its `txStyles`.
 */
const part = (shapes: string, attributes = '', more = '') =>
  `<sld ${attributes}><cSld><spTree>${shapes}</spTree></cSld>${more}</sld>`;

/**
 * `layout.xml` and `master.xml` get relationships but no content unless `parts` supplies it. By
 * default both therefore have no root, yet the chain from the slide still leads through them to
 * the theme.
 */
function render(
  slides: string[],
  parts: Record<string, string> = {},
  isInstalled = (_family: string) => true,
) {
  const archive = new OfficeArchive();
  const set = (name: string, text: string) => archive.setBytes(name, new TextEncoder().encode(text));
  // The `r:id` values must agree with the ids that `relationships` gives its entries in order:
  // `r1` for the first slide, `r2` for the second.
  const ids = slides.map((_, index) => `<sldId id="${256 + index}" r:id="r${index + 1}"/>`).join('');
  // `sz` is in hundredths of a point, so text without a size of its own comes out at 10.
  const style = '<defaultTextStyle><lvl1pPr><defRPr sz="1000"/></lvl1pPr></defaultTextStyle>';
  set('_rels/.rels', relationships(['officeDocument', 'deck.xml']));
  set('deck.xml', `<presentation><sldIdLst>${ids}</sldIdLst>${style}</presentation>`);
  set(
    '_rels/deck.xml.rels',
    relationships(...slides.map((_, index): [string, string] => ['slide', `${index}.xml`])),
  );
  set('_rels/layout.xml.rels', relationships(['slideMaster', 'master.xml']));
  set('_rels/master.xml.rels', relationships(['theme', 'theme.xml']));
  set('theme.xml', THEME);
  for (const [index, slide] of slides.entries()) {
    set(`${index}.xml`, slide);
    // The order fixes the ids: the picture is reached as `r2`, so an entry put before it would
    // break the test of embedded objects.
    const related = relationships(
      ['slideLayout', 'layout.xml'],
      ['image', 'a.png'],
      ['diagramDrawing', 'drawing.xml'],
    );
    set(`_rels/${index}.xml.rels`, related);
  }
  // Written last, so that a test can replace a part of the skeleton, such as `deck.xml`.
  for (const [name, text] of Object.entries(parts)) set(name, text);
  const metrics = createFontMetrics((family) => (isInstalled(family) ? FACE : null));
  return renderPowerPoint(archive.save(), { metrics });
}

const itemsOf = (shapes: string, parts?: Record<string, string>) =>
  render([part(shapes)], parts).pages[0]!.items;
const textsOf = (items: PageItem[]) => items.filter((item): item is TextItem => item.type === 'text');
const placesOf = (items: PageItem[]) => textsOf(items).map(({ text, x, y }) => [text, x, y]);

describe('the deck', () => {
  // The number comes from the place in the slide list, not from the count of pages: the third
  // slide is the second page and still shows 3. Without a `sldSz` the page has the default size.
  it('leaves out a hidden slide but counts it', () => {
    const number = shape(at(0, 0), body('<p><fld type="slidenum"><t>‹#›</t></fld></p>'));
    const { pages } = render([part(number), part(number, 'show="0"'), part(number)]);
    expect(pages).toMatchObject([
      { width: 960, height: 540, items: [{ text: '1' }] },
      { items: [{ text: '3' }] },
    ]);
  });

  // The limit is checked on reaching a further entry, so exactly 300 slides give no warning and
  // the 301st does.
  it.each([
    [300, []],
    [301, ['tooManyPages']],
  ])('shows 300 of %i slides', (count, warnings) => {
    expect(render(Array(count).fill(part('')))).toMatchObject({ pages: { length: 300 }, warnings });
  });

  it('draws a missing font in another and reports the missing one only', () => {
    const { pages, missingFonts } = render([part(shape(at(0, 0), body(paragraph('a'))))], {}, () => false);
    expect([textsOf(pages[0]!.items)[0]!.font.name, missingFonts]).toEqual(['Segoe UI', ['Nhỏ']]);
  });

  it('refuses a package that is no presentation', () => {
    expect(() => render([], { 'deck.xml': '<workbook/>' })).toThrow(
      expect.objectContaining({ code: 'TEMPLATE_INVALID' }),
    );
  });

  // 300 slides over 5,000 shapes each would make 1.5 million. One budget serves the whole deck, so
  // it runs out on the way, and the pages made until then are kept.
  it('ends early where a crowded master stands under every slide', () => {
    const master = part(shape(at(0, 0) + solid('FF0000')).repeat(5000));
    const { pages, warnings } = render(Array(300).fill(part('')), { 'master.xml': master });
    expect(pages.length).toBeLessThan(300);
    expect(warnings).toEqual(['truncated']);
  });
});

describe('inheritance', () => {
  // A slide that turns off the shapes behind it loses the layout's as well as the master's; a
  // layout turns off only the master's. `CCCCCC` is in no row because the placeholders of a master
  // are not drawn.
  it.each([
    ['', '', ['AAAAAA', 'BBBBBB']],
    ['', 'showMasterSp="0"', ['BBBBBB']],
    ['showMasterSp="0"', '', []],
  ])('shows the shapes behind a slide with %j and a layout with %j', (slide, layout, fills) => {
    const { pages } = render([part('', slide)], {
      'master.xml': part(
        shape(at(0, 0) + solid('AAAAAA')) + placeholder('type="ftr"', at(0, 0) + solid('CCCCCC')),
      ),
      'layout.xml': part(shape(at(0, 0) + solid('BBBBBB')), layout),
    });
    expect(pages[0]!.items).toMatchObject(fills.map((fill) => ({ fill })));
  });

  // The title finds the layout's by kind, as `ctrTitle` counts as `title`. That one states no
  // place, so 1, 2 and the fill come from the master, and the baseline is 2 + 0.8 × 20 = 18. The
  // second text finds the `pic` by index 7, ahead of the body at 9, 9 that shares its kind.
  it('gives a placeholder the place, fill and text formats of its counterparts', () => {
    const title = `<titleStyle><lvl1pPr><defRPr sz="2000">${solid('0000AA')}<latin typeface="+mj-lt"/></defRPr></lvl1pPr></titleStyle>`;
    const red = `<txBody><lstStyle><lvl1pPr><defRPr b="1">${solid('AA0000')}</defRPr></lvl1pPr></lstStyle></txBody>`;
    // The `fontRef` colour beats the `0000AA` of the master's title style but gives way to the
    // layout's list style, hence green for the first text and `AA0000` for the second.
    const green = '<style><fontRef><prstClr val="green"/></fontRef></style>';
    const items = itemsOf(
      placeholder('type="ctrTitle"', '', body(paragraph('đầu')) + green) +
        placeholder('type="subTitle" idx="7"', '<noFill/>', body(`<p>${run('thân', 'b="0"')}</p>`) + green),
      {
        'master.xml': part(
          placeholder('type="title"', at(1, 2) + solid('EEEEEE')) +
            // The indexes of a master have nothing to do with those of a layout.
            placeholder('type="dt" idx="7"', '', '<txBody><lstStyle><lvl1pPr algn="r"/></lstStyle></txBody>'),
          '',
          `<txStyles>${title}</txStyles>`,
        ),
        'layout.xml': part(
          placeholder('type="title"') +
            placeholder('', at(9, 9)) +
            placeholder('type="pic" idx="7"', at(30, 40) + solid('EEEEEE'), red),
        ),
      },
    );
    // In the last item x stays 30: had the master's date with index 7 counted, its right alignment
    // would have moved the text. `noFill` keeps the inherited fill away, and `b="0"` on the run
    // undoes the layout's bold.
    expect(items).toMatchObject([
      { type: 'rect', x: 1, y: 2, fill: 'EEEEEE' },
      { text: 'đầu', x: 1, y: 18, font: { name: 'Lớn', size: 20, color: '008000' } },
      { text: 'thân', x: 30, y: 48, font: { name: 'Nhỏ', size: 10, color: 'AA0000', bold: false } },
    ]);
  });
});

describe('shapes', () => {
  // `shade` works in linear light: half of C8 (200) becomes 92 (146), not 64 (100). The `tint`
  // that is not a number changes nothing, and `phClr` has no colour to stand for here, so nothing
  // is drawn.
  it.each([
    ['<srgbClr val="ffffff"><lumMod val="75000"/></srgbClr>', 'BFBFBF'],
    ['<schemeClr val="accent1"><lumMod val="75000"/></schemeClr>', '2F5597'],
    ['<schemeClr val="accent1"><lumMod val="60000"/><lumOff val="40000"/></schemeClr>', '8FABDB'],
    ['<srgbClr val="C80064"><shade val="50000"/><alpha val="1"/><tint val="half"/></srgbClr>', '920047'],
    ['<srgbClr val="ffffff"><lumMod val="75%"/></srgbClr>', 'BFBFBF'],
    ['<schemeClr val="tx1"/>', '111111'],
    ['<schemeClr val="phClr"/>', undefined],
  ])('fills with %s', (color, fill) => {
    expect(itemsOf(shape(`${at(0, 0)}<solidFill>${color}</solidFill>`))).toMatchObject(
      fill ? [{ fill }] : [],
    );
  });

  // `w` and `h` give a path its own grid, stretched over the shape: on 10 by 10, the point 5, 10
  // lands at 10 + 5 / 10 × 100 = 60 and 20 + 50 = 70. Without them the points are EMU from the
  // shape's corner.
  const path = (size: string, steps: string) =>
    `<custGeom><pathLst><path ${size}>${steps}</path></pathLst></custGeom>`;
  // `x` may also be the name of a guide, such as `r`; the outline then goes on without that step.
  const step = (name: string, x: number | string, y: number) => `<${name}><pt x="${x}" y="${y}"/></${name}>`;

  it.each([
    ['', '<prstGeom prst="triangle"/>', 'M 60.00 20.00 L 110.00 70.00 L 10.00 70.00 Z'],
    ['flipV="1"', '<prstGeom prst="triangle"/>', 'M 60.00 70.00 L 110.00 20.00 L 10.00 20.00 Z'],
    [
      '',
      '<prstGeom prst="leftArrow"/>',
      'M 110.00 32.50 L 35.00 32.50 L 35.00 20.00 L 10.00 45.00 L 35.00 70.00 L 35.00 57.50 L 110.00 57.50 Z',
    ],
    [
      '',
      path('w="10" h="10"', `${step('moveTo', 0, 0)}${step('lnTo', 'r', 1)}${step('lnTo', 5, 10)}<close/>`),
      'M 10.00 20.00 L 60.00 70.00 Z',
    ],
    ['', path('', step('moveTo', emu(4), emu(5))), 'M 14.00 25.00'],
    ['', path('', `<arcTo/>${step('lnTo', 5, 10)}`), null],
    ['', '<prstGeom prst="star5"/>', null],
  ])('outlines %s %s', (flip, geometry, d) => {
    const { pages, warnings } = render([part(shape(at(10, 20, 100, 50, flip) + geometry + solid('FF0000')))]);
    // An outline that cannot be drawn, here an arc or `star5`, becomes a plain rectangle and is
    // reported as `shapes`.
    expect(pages[0]!.items).toMatchObject([d ? { d } : { geometry: 'rect' }]);
    expect(warnings).toEqual(d ? [] : ['shapes']);
  });

  it('moves and stretches the members of groups, and turns a shape about its middle', () => {
    const group = (outer: string, inner: string, members: string) =>
      `<grpSp><grpSpPr><xfrm>${outer}${inner.replace('off', 'chOff').replace('ext', 'chExt')}</xfrm></grpSpPr>${members}</grpSp>`;
    const style = '<style><lnRef idx="2"><schemeClr val="accent1"/></lnRef></style>';
    const connector = `<cxnSp><spPr>${at(5, 5, 10, 10, 'rot="5400000" flipH="1"')}</spPr>${style}</cxnSp>`;
    // The connector's box 5, 5, 10, 10 doubles to 10, 10, 20, 20 in the inner group. The outer one
    // doubles only the width and moves it by 100, to 120, 10, 40, 20, whose middle is 140, 20. The
    // line keeps its width of 3.
    const inner = group(place(10, 10, 20, 20), place(5, 5, 10, 10), connector);
    expect(itemsOf(group(place(100, 0, 200, 100), place(0, 0, 100, 100), inner))).toMatchObject([
      { x1: 120, y1: 30, x2: 160, y2: 10, color: '4472C4', width: 3, turn: { angle: 90, x: 140, y: 20 } },
    ]);
  });

  // The shape of the drawing is placed from the frame's corner, 10 + 1 and 20 + 1. The picture of
  // the object has slide coordinates of its own and stays at 3.
  it('draws a diagram from its stored shapes, an object as its picture and a chart as a grey box', () => {
    const picture = `<pic><blipFill><blip r:embed="r2"/><srcRect/></blipFill><spPr>${at(3, 4)}</spPr></pic>`;
    const object = `<AlternateContent><Fallback><oleObj>${picture}</oleObj></Fallback></AlternateContent>`;
    const { pages, warnings } = render([part(frame('', 'x/diagram') + frame(object) + frame('<chart/>'))], {
      'drawing.xml': `<drawing><spTree>${shape(at(1, 1) + solid('00FF00'))}</spTree></drawing>`,
      'a.png': 'png',
    });
    expect(pages[0]!.items).toMatchObject([
      { x: 11, y: 21, fill: '00FF00' },
      { x: 3, image: 'i1', crop: null },
      { x: 10, fill: 'F5F5F5' },
    ]);
    expect(warnings).toEqual(['charts']);
  });

  it('gives a styled table a header, bands and white lines, and lets a cell span the grid', () => {
    const row = (cells: string) => `<tr h="${emu(20)}">${cells}</tr>`;
    // The grid starts at 10, 20 and is 30 + 40 wide. The huge `gridSpan` has to be cut to these
    // two columns, and the `hMerge` cell under it must draw nothing.
    const table = `<tbl><tblPr firstRow="1" bandRow="1"><tableStyleId/></tblPr>
      <tblGrid><gridCol w="${emu(30)}"/><gridCol w="${emu(40)}"/></tblGrid>
      ${row(`<tc gridSpan="2000000000">${body(paragraph('Tên'))}</tc><tc hMerge="1"/>`)}${row('<tc/>')}${row('<tc/>')}</tbl>`;
    const { pages, warnings } = render([part(frame(table))]);
    const { items } = pages[0]!;
    expect(items.filter(({ type }) => type === 'rect')).toMatchObject([
      { y: 20, width: 70, fill: '4472C4' },
      { y: 40, width: 30, fill: 'b4c7e7' },
      { y: 60, fill: 'dae3f3' },
    ]);
    // Twelve lines are four for each of the three cells drawn.
    expect(items.filter((item) => item.type === 'line' && item.color === 'FFFFFF')).toHaveLength(12);
    // 17.2 is the frame's 10 plus a margin of 7.2: the zero insets of the `bodyPr` do not count in
    // a cell.
    expect(textsOf(items)).toMatchObject([{ x: 17.2, font: { color: 'FFFFFF', bold: true } }]);
    expect(warnings).toEqual(['tableStyle']);
  });
});

describe('text', () => {
  // 50 points hold ten characters to a line, and 100 points hold ten lines.
  const textIn = (inside: string, more = '') => itemsOf(shape(at(0, 0, 50, 100), body(inside, more)));
  const numbered = (level: number, type: string, start = 1) =>
    paragraph('x', `<pPr lvl="${level}"><buAutoNum type="${type}" startAt="${start}"/></pPr>`);

  // A deeper level does not interrupt the count above it, so 3 follows `a.`. The bullet at level 0
  // does end it, and the last paragraph is 1 again. The Wingdings character comes out as a common
  // bullet.
  it('numbers each level, and begins anew after a paragraph without a number', () => {
    const dot = paragraph('x', '<pPr><buFont typeface="Wingdings"/><buChar char="§"/></pPr>');
    const first = numbered(0, 'arabicPeriod');
    const list = [
      first,
      first,
      numbered(1, 'alphaLcPeriod', 27),
      first,
      numbered(1, 'romanUcPeriod', 9),
      dot,
      first,
    ];
    const bullets = textsOf(textIn(list.join(''))).filter(({ text }) => text !== 'x');
    expect(bullets.map(({ text }) => text)).toEqual(['1.', '2.', 'a.', '3.', 'IX.', '•', '1.']);
  });

  // The text starts at 20. An indent of -20 puts the bullet at 0 and leaves 30 points, six
  // characters, so `abc def` breaks. With an indent of 0 the bullet itself stands at 20 and pushes
  // the text to 25.
  const bullet = (indent: number) =>
    `<pPr marL="${emu(20)}" indent="${emu(indent)}"><buChar char="-"/></pPr>`;
  const spaced = '<pPr><lnSpc><spcPct val="200000"/></lnSpc><spcBef><spcPts val="300"/></spcBef></pPr>';

  // biome-ignore format: a case to a line
  it.each([
    ['hangs a bullet', paragraph('abc def', bullet(-20)), '', [['-', 0, 8], ['abc', 20, 8], ['def', 20, 18]]],
    ['gives way to a bullet that does not hang', paragraph('abc', bullet(0)), '', [['-', 20, 8], ['abc', 25, 8]]],
    ['spaces lines and paragraphs', paragraph('a', spaced) + paragraph('b', spaced), '', [['a', 0, 16], ['b', 0, 39]]],
    ['counts breaks and empty paragraphs', `<p>${run('a')}<br/>${run('b')}</p><p/>`, 'anchor="b"', [['a', 0, 78], ['b', 0, 88]]],
    ['centres a line that does not wrap', paragraph('abcdefghijkl', '<pPr algn="ctr"/>'), 'wrap="none" anchor="ctr"', [['abcdefghijkl', -5, 53]]],
    ['raises a superscript', `<p>${run('m')}${run('2', 'baseline="30000"')}</p>`, '', [['m', 0, 8], ['2', 5, 4.7]]],
  ])('%s', (_name, inside, more, places) => {
    // The empty paragraph takes a line too: three lines at the bottom of 100 start at 70, so the
    // first baseline is 78. The 60 points of the unwrapped line overhang the 50 by 5 on either
    // side.
    expect(placesOf(textIn(inside, more))).toEqual(places);
  });

  it('shrinks as far as the file recorded', () => {
    // 24 points × 0.625 = 15.
    const text = `<txBody><bodyPr><normAutofit fontScale="62500"/></bodyPr><p>${run('a', 'sz="2400"')}</p></txBody>`;
    expect(textsOf(itemsOf(shape(at(0, 0), text)))[0]!.font.size).toBe(15);
  });
});
