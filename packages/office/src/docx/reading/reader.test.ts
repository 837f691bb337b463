/*
 * Each test writes a small Word document as markup, reads it with `WordReader` and compares the
 * blocks, sections or warnings that come out. The helpers at the top of a group build fragments of
 * markup, and the tables of cases pair such a fragment with what is expected of it. Lengths in the
 * markup are twentieths of a point while the expected ones are points, so `w:left="720"` comes
 * back as 36. Most expectations use `toMatchObject`, which checks the named properties and lets
 * others pass.
 */
import { describe, expect, it } from 'vitest';
import { Warnings } from '../../page-items';
import { paragraphText } from '../characters';
import { openDocument } from '../document';
import { cell, docxOf, paragraph, row, run, table } from '../test-file';
import { inRun, rectangle } from '../test-pages';
import type { WordParagraph, WordTable } from './blocks';
import { WordReader } from './reader';

/**
 * Every call makes a new reader, so list numbers, element counts and warnings start afresh.
 * `paragraphs` and `table` are two casts of the same blocks, and a test must use the one that fits
 * its body. The warnings are listed after the body is read, because reading is what adds them.
 */
function read(...file: Parameters<typeof docxOf>) {
  const { archive, partName, body } = openDocument(docxOf(...file));
  const reader = new WordReader(archive, partName, new Warnings());
  const blocks = reader.blocks(body);
  return {
    reader,
    paragraphs: blocks as WordParagraph[],
    table: blocks[0] as WordTable,
    warnings: reader.warnings.list(),
  };
}

describe('the content of a paragraph', () => {
  // The formats belong to the run of the mark itself, which lets a case hide the end of a field
  // without hiding the rest.
  const mark = (type: string, formats = '') =>
    inRun(`<w:rPr>${formats}</w:rPr><w:fldChar w:fldCharType="${type}"/>`);
  const begin = (instruction: string) => mark('begin') + inRun(`<w:instrText>${instruction}</w:instrText>`);
  // The order matters: what stands before the `separate` mark is instruction, what stands between
  // it and `end` is result. The nested case relies on this, as its inner PAGE field comes before
  // the outer `separate` and so only `b` is shown.
  const field = (instruction: string, result: string) =>
    begin(instruction) + mark('separate') + result + mark('end');
  // There is no `separate` mark and no result here, so whatever is shown must come from the
  // `w:ffData`.
  const formField = (data: string) =>
    inRun(`<w:fldChar w:fldCharType="begin"><w:ffData>${data}</w:ffData></w:fldChar>`) + mark('end');
  // Without a `w:result` the first entry, `Nam`, is shown. The result counts from zero, so `1`
  // picks `Nữ`.
  const list = (choice: string) =>
    formField(`<w:ddList>${choice}<w:listEntry w:val="Nam"/><w:listEntry w:val="Nữ"/></w:ddList>`);
  const alternatives = (newer: string, older: string) =>
    inRun(
      `<mc:AlternateContent><mc:Choice>${newer}</mc:Choice><mc:Fallback>${older}</mc:Fallback></mc:AlternateContent>`,
    );

  // The columns are a name, the markup, the items shown before the closing text, and the warnings,
  // none if left out. Page fields come back as their code and drop the stored `12`, whereas a
  // merge field keeps its stored `An`. A symbol without a font, or with a character number that is
  // too large, becomes a bullet.
  it.each<[string, string, string[], string[]?]>([
    ['a page field', field(' page \\* Arabic', run('12')), ['PAGE']],
    ['a page field without a result', begin('NUMPAGES') + mark('end'), ['NUMPAGES']],
    ['a simple page field', `<w:fldSimple w:instr="PAGE">${run('12')}</w:fldSimple>`, ['PAGE']],
    ['a merge field', field('MERGEFIELD ten', run('An')), ['An']],
    [
      'a field in an instruction',
      begin('IF') + field('PAGE', run('1')) + mark('separate') + run('b') + mark('end'),
      ['b'],
    ],
    [
      'tick boxes of older forms',
      formField('<w:checkBox><w:default w:val="0"/></w:checkBox>') +
        formField('<w:checkBox><w:default w:val="0"/><w:checked/></w:checkBox>'),
      ['☐', '☒'],
    ],
    ['lists of older forms', list('') + list('<w:result w:val="1"/>'), ['Nam', 'Nữ']],
    ['a field with a hidden end', begin('XE') + mark('end', '<w:vanish/>'), []],
    [
      'text with a phonetic guide',
      inRun(`<w:ruby><w:rt>${run('a')}</w:rt><w:rubyBase>${run('b')}</w:rubyBase></w:ruby>`),
      ['b'],
    ],
    ['hidden text', run('ẩn', '<w:vanish/>'), []],
    ['capitals', run('đơn', '<w:caps/>') + run('b', '<w:smallCaps/>'), ['ĐƠN', 'b'], ['effects']],
    ['an equation', '<m:oMath><m:r><m:t>x+1</m:t></m:r></m:oMath>', [], ['math']],
    ['a footnote', inRun('<w:footnoteReference w:id="1"/>'), [], ['notes']],
    [
      'breaks',
      inRun('<w:br w:type="page"/><w:br w:type="column"/><w:br/><w:tab/>'),
      ['page', 'column', '\n', 'tab'],
    ],
    [
      'symbols',
      inRun(
        '<w:sym w:font="Wingdings" w:char="F0FC"/><w:sym w:char="F0FC"/><w:sym w:font="A" w:char="FFFFFFF"/>',
      ),
      ['\uf0fc', '•', '•'],
    ],
    [
      'tracked changes and content controls',
      `<w:del>${run('cũ')}</w:del><w:ins>${run('mới')}</w:ins><w:sdt><w:sdtContent>${run('ô')}</w:sdtContent></w:sdt>`,
      ['mới', 'ô'],
    ],
    [
      'alternative content',
      alternatives('<w:t>a</w:t>', '<w:t>b</w:t>') + alternatives('', '<w:t>c</w:t>'),
      ['a', 'c'],
    ],
    ['drawings', rectangle('width:9pt') + rectangle('position:absolute'), ['object']],
  ])('shows %s, and the text after it keeps its place in the paragraph', (_, markup, shown, warned = []) => {
    // The closing run shows that the markup before it has ended properly: a field left open, for
    // instance by ignoring its hidden end mark, would swallow `hết`.
    const { paragraphs, warnings } = read(paragraph(markup + run('hết')));
    const { content, node } = paragraphs[0]!;
    // Text is listed as itself, a page field by its code, and anything else by its kind.
    const names = content.map((item) =>
      'text' in item ? item.text : 'code' in item ? item.code : item.kind,
    );
    expect(names).toEqual([...shown, 'hết']);
    // The offset has to agree with `paragraphText`, which counts the characters separately. No
    // case contains `hết` itself, so `indexOf` finds the closing run.
    expect(content.at(-1)).toMatchObject({ offset: paragraphText(node).indexOf('hết') });
    expect(warnings).toEqual(warned);
  });
});

it('gives list paragraphs their label, and the indents of their level unless they have their own', () => {
  const numbering = `<w:abstractNum w:abstractNumId="0"><w:lvl w:ilvl="0"><w:lvlText w:val="%1."/>
    <w:pPr><w:ind w:left="720" w:hanging="360"/></w:pPr><w:rPr><w:b/></w:rPr></w:lvl></w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>`;
  // The style brings both the list and a left indent of 1 point, so the test can tell the style's
  // indents from those of the level.
  const styles =
    '<w:style w:styleId="L"><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr><w:ind w:left="20"/></w:pPr></w:style>';
  const item = (properties = '') => paragraph('a', `<w:pStyle w:val="L"/>${properties}`);
  // The first item has no `w:ind` of its own and takes 36 and -18 from the level, over the style's
  // 1. The second leaves the list with number 0: it has no label, keeps the style's indent and
  // does not count. The third sets only the right indent, yet that is enough to keep out all
  // indents of the level, so its left stays 1.
  const body = item() + item('<w:numPr><w:numId w:val="0"/></w:numPr>') + item('<w:ind w:right="40"/>');
  expect(read(body, { numbering, styles }).paragraphs).toMatchObject([
    { label: { text: '1.', font: { bold: true, size: 10 } }, left: 36, first: -18 },
    { label: null, left: 1 },
    { label: { text: '2.' }, left: 1, right: 2 },
  ]);
});

describe('tables', () => {
  // The fills are single letters so that a whole table can be compared as short strings.
  const condition = (kind: string, fill: string, formats = '') =>
    `<w:tblStylePr w:type="${kind}"><w:rPr>${formats}</w:rPr><w:tcPr><w:shd w:fill="${fill}"/></w:tcPr></w:tblStylePr>`;
  // `T` holds nothing but the conditions; alignment, margins and borders reach it through
  // `w:basedOn`.
  const styled = (conditions: string) => ({
    styles: `<w:style w:styleId="Base"><w:tblPr><w:jc w:val="center"/><w:tblCellMar><w:start w:w="40"/></w:tblCellMar>
        <w:tblBorders><w:top w:val="single"/><w:insideH w:val="single"/></w:tblBorders></w:tblPr></w:style>
      <w:style w:styleId="T"><w:basedOn w:val="Base"/>${conditions}</w:style>`,
  });
  const STYLE = '<w:tblStyle w:val="T"/>';

  it('inherits what it does not say itself', () => {
    // `nil` removes the inherited inner border, which gives null, while the top border still comes
    // from `Base`.
    const own = `${STYLE}<w:tblBorders><w:insideH w:val="nil"/></w:tblBorders>`;
    expect(
      read(table([2000], [row([cell(), cell()], '<w:tblHeader w:val="0"/>')], own), styled('')).table,
    ).toMatchObject({
      align: 'center',
      grid: [100, 100],
      borders: { top: { style: 'single' }, insideH: null },
      margins: { left: 2, right: 5.4, top: 0 },
      rows: [{ isHeader: false }],
    });
  });

  it('applies the conditions that its look switches on', () => {
    const conditions =
      condition('firstRow', 'H', '<w:b/>') +
      condition('band1Horz', 'B') +
      condition('lastCol', 'C') +
      condition('lastRow', 'L');
    const plain = row([cell(paragraph(run('a', '<w:b w:val="0"/>'))), cell()]);
    const filled = row([cell('', '<w:shd w:fill="O"/>'), cell()]);
    // The separate attributes settle the two edges: the `L` of the last row must not appear, the
    // `C` of the last column must.
    const look = `${STYLE}<w:tblLook w:val="0060" w:lastRow="0" w:lastColumn="1"/>`;
    const { rows } = read(
      table([1, 1], [plain, plain, plain, filled, plain], look),
      styled(conditions),
    ).table;
    // One letter per cell, `-` for no fill. The first row wins over the last column, and the last
    // column over the bands. Bands are counted from the row below the first, so rows two and four
    // are in band one, but the fourth shows the cell's own `O` instead of `B`.
    expect(rows.map(({ cells }) => cells.map(({ fill }) => fill ?? '-').join(''))).toEqual([
      'HH',
      'BC',
      '-C',
      'OC',
      '-C',
    ]);
    expect(rows[0]!.cells[0]!.blocks).toMatchObject([{ content: [{ font: { bold: true } }] }]);
  });

  // A condition for vertical bands is reported, one for the second horizontal band is not. `%#`
  // puts the index of the case in the title.
  it.each([
    [condition('band1Vert', 'B'), '', '', ['tableStyle']],
    [condition('band2Horz', 'B'), '', '', []],
    ['', '<w:tblpPr/>', '<w:textDirection/>', ['floatingTable', 'textDirection']],
  ])('warns of what it does not apply (%#)', (conditions, ofTable, ofCell, warnings) => {
    expect(read(table([1], [row([cell('', ofCell)])], STYLE + ofTable), styled(conditions)).warnings).toEqual(
      warnings,
    );
  });
});

// The cases cover defaults, unusable paper sizes, a negative top margin (-400 becomes 20), a
// column count cut from 60 to 45, and columns of unequal width.
it.each([
  ['', { width: 595.3, height: 841.9, top: 72, footerDistance: 36, type: 'nextPage', columns: { count: 1 } }],
  ['<w:pgSz w:w="0" w:h="x"/><w:pgMar w:top="-400"/>', { width: 595.3, height: 841.9, top: 20 }],
  ['<w:cols w:num="60" w:space="425"/>', { columns: { count: 45, space: 21.25, widths: null } }],
  [
    '<w:cols w:equalWidth="0"><w:col w:w="2000" w:space="20"/><w:col w:w="400"/></w:cols>',
    {
      columns: {
        widths: [
          { width: 100, space: 1 },
          { width: 20, space: 0 },
        ],
      },
    },
  ],
])('reads the section %j', (inside, section) => {
  expect(read(paragraph('', `<w:sectPr>${inside}</w:sectPr>`)).paragraphs[0]!.section).toMatchObject(section);
});

it('finds the pictures of a header by the relationships of the header', () => {
  // Both parts use the id `p`, for different pictures, so a lookup in the wrong relationships
  // would find `body.png`.
  const { reader } = read('', {
    relations: [['p', 'image', 'body.png']],
    parts: {
      'word/header.xml': `<w:hdr>${paragraph(rectangle('', '<v:imagedata r:id="p"/>'))}</w:hdr>`,
      'word/_rels/header.xml.rels': '<Relationships><Relationship Id="p" Target="logo.png"/></Relationships>',
      'word/body.png': 'body',
      'word/logo.png': 'logo',
    },
  });
  expect(reader.other('word/header.xml')).toMatchObject([
    { number: null, content: [{ parts: [{ picture: { name: 'word/logo.png' } }] }] },
  ]);
});
