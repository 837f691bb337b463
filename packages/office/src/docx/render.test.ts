import { describe, expect, it } from 'vitest';
import { createFontMetrics } from '../font-metrics';
import type { PageRect, RenderedPages } from '../page-model';
import { renderFile } from '../render-file';
import { renderWord } from './render';
import { cell, docxOf, paragraph, row, run, table } from './test-file';
import {
  docxWithMargins,
  inRun,
  metrics,
  paper,
  rectangle,
  reference,
  textItemsOf,
  wordsOf,
} from './test-pages';

/**
 * Margins are in twentieths of a point: 10 at the left and 20 at the top. On paper of 110 by 50
 * that leaves 100 by 30 for text.
 */
const MARGINS = '<w:pgMar w:left="200" w:top="400" w:right="0" w:bottom="0" w:header="0" w:footer="0"/>';
/** Three lines of ten characters, from (10, 20) on. */
const PAGE = paper(110, 50, MARGINS);

/**
 * Makes a rectangle one short string, so that a failing comparison is easy to read.
 */
const boxesOf = (rects: PageRect[]) => rects.map(({ x, y, width, height }) => `${x},${y} ${width}x${height}`);

describe('drawing', () => {
  it('goes from the page border over header and footer to the body, and from its back to its text', () => {
    const borders = '<w:pgBorders><w:top w:val="double" w:space="4"/></w:pgBorders>';
    const section = paper(110, 50, MARGINS + borders + reference('header', 'h') + reference('footer', 'f'));
    // The two rectangles differ in width only so that they can be told apart below; the second has
    // a negative `z-index` and belongs behind the text.
    const floats =
      rectangle('position:absolute;width:1pt') + rectangle('position:absolute;width:2pt;z-index:-1');
    const body = paragraph(run('b') + floats, '<w:shd w:fill="EEEEEE"/>') + section;
    const { pages } = renderWord(docxWithMargins(body, { h: paragraph('h'), f: paragraph('f') }), {
      metrics,
    });
    // An array must match in length as well, so an additional item fails too. The border lies at
    // 16 because it keeps 4 points from the text area that starts at 20.
    expect(pages[0]!.items).toMatchObject([
      { type: 'line', x1: 10, y1: 16, x2: 110, isDouble: true },
      { text: 'h' },
      { text: 'f' },
      { width: 2, isBehind: true },
      { fill: 'EEEEEE' },
      { width: 1, isBehind: false },
      { text: 'b', x: 10, y: 28 },
    ]);
  });

  it('draws the rules of a table over every shading in it', () => {
    const borders =
      '<w:tblBorders><w:bottom w:val="single" w:sz="4"/><w:insideH w:val="single" w:sz="4"/></w:tblBorders>';
    const white = '<w:shd w:fill="FFFFFF"/>';
    // Cell, paragraph and run are each shaded, which makes three rectangles per row and six for
    // the two rows. The pattern demands all six before the first line, and the lines before any
    // text.
    const shaded = row([cell(paragraph(run('a', white), white), white)]);
    const { pages } = renderWord(docxOf(table([1000], [shaded, shaded], borders) + PAGE), { metrics });
    const types = pages[0]!.items.map(({ type }) => type);
    expect(types.join(' ')).toMatch(/^(rect ){6}(line )+text text$/);
  });

  it('draws the lines across cells and between columns', () => {
    const line = 'w:val="single" w:sz="8"';
    const crossed = cell('a', `<w:tcBorders><w:tl2br ${line}/><w:tr2bl ${line}/></w:tcBorders>`);
    const columns = paper(100, 50, '<w:cols w:num="2" w:space="400" w:sep="1"/>');
    const body = `${table([400], [row([crossed], '<w:trHeight w:val="400"/>')])}${paragraph('b')}${columns}`;
    const { items } = renderWord(docxOf(body), { metrics }).pages[0]!;
    const drawn = items.flatMap((item) =>
      item.type === 'line' ? [[item.x1, item.y1, item.x2, item.y2]] : [],
    );
    // The cell is 20 by 20 and begins 5.4 left of the text area, by its default left margin, so
    // both diagonals run from -5.4 to 14.6. Two columns with 20 between them on 100 points are 40
    // wide each, which puts the separator at 50. It is 30 long: the row of 20 and one line of
    // text.
    expect(drawn).toEqual([
      [-5.4, 0, 14.6, 20],
      [-5.4, 20, 14.6, 0],
      [50, 0, 50, 30],
    ]);
  });

  it('frames the pages that the border is for, and binds them at the inner margin', () => {
    const borders = (display: string) =>
      `<w:pgBorders w:display="${display}"><w:top w:val="single"/></w:pgBorders>`;
    const margins = '<w:pgMar w:top="0" w:bottom="0" w:left="200" w:right="0" w:gutter="400"/>';
    const pagesOf = (display: string, settings = '') => {
      const section = `<w:sectPr><w:pgSz w:w="2000" w:h="400"/>${margins}${borders(display)}</w:sectPr>`;
      // Three letters with a page break before each give three pages, enough to tell first, left
      // and right pages apart.
      const body = 'abc'
        .split('')
        .map((letter) => paragraph(letter, '<w:pageBreakBefore/>'))
        .join('');
      const { pages } = renderWord(docxOf(body + section, { settings }), { metrics });
      // Each page becomes a string of its items: a text shows its x, anything else its type.
      return pages.map(({ items }) =>
        items.map((item) => (item.type === 'text' ? item.x : item.type)).join(' '),
      );
    };
    // The left margin of 10 and the gutter of 20 put text at 30. Mirrored, the second page is
    // bound at its right, so its text begins at the right margin's 0. With the gutter at the top
    // only the 10 remain.
    expect(pagesOf('firstPage')).toEqual(['line 30', '30', '30']);
    expect(pagesOf('notFirstPage', '<w:mirrorMargins/>')).toEqual(['30', 'line 0', 'line 30']);
    expect(pagesOf('allPages', '<w:gutterAtTop/>')).toEqual(['line 10', 'line 10', 'line 10']);
  });

  it('raises and highlights text, and underlines a space as wide as it is stretched', () => {
    const raised = run(
      '2',
      '<w:vertAlign w:val="superscript"/><w:highlight w:val="yellow"/><w:position w:val="2"/>',
    );
    const body = paragraph(raised) + paragraph(run('a b cccccccc', '<w:u/>'), '<w:jc w:val="both"/>') + PAGE;
    // The last word does not fit into 100 points, so "a b" is stretched alone: its letters take 20
    // and the space gets the other 80. The raised digit is 65 percent of size 10, and `position`
    // counts half points, so it adds one point to the rise of the superscript.
    expect(renderWord(docxOf(body), { metrics }).pages[0]!.items.slice(0, 4)).toMatchObject([
      { type: 'rect', fill: 'FFFF00', x: 10, y: 20, height: 10 },
      { text: '2', y: 23.7, font: { size: 6.5, vertical: null } },
      { text: 'a', width: 10 },
      { text: ' ', width: 80, font: { underline: true } },
    ]);
  });

  it('makes one item of runs that look alike, and one of each word whose spaces are widened', () => {
    // The first two runs differ only in language, which does not show, so they are expected as one
    // item. The third is not bold and stays apart.
    const runs = run('a b', '<w:b/>') + run('c d', '<w:b/><w:lang w:val="vi-VN"/>') + run(' e');
    const body = paragraph(runs) + paragraph('a b c dddddd e', '<w:jc w:val="both"/>') + PAGE;
    const items = textItemsOf(renderWord(docxOf(body), { metrics }).pages[0]!);
    // "a b c" is 50 wide on a line of 100, so each of its two spaces grows by 25: b stands at 10 +
    // 20 + 25 = 55 and c at 100. The last line of the paragraph is not stretched and remains a
    // single item.
    expect(items.map(({ text, x, width }) => `${text}@${x}+${width}`)).toEqual([
      'a bc d@10+60',
      ' e@70+20',
      'a @10+20',
      'b @55+20',
      'c@100+10',
      'dddddd e@10+80',
    ]);
  });

  it('carries a picture once, and names what it cannot show or measure', () => {
    // The same picture is used twice with another format between them. Both uses must point to one
    // entry in `images`, and the other leaves a warning instead of an item.
    const picture = (id: string) => paragraph(rectangle('height:5pt', `<v:imagedata r:id="${id}"/>`));
    const bytes = docxOf(picture('png') + picture('emf') + picture('png'), {
      relations: [
        ['png', 'image', 'a.png'],
        ['emf', 'image', 'a.emf'],
      ],
      parts: { 'word/a.png': 'abc', 'word/a.emf': 'abc' },
    });
    // The font source finds nothing, so the default font is reported as missing. The name has
    // capitals in its extension and letters beyond ASCII.
    const rendered = renderFile(bytes, 'Đơn.DOCX', { metrics: createFontMetrics(() => null) })!;
    expect(rendered.pages[0]!.items).toMatchObject([{ image: 'i1' }, { image: 'i1' }]);
    expect(rendered).toMatchObject({
      images: { i1: 'data:image/png;base64,YWJj' },
      warnings: ['missingFonts', 'imageFormat'],
      missingFonts: ['Times New Roman'],
    });
    // Cells are for the designer only, and `isEditable` was not asked for.
    expect(rendered).not.toHaveProperty('cells');
  });
});

describe('places', () => {
  // The stop lies at 2000 twentieths, 100 points from the left margin, which is the right edge of
  // the text area.
  const LEADER = '<w:tabs><w:tab w:val="right" w:pos="2000" w:leader="dot"/></w:tabs>';

  it('are paragraphs and blanks, on the first page that shows them', () => {
    // The hidden letters take no room, yet they count in the text that stands before the first
    // blank.
    const body =
      paragraph(run('ẩn', '<w:vanish/>') + run('A___ B') + inRun('<w:tab/>'), LEADER) +
      paragraph('aaaaaa bbbbbb cccccc d……d dddddd');
    const section = paper(110, 50, MARGINS + reference('header', 'h'));
    const { targets } = renderWord(docxWithMargins(body + section, { h: paragraph('....') }), { metrics });
    // The second paragraph starts on the first page with two lines and goes on to the next, where
    // its blank is found; each is listed with the page on which it first shows. The dots in the
    // header make no place, or the list would be longer.
    expect(
      targets.map(({ address, before, page, rects }) => [address, before, page, ...boxesOf(rects)]),
    ).toEqual([
      ['P1', '', 0, '10,20 62x10', '72,20 36x10'],
      ['P1.1', 'ẩnA', 0, '20,20 30x10'],
      ['P1.2', ' B', 0, '72,20 30x10'],
      ['P2', '', 0, '10,30 100x10', '10,40 100x10'],
      ['P2.1', 'aaaaaa bbbbbb cccccc d', 1, '20,30 20x10'],
    ]);
  });

  it('come with the words that say what they are for, though another blank stands between', () => {
    const { targets } = renderWord(docxOf(paragraph('a ../.. b ../..') + PAGE), { metrics });
    // The slash parts each row of dots into two blanks. The second repeats the words of the first
    // with the dots between, and after the pair the words start afresh at " b ".
    expect(targets.map(({ before }) => before)).toEqual(['', 'a ', 'a ../', ' b ', ' b ../']);
  });

  it('are the room behind a colon up to the next words, but no dots of a table of contents', () => {
    const tab = inRun('<w:tab/>');
    const contents = `${run('C')}${tab}<w:r><w:fldChar w:fldCharType="begin"/></w:r>${inRun('<w:instrText>PAGEREF _Toc1</w:instrText>')}`;
    const body = paragraph(run('A:') + tab + run('B:   ')) + paragraph(contents, LEADER) + PAGE;
    const { targets } = renderWord(docxOf(body), { metrics });
    const blanks = targets.filter(({ kind }) => kind === 'blank');
    // The default tab stop is 36 points from the margin, so "B:" starts at 46 and ends at 66. The
    // three spaces behind it are a blank of 30. The entry with the page reference adds nothing,
    // although its tab has dots.
    expect(blanks.map(({ address, rects }) => [address, rects[0]!.x, Math.round(rects[0]!.width)])).toEqual([
      ['P1.1', 30, 13],
      ['P1.2', 66, 30],
    ]);
  });

  it.each([
    ['□ A  □ B', ['□ A@A', '□ B@B']],
    ['A □  B □   C: …', ['A □@A', 'B □@B', '…@   C: ']],
    ['A: □  B: □', ['A: □@A', 'B: □@B']],
    ['A □ B □ sinh …', ['A □@A', 'B □@B', '…@ sinh ']],
    ['x: □ A □ …', ['□ A@A', '□@x: □ A ', '…@x: □ A □ ']],
    ['x: □ A □ B   C: …', ['□ A@A', '□ B@B', '…@   C: ']],
    ['□ Khác: …', ['□@Khác', '…@ Khác: ']],
    ['x □ A □ Khác: …', ['□ A@A', '□@Khác', '…@ Khác: ']],
    ['x: □□□ A', ['□□□@x: ']],
  ])('of the boxes of "%s" have their words', (text, places) => {
    const { targets } = renderWord(docxOf(paragraph(text) + paper(400, 50)), { metrics });
    // The paper is wide enough for one line and has no margin, so a rectangle divided by 10 gives
    // back the letters it covers. Each place then reads as "covered letters@words before"; the
    // first target is the paragraph and is skipped.
    const shown = targets.slice(1).map(({ before, rects: [rect] }) => {
      const [start, width] = [rect!.x / 10, rect!.width / 10];
      return `${text.slice(start, start + width)}@${before}`;
    });
    expect(shown).toEqual(places);
  });

  it('tell where each caption of an earlier paper begins', () => {
    const { targets } = renderWord(docxOf(paragraph('Tên: Lê An   Lớp: 5A') + paper(150, 50)), { metrics });
    // The second caption is at index 13 of the text. Its word would end beyond the 15 letters that
    // fit, so it wraps to x 0 on the second line.
    const starts = targets[0]!.pressStarts!.map(({ start, x, y }) => [start, x, y]);
    expect(starts).toEqual([
      [0, 0, 0],
      [13, 0, 10],
    ]);
  });

  it('offers a merge field once, by its name', () => {
    const merged = (text: string) =>
      `<w:fldSimple w:instr="MERGEFIELD Họ_tên">${inRun(`<w:t>${text}</w:t>`)}</w:fldSimple>`;
    const letter = paragraph(run('Gửi: Ông/Bà ') + merged('«Họ_tên»')) + paragraph(merged('«Họ_tên»'));
    const { targets } = renderWord(docxOf(letter + paper(400, 50)), { metrics });
    // The underscore of the field's name is shown as a space. The second paragraph has the same
    // field and is listed, but gets no blank of its own.
    expect(targets.map(({ address, before, text }) => [address, before, text])).toEqual([
      ['P1', '', 'Gửi: Ông/Bà «Họ_tên»'],
      ['P1.1', 'Họ tên', 'Gửi: Ông/Bà «Họ_tên»'],
      ['P2', '', '«Họ_tên»'],
    ]);
  });

  it('are the whole line of an empty text field that stands alone', () => {
    const mark = (type: string, inside = '') =>
      inRun(`<w:fldChar w:fldCharType="${type}">${inside}</w:fldChar>`);
    const begin = mark('begin', '<w:ffData><w:textInput/></w:ffData>');
    // The field's result is five en spaces, which is how an empty text field is stored.
    const input = `${begin}${mark('separate')}${run('\u2002'.repeat(5))}${mark('end')}`;
    const { targets } = renderWord(docxOf(paragraph(input) + PAGE), { metrics });
    expect(targets.map(({ address, rects }) => [address, rects.length])).toEqual([
      ['P1', 1],
      ['P1.1', 1],
    ]);
  });

  it('name a list once, also between white space that looks like a blank', () => {
    const data = '<w:ffData><w:ddList><w:listEntry w:val="A"/></w:ddList></w:ffData>';
    const list = ['begin', 'end'].map((type) =>
      inRun(`<w:fldChar w:fldCharType="${type}">${type === 'begin' ? data : ''}</w:fldChar>`),
    );
    const form = [run('Lớp: '), ...list, run('  Ca: '), ...list].join('');
    const { targets } = renderWord(docxOf(paragraph(form) + paper(400, 50)), { metrics });
    // The spaces around the lists must not count as blanks: only the paragraph and the two lists
    // are expected.
    expect(targets.map(({ before }) => before)).toEqual(['', 'Lớp: ', '  Ca: ']);
  });

  it('begin where the dots begin, however narrow the letters before them are', () => {
    // The letter "i" has no width here, so counting letters would give a wrong place. The dots
    // must start at 20, directly behind the "A".
    const narrow = { ...metrics, width: (text: string) => text.replaceAll('i', '').length * 10 };
    const { targets } = renderWord(docxOf(paragraph('Aiii...') + PAGE), { metrics: narrow });
    expect(boxesOf(targets[1]!.rects)).toEqual(['20,20 30x10']);
  });

  it('of values are one rectangle for every line, or the first line for an empty value', () => {
    // Paragraphs count from 1 and `end` is exclusive: 4 to 16 is the name without its full stop.
    // The third mark names a paragraph that does not exist and must be missing from the result.
    const marks = [
      { key: 'name:0', paragraph: 1, start: 4, end: 16 },
      { key: 'empty:0', paragraph: 2, start: 0, end: 0 },
      { key: 'lost:0', paragraph: 9, start: 0, end: 1 },
    ];
    const body = paragraph('Tên Lê Văn Thành.') + paragraph('', '<w:ind w:left="1900"/>') + PAGE;
    const placed = renderWord(docxOf(body), { metrics, marks }).marks!;
    // "Tên Lê Văn" fills the first line, so the name covers 60 points from 50 on and its last word
    // 50 on the next line. The empty paragraph is indented by 95, hence 105.
    expect(placed.map(({ key, page, rects }) => [key, page, ...boxesOf(rects)])).toEqual([
      ['name:0', 0, '50,20 60x10', '10,30 50x10'],
      ['empty:0', 0, '105,40 24x10'],
    ]);
  });

  it('for the designer are the cells, paragraphs and tables of the body', () => {
    const bold = paragraph(run('a', '<w:b/><w:color w:val="C00000"/>'), '<w:jc w:val="both"/>');
    // The second row continues the vertical merge of the first, so one cell spanning two rows and
    // two columns is expected. The paragraph in the continued cell is not in that cell's list but
    // keeps its number, 2.
    const rows = [
      row([cell(bold, '<w:gridSpan w:val="2"/><w:vMerge w:val="restart"/><w:shd w:fill="EEEEEE"/>')]),
      row([cell('', '<w:gridSpan w:val="2"/><w:vMerge/>')], '<w:trHeight w:val="400"/>'),
    ];
    const body =
      table([600, 1000], rows, '<w:jc w:val="right"/>') + paper(110, 50, MARGINS + reference('header', 'h'));
    // The header has a table too, and it must not appear among the tables or cells of the body.
    const bytes = docxWithMargins(body, { h: table([600], [row([cell('h')])]) });
    // The columns of 600 and 1000 are 30 and 50 points. Set to the right, a table of 80 begins at
    // 110 - 80 = 30.
    expect(renderWord(bytes, { metrics, isEditable: true })).toMatchObject({
      cells: [
        {
          table: 1,
          row: 1,
          column: 1,
          rowSpan: 2,
          columnSpan: 2,
          paragraphs: [1],
          fill: 'EEEEEE',
          x: 30,
          y: 20,
          width: 80,
          height: 20,
        },
      ],
      paragraphs: [
        {
          number: 1,
          text: 'a',
          look: { size: 10, bold: true, italic: false, color: 'C00000', align: 'justify' },
        },
        { number: 2, text: '', look: { color: '000000', align: 'left' } },
      ],
      tables: [{ number: 1, rows: 2, columns: [30, 50] }],
    });
  });
});

/**
 * Looks at the numbers that stand directly on pages, items and rectangles, not at those in nested
 * objects such as fonts. Comparing with an empty list shows the offending values when it fails.
 */
function expectFinite({ pages, targets }: RenderedPages): void {
  const records = [
    ...pages,
    ...pages.flatMap(({ items }) => items),
    ...targets.flatMap(({ rects }) => rects),
  ];
  const numbers = records.flatMap((record) =>
    Object.values(record).filter((value) => typeof value === 'number'),
  );
  expect(numbers.filter((value) => !Number.isFinite(value))).toEqual([]);
}

describe('files that were not made for reading', () => {
  // Besides zero, negative and non-numeric text, the list has a number too small for normal
  // precision and others so large that adding two of them overflows to Infinity.
  it.each(['0', '-1', '1e-320', '2000000000', '-1e308', '1e308', 'NaN', ''])(
    'have every number at %j',
    (n) => {
      const formats = `<w:sz w:val="${n}"/><w:spacing w:val="${n}"/><w:position w:val="${n}"/>`;
      const properties = `<w:ind w:left="${n}" w:firstLine="${n}"/><w:spacing w:line="${n}" w:before="${n}"/>
      <w:tabs><w:tab w:val="right" w:leader="dot" w:pos="${n}"/></w:tabs><w:pBdr><w:top w:val="single" w:sz="${n}"/></w:pBdr>`;
      // The value is both the size of the group's coordinate space and the place of its member, so
      // zero here would mean dividing by zero when the member is stretched.
      const group = `<w:pict><v:group style="position:absolute;width:9pt" coordsize="${n},${n}">
      <v:rect style="left:${n};width:${n}"/><w10:wrap type="square"/></v:group></w:pict>`;
      const text = paragraph(run('a b', formats) + inRun(`<w:tab/>${group}`) + run('z'), properties);
      const cells = row(
        [cell(text, `<w:gridSpan w:val="${n}"/><w:tcW w:type="dxa" w:w="${n}"/>`)],
        `<w:gridBefore w:val="${n}"/>`,
      );
      const section = `<w:sectPr><w:pgSz w:w="${n}" w:h="${n}"/><w:pgMar w:top="${n}"/><w:cols w:num="${n}"/></w:sectPr>`;
      const rendered = renderWord(docxOf(text + table([Number(n)], [cells]) + section), { metrics });
      expectFinite(rendered);
      // The same paragraph stands in the body and in the table cell, so its last run must come out
      // twice. Finite numbers alone would also be had by dropping the text.
      expect(rendered.pages.flatMap(textItemsOf).filter((item) => item.text === 'z')).toHaveLength(2);
    },
  );

  it('end early when a header multiplies their text', () => {
    // Half a million letters in a header of 100 sections would make 50 million. Size 0 is one more
    // extreme, and each section has a page width of its own, from 100 to 199.
    const h = paragraph(run('a'.repeat(500_000), '<w:sz w:val="0"/>'));
    const section = (width: number) => paragraph('', paper(width, 900, reference('header', 'h')));
    const body = Array.from({ length: 100 }, (_, index) => section(100 + index)).join('');
    const { pages, warnings } = renderWord(docxWithMargins(body, { h }), { metrics });
    expect(pages.length).toBeLessThan(50);
    expect(warnings).toEqual(['truncated']);
  });
});

it('shows the first pages of a table that is far longer than all pages', () => {
  // That is 60,000 cells. The result must stop at 200 pages with a warning rather than fail.
  const rows = row(Array(6).fill(cell('aaa bbb ccc ddd'))).repeat(10_000);
  const { pages, warnings } = renderWord(docxOf(table(Array(6).fill(1500), [rows])), { metrics });
  expect([pages.length, warnings]).toEqual([200, ['truncated']]);
});

it('refuses a flood of empty elements before it is parsed', () => {
  // The markup is 4.2 million characters long, but so repetitive that it compresses to very
  // little. The size of the packed file would not give it away.
  expect(() => renderWord(docxOf('<w:p/>'.repeat(700_000)), { metrics })).toThrow('too large');
});

// Two columns of 3000 are 150 points each, on paper only 100 wide. Narrowed, they share it and the
// second word moves to 50; with a fixed layout it stays at 150, off the paper.
it.each([
  ['narrows to the text area', '', 'a@0,0 b@50,0'],
  ['stays when it is fixed', '<w:tblLayout w:type="fixed"/>', 'a@0,0 b@150,0'],
])('a table that would leave the paper %s', (_, properties, words) => {
  const body = table([3000, 3000], [row([cell('a'), cell('b')])], properties) + paper(100, 100);
  expect(wordsOf(renderWord(docxOf(body), { metrics }).pages[0]!)).toBe(words);
});

const TICK = inRun('<w:sym w:font="Wingdings" w:char="F0FE"/>');
// When the font is missing, its sign is replaced by a Unicode character that looks like it;
// otherwise the private code is kept for the font to draw. The third case reaches such a sign
// through an ordinary letter set in that font.
it.each([
  [['Wingdings'], '☑', TICK],
  [[], '\uf0fe', TICK],
  [['Wingdings'], '□', run('o', '<w:rFonts w:ascii="Wingdings" w:hAnsi="Wingdings"/>')],
])('shows the sign of a symbol font when %j is missing', (missing, text, content) => {
  const file = docxOf(paragraph(content));
  const { pages } = renderWord(file, { metrics: { ...metrics, missing: new Set(missing) } });
  expect(pages[0]!.items).toMatchObject([{ text }]);
});
