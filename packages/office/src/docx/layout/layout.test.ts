import { describe, expect, it } from 'vitest';
import { renderWord } from '../render';
import { cell, docxOf, paragraph, row, run, table } from '../test-file';
import { inRun, metrics, paper, rectangle, wordsOf } from '../test-pages';
import { layoutWord } from './pages';

/**
 * Without this setting the tests get the behaviour of older documents, which justify lines and
 * measure table indents differently.
 */
const WORD_2013 = '<w:compat><w:compatSetting w:name="compatibilityMode" w:val="15"/></w:compat>';
const TAB = inRun('<w:tab/>');

/** On paper that holds ten characters in a line. */
const fileOf = (body: string, parts?: Parameters<typeof docxOf>[1]) => docxOf(body + paper(100, 500), parts);
const words = (...file: Parameters<typeof fileOf>) =>
  wordsOf(renderWord(fileOf(...file), { metrics }).pages[0]!);
/**
 * With `isExact` false, the lines of a paragraph may share one box, as a wrapping worksheet cell
 * needs; otherwise each line has its own.
 */
const laid = (body: string, isExact = true) =>
  layoutWord(fileOf(body), { metrics, sharesBox: () => !isExact }).pages[0]!;

describe('lines', () => {
  // Centred, "aa bbbb" is 70 wide and leaves 30, so it starts at 15. Justified, that 30 goes into
  // its one space and moves "bbbb" from 30 to 60. Double spacing adds its room under the text, but
  // exact and minimum heights add or take it above: 6 points for a 10-point line gives -4.
  it.each([
    ['<w:jc w:val="center"/>', 'aa@15,0 bbbb@45,0 ccc@35,10'],
    ['<w:jc w:val="end"/>', 'aa@30,0 bbbb@60,0 ccc@70,10'],
    ['<w:jc w:val="both"/>', 'aa@0,0 bbbb@60,0 ccc@0,10'],
    ['<w:ind w:left="200" w:firstLine="200"/>', 'aa@20,0 bbbb@50,0 ccc@10,10'],
    ['<w:ind w:left="400" w:hanging="200"/>', 'aa@10,0 bbbb@40,0 ccc@20,10'],
    ['<w:spacing w:line="480"/>', 'aa@0,0 bbbb@30,0 ccc@0,20'],
    ['<w:spacing w:line="120" w:lineRule="exact"/>', 'aa@0,-4 bbbb@30,-4 ccc@0,2'],
    ['<w:spacing w:line="300" w:lineRule="atLeast"/>', 'aa@0,5 bbbb@30,5 ccc@0,20'],
    ['<w:pBdr><w:top w:val="single" w:sz="8" w:space="4"/></w:pBdr>', 'aa@0,5 bbbb@30,5 ccc@0,15'],
  ])('with %s', (properties, expected) => {
    expect(words(paragraph('aa bbbb ccc', properties))).toBe(expected);
  });

  it('narrows the spaces of a justified line for one more word, but not in older documents', () => {
    // The right indent leaves 96 points, and "a b c d ee" needs 100. Taking 1 point from each of
    // the four spaces makes it fit, with "ee" at 40 + 4 × 9 = 76.
    const body = paragraph('a b c d ee f', '<w:jc w:val="both"/><w:ind w:right="80"/>');
    expect(words(body, { settings: WORD_2013 })).toContain('ee@76,0');
    expect(words(body)).toContain('ee@0,10');
  });

  it('justifies the lines before a tab that only ends a line', () => {
    const content = run('aa bbbb ccc d') + TAB + inRun('<w:br/>') + run('e');
    expect(words(paragraph(content, '<w:jc w:val="both"/>'))).toBe(
      'aa@0,0 bbbb@60,0 ccc@0,10 d@40,10 e@0,20',
    );
  });

  it('takes the larger of the spaces between paragraphs, unless it is contextual, and keeps the height of an empty one', () => {
    const spaced = (text: string, more = '') =>
      paragraph(text, `<w:spacing w:before="40" w:after="60"/>${more}`);
    // Spaces are 2 before and 3 after. The larger one parts a from b: 12 + 3 = 15. Contextual
    // spacing drops only the spaces of c itself, so the 3 after b still counts above c, and
    // nothing is left below it.
    const body =
      spaced('a') + spaced('b') + spaced('c', '<w:contextualSpacing/>') + paragraph() + paragraph('d');
    expect(words(body)).toBe('a@0,2 b@0,15 c@0,28 d@0,48');
  });

  it('draws one frame around neighbours that are framed alike, and closes it where a page ends', () => {
    const framed = (text: string, more = '') =>
      paragraph(
        text,
        `<w:pBdr><w:top w:val="single" w:sz="8"/><w:bottom w:val="single" w:sz="8"/></w:pBdr>${more}`,
      );
    // a and b share a frame 24 high: a 1-point line, 10 of text, 2 of spacing, 10 of text and
    // another line, with edges at the middles of the lines. The indent of c gives it a frame of
    // its own. e and f would share one too, but the page ends at 57 between them.
    const body =
      framed('a', '<w:spacing w:after="40"/>') +
      framed('b') +
      framed('c', '<w:ind w:left="200" w:hanging="100"/>') +
      paragraph('d') +
      framed('e') +
      framed('f') +
      paragraph('g');
    const { pages } = layoutWord(docxOf(body + paper(100, 57)), { metrics });
    // Frames stand 2.6 to the left of the text they enclose; adding that back makes an unindented
    // one start at 0.
    const framesOf = pages.map(({ frames }) => frames.map(({ x0, y0, y1 }) => [x0 + 2.6, y0, y1]));
    expect(framesOf).toEqual([
      [
        [0, 0.5, 23.5],
        [5, 24.5, 35.5],
        [0, 46.5, 56.5],
      ],
      [[0, 0.5, 10.5]],
    ]);
  });

  it('stands an inline object on the baseline, with the paragraphs of its text box', () => {
    const box = rectangle(
      'width:40pt;height:28pt',
      `<v:textbox><w:txbxContent>${paragraph('t')}</w:txbxContent></v:textbox>`,
    );
    const page = laid(paragraph(run('a') + box));
    expect(page.pictures).toMatchObject([{ x0: 10, x1: 50, y0: 0, y1: 28 }]);
    // The 28-point object sets the height of the line, so the baseline drops to 28. Text inside
    // starts 7.2 in from the object's left edge at 10, and 3.6 down.
    expect(page.boxes).toMatchObject([
      { paragraph: 1, baseline: 28 },
      { paragraph: 2, textX0: 17.2, y0: 3.6 },
    ]);
  });
});

describe('boxes for a worksheet', () => {
  it('tells a full justified line from one that has to be spread', () => {
    // "aaaa bbbbb" already fills all 100 points, so it needs no spreading; "cc dd" does, and the
    // last line of a paragraph stays left.
    const { boxes } = laid(paragraph('aaaa bbbbb cc dd eeeeee', '<w:jc w:val="both"/>'));
    expect(boxes.map(({ align }) => align)).toEqual(['left', 'distributed', 'left']);
    expect(boxes[0]).toMatchObject({ x0: -2.6, x1: 101, runs: [{ text: 'aaaa bbbbb' }] });
  });

  it('makes one box of a paragraph, indented by fixed spaces', () => {
    const { boxes } = laid(
      paragraph('aaaa bbbb', '<w:spacing w:line="360"/><w:ind w:firstLine="350"/>'),
      false,
    );
    // The 17.5-point indent becomes an em, an en and a four-per-em space: 10 + 5 + 2.5 at size 10.
    // It also forces a second line. At 1.5 spacing two lines take 30, and the last text ends at
    // 25.
    expect(boxes).toMatchObject([
      { y1: 30, visible: 25, runs: [{ text: '\u2003\u2002\u2005' }, { text: 'aaaa bbbb' }] },
    ]);
  });

  it('fills no indent at size 0', () => {
    // Spaces of size 0 have no width, so no number of them could make up the 20-point indent.
    const { boxes } = laid(
      paragraph(run('a', '<w:sz w:val="0"/>') + run(' bbbbbb cccccc'), '<w:ind w:firstLine="400"/>'),
      false,
    );
    expect(boxes[0]!.runs.map(({ text }) => text)).toEqual(['a', ' bbbbbb cccccc']);
  });

  it('warns of the pictures that such a box cannot hold', () => {
    const bytes = fileOf(paragraph(run('aaaaaaaa ') + rectangle('width:40pt;height:8pt')));
    expect(layoutWord(bytes, { metrics, sharesBox: () => true }).warnings.list()).toEqual(['inlineImages']);
  });
});

describe('tabs', () => {
  it('are drawn as lines where they are underlined', () => {
    // The drawn line starts 2 points after the text and consists of whole characters: between 12
    // and the default stop at 36 there is room for two underscores.
    const line = inRun('<w:rPr><w:u w:val="single"/></w:rPr><w:tab/>');
    expect(words(paragraph(run('a') + line + run('b')))).toBe('a@0,0 __@12,0 b@36,0');
  });

  const stop = (kind: string, points: number, leader = 'none') =>
    `<w:tabs><w:tab w:val="${kind}" w:pos="${points * 20}" w:leader="${leader}"/></w:tabs>`;
  // Empty parts stay empty strings, so tabs in a row follow each other without an empty run
  // between them.
  const tabbed = (text: string) =>
    text
      .split('\t')
      .map((part) => part && run(part))
      .join(TAB);

  // A stop at 20.5 counts as reached by text that ends at 20, and a bar is no stop at all, so both
  // fall through to the default at 36. Past the edge, the third tab would need 108 of 100 points;
  // it wraps and finds the stop at 36 on the next line. An explicit stop at 105 is still honoured.
  it.each([
    ['default stops', 'a\tb\tc', '', 'a@0,0 b@36,0 c@72,0'],
    ['a stop that is reached already', 'aa\tb', stop('left', 20.5), 'aa@0,0 b@36,0'],
    ['a bar', 'a\tb', stop('bar', 20), 'a@0,0 b@36,0'],
    ['a centred stop', 'a\tbb', stop('center', 50), 'a@0,0 bb@40,0'],
    ['a right stop with a leader', 'a\tbb', stop('right', 90, 'hyphen'), 'a@0,0 -----@12,0 bb@71,0'],
    ['a right stop without room', 'aaa\tbb', stop('right', 40, 'dot'), 'aaa@0,0 bb@31,0'],
    ['a hanging indent', 'a\tbb ccccc', '<w:ind w:left="500" w:hanging="500"/>', 'a@0,0 bb@25,0 ccccc@25,10'],
    [
      'long text before a leader',
      'aaaaaa bbbbb\t',
      stop('right', 100, 'dot'),
      'aaaaaa@0,0 bbbbb@0,10 ....@52,10',
    ],
    ['tabs past the edge', 'a\t\t\tb', '', 'a@0,0 b@36,10'],
    ['a word that has no room after its tab', 'a\tbbbb', stop('left', 80), 'a@0,0 bbbb@0,10'],
    ['a stop in the margin', 'a\tb', stop('left', 105), 'a@0,0 b@105,0'],
  ])('sets %s', (_, text, properties, expected) => {
    expect(words(paragraph(tabbed(text), properties))).toBe(expected);
  });

  it('gives the parts of a line one baseline', () => {
    expect(words(paragraph(run('a', '<w:sz w:val="40"/>') + TAB + run('b')))).toBe('a@0,8 b@36,8');
  });

  // The right indent matters in the second case: without it "bbbb" would end at exactly 100 and
  // stay on the first line.
  it.each([
    ['tab', '1.@0,0 aaa@30,0 bbbb@30,10'],
    ['nothing', '1.@0,0 aaa@20,0 bbbb@30,10'],
  ])('wraps the text after a label and its suffix %j at the left indent', (suffix, expected) => {
    const numbering = `<w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:suff w:val="${suffix}"/>
      <w:lvlText w:val="%1."/><w:pPr><w:ind w:left="600" w:right="100" w:hanging="600"/></w:pPr></w:lvl></w:abstractNum>
      <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>`;
    expect(words(paragraph('aaa bbbb', '<w:numPr><w:numId w:val="1"/></w:numPr>'), { numbering })).toBe(
      expected,
    );
  });

  it('moves on in a document whose default distance is 0', () => {
    expect(words(paragraph(tabbed('a\tb')), { settings: '<w:defaultTabStop w:val="0"/>' })).toBe(
      'a@0,0 b@36,0',
    );
  });
});

describe('floating objects', () => {
  const float = (style: string, wrap: string) =>
    rectangle(`position:absolute;height:15pt;${style}`, `<w10:wrap type="${wrap}"/>`);

  // A square wrap keeps 9 points clear beside the 31 of the object, so text starts at 40 and a
  // 60-point word just fits. Lines at 0 and 10 touch the 15-point height; the one at 20 is free.
  // Beside a centred object neither side has room for a word, and text starts below it.
  it.each([
    ['width:31pt', 'none', 'aaaaaa@0,0 bbbbbb@0,10 cccccc@0,20'],
    ['width:31pt', 'square', 'aaaaaa@40,0 bbbbbb@40,10 cccccc@0,20'],
    ['width:31pt', 'topAndBottom', 'aaaaaa@0,15 bbbbbb@0,25 cccccc@0,35'],
    ['width:31pt;mso-position-horizontal:center', 'square', 'aaaaaa@0,15 bbbbbb@0,25 cccccc@0,35'],
  ])('keep text away (%s, %s)', (style, wrap, expected) => {
    expect(words(paragraph(float(style, wrap) + run('aaaaaa bbbbbb cccccc')))).toBe(expected);
  });

  it('keep a line with tabs away too, as beside the photo of a form', () => {
    const blank = paragraph(
      run('a') + TAB,
      '<w:tabs><w:tab w:val="right" w:pos="2000" w:leader="dot"/></w:tabs>',
    );
    // The anchor's own paragraph is empty and 10 high, so the next line, at 10, still lies beside
    // the object. In the second case the object covers the stop at 100, and the leader ends at 60
    // instead.
    expect(words(paragraph(float('width:31pt', 'square')) + blank)).toBe('a@40,10 ....@52,10');
    expect(words(paragraph(float('width:31pt;left:69pt', 'square')) + blank)).toBe('a@0,10 ....@12,10');
  });

  it('stand by the page, and in a cell by the page across but by their paragraph down', () => {
    const anchored = paragraph(
      float(
        'left:5pt;top:7pt;mso-position-horizontal-relative:page;mso-position-vertical-relative:page',
        'none',
      ),
    );
    const body =
      anchored +
      table([1000], [row([cell(anchored)])]) +
      paper(200, 200, '<w:pgMar w:left="600" w:top="400"/>');
    // Positions count from the text area, so the margins of 30 and 20 turn 5 and 7 into -25 and
    // -13. In the cell only the vertical one changes: its paragraph starts at 10, which gives 17.
    expect(layoutWord(docxOf(body), { metrics }).pages[0]!.pictures).toMatchObject([
      { x0: -25, y0: -13 },
      { x0: expect.closeTo(-25), y0: 17 },
    ]);
  });
});

describe('tables', () => {
  const TIGHT = '<w:tblCellMar><w:left w:w="0"/><w:right w:w="0"/></w:tblCellMar>';
  const RESTART = '<w:vMerge w:val="restart"/>';

  // Cells have a 5.4-point side margin. Word 2013 measures the indent to the edge of the cell,
  // older documents to its text. A centred table ignores the indent: (100 - 40) / 2 + 5.4 = 35.4.
  it.each([
    ['<w:tblInd w:w="200"/>', WORD_2013, 'a@15.4,0'],
    ['<w:tblInd w:w="200"/>', '', 'a@10,0'],
    ['<w:tblInd w:w="200"/><w:jc w:val="center"/>', '', 'a@35.4,0'],
    ['<w:jc w:val="right"/>', '', 'a@65.4,0'],
  ])('stand where %s says', (properties, settings, expected) => {
    expect(words(table([800], [row([cell('a')])], properties), { settings })).toBe(expected);
  });

  it('make rows as tall as their cells, and the last row of a merge as tall as that needs', () => {
    // The merged cell needs 40 points, and the first row stays at 10, so the second grows to 30
    // and f sinks to its bottom at 30. The exact row is 5 high whatever it holds: "ii" runs over,
    // and z follows at 75.
    const rows = [
      row([cell('aa bb cc dd', RESTART), cell('e')]),
      row([cell('x', '<w:vMerge/>'), cell('f', '<w:vAlign w:val="bottom"/>')]),
      row([cell('g', '<w:vAlign w:val="center"/>')], '<w:gridBefore w:val="1"/><w:trHeight w:val="600"/>'),
      row([cell('hh ii')], '<w:trHeight w:val="100" w:hRule="exact"/>'),
    ];
    expect(words(table([400, 400], rows, TIGHT) + paragraph('z'))).toBe(
      'aa@0,0 bb@0,10 cc@0,20 dd@0,30 e@20,0 f@20,30 g@20,50 hh@0,70 ii@0,80 z@0,75',
    );
  });

  it('share the width among columns that have none', () => {
    // One column without a width is enough to split the table evenly; the 5 points of the other
    // are disregarded.
    expect(words(table([100, 0], [row([cell('aa'), cell('bb')])]))).toBe('aa@0,0 bb@50,0');
  });

  it('show a merged cell that has nothing above it', () => {
    expect(words(table([400], [row([cell('a', '<w:vMerge/>')])], TIGHT))).toBe('a@0,0');
  });

  it('draw outer, inner and own lines, and leave room for them', () => {
    const line = (side: string, eighths: number) => `<w:${side} w:val="single" w:sz="${eighths}"/>`;
    // Widths are in eighths of a point: 2 on top, 1 inside, 3 at the bottom. Rows begin with the
    // line above them, 2 + 10 and 1 + 10, and the last line brings the height to 26.
    const borders = `<w:tblBorders>${line('top', 16) + line('bottom', 24) + line('insideH', 8)}</w:tblBorders>`;
    const rows = [
      row([cell('a')]),
      row([cell('b'), cell('c', '<w:tcBorders><w:top w:val="nil"/></w:tcBorders>')]),
    ];
    const { frames, height } = laid(table([800, 800], rows, borders));
    expect(
      frames.map(({ y0, y1, borders }) => [y0, y1, borders.top?.points, borders.bottom?.points]),
    ).toEqual([
      [0, 12, 2, 1],
      [12, 23, 1, 3],
      [12, 23, undefined, 3],
    ]);
    expect(height).toBe(26);
  });

  it('give no room to the paragraph that ends a cell after a table', () => {
    const inner = table([400], [row([cell('a')])], TIGHT);
    // The closing paragraph would otherwise add a line and make this 20.
    expect(laid(table([800], [row([cell(inner + paragraph())])])).height).toBe(10);
  });
});
