/*
 * Checks edits of Word files from the outside: small bodies are built as markup, run through
 * editWord and read back from the bytes it returns. Table cases write a grid as one line of text,
 * which is turned into markup before the edit and back into text after it, so that the expected
 * result reads like the input. Other cases follow where places such as "P1.2" go when the text
 * around them changes. The last group holds the reasons for which an edit is refused.
 */
import { describe, expect, it } from 'vitest';
import { attribute, elements, first } from '../../xml';
import { listParagraphs, listTables, paragraphText } from '../characters';
import { openDocument } from '../document';
import { readGrid } from '../table-grid';
import { cell, docxOf, markupOf, paragraph, row, run, table, textsOf } from '../test-file';
import { type DocumentEdit, editWord, movedPlace } from './edit';

/**
 * Each edit starts from the bytes of the one before, so a chain also passes through saving and
 * opening again.
 */
const bodyAfter = (body: string, ...edits: DocumentEdit[]) =>
  openDocument(edits.reduce((bytes, edit) => editWord(bytes, edit).bytes, docxOf(body))).body;
const markupAfter = (body: string, ...edits: DocumentEdit[]) => markupOf(bodyAfter(body, ...edits));
const controlled = (content: string) => `<w:sdt><w:sdtContent>${content}</w:sdtContent></w:sdt>`;

/**
 * Tables are sketched row by row: a cell is its paragraphs joined by "+" ("_" when empty), then "*2" for its
 * span, "v" where a vertical merge starts and "^" where one goes on. A "." is a grid column without a cell.
 */
function tableOf(sketch: string): string {
  let width = 0;
  const rows = sketch.split(' / ').map((line) => {
    const tokens = line.split(' ');
    // For ". c ." both counts are 1. They become the gridBefore and gridAfter of the row.
    const before = tokens.findIndex((token) => token !== '.');
    const after = tokens.length - 1 - tokens.findLastIndex((token) => token !== '.');
    // "a*2v" is read as the text "a", span 2 and the start of a merge. The span is a single digit,
    // and a text must not end in "v" or "^", which would be taken as a merge mark.
    const cells = tokens
      .filter((token) => token !== '.')
      .map((token) => /^(.*?)(?:\*(\d))?([v^])?$/.exec(token)!);
    // The sum starts with the skipped columns: "a*2 b" gives 0 + 2 + 1 = 3, and ". c ." gives 2 +
    // 1 = 3. Rows with fewer columns need their dots, or they end short of the grid.
    width = Math.max(
      width,
      cells.reduce((total, [, , span]) => total + Number(span ?? 1), before + after),
    );
    // A continuing cell gets w:vMerge without a value, which the format reads as "continue".
    const markup = cells.map(([, text, span, merge]) =>
      cell(
        text!.replace('_', ''),
        (span ? `<w:gridSpan w:val="${span}"/>` : '') +
          (merge ? `<w:vMerge${merge === 'v' ? ' w:val="restart"' : ''}/>` : ''),
      ),
    );
    return row(markup, `<w:gridBefore w:val="${before}"/><w:gridAfter w:val="${after}"/>`);
  });
  // A column of 1200 twentieths of a point is 60 points wide, the unit in which the width cases
  // below expect their results.
  return table(Array(width).fill(1200), rows);
}

function gridAfter(sketch: string, edit: DocumentEdit) {
  return readGrid(listTables(bodyAfter(tableOf(sketch) + paragraph(), edit))[0]!);
}

/**
 * The way back from a grid to a sketch. A span of 1 is left out, as in the input, so results can
 * be compared as plain strings.
 */
function sketchAfter(sketch: string, edit: DocumentEdit): string {
  const rows = gridAfter(sketch, edit).rows.map(({ skip, cells, after }) => {
    const tokens = cells.map(({ node, span, merge }) => {
      const texts = listParagraphs(node).map((block) => paragraphText(block) || '_');
      return (
        texts.join('+') + (span > 1 ? `*${span}` : '') + (merge ? { restart: 'v', continue: '^' }[merge] : '')
      );
    });
    return [...'.'.repeat(skip), ...tokens, ...'.'.repeat(after)].join(' ');
  });
  return rows.join(' / ');
}

/**
 * Rows and columns count from 1, both ends belong to the range, and the table is the first one of
 * the file.
 */
const range = (top: number, left: number, bottom: number, right: number) => ({
  table: 1,
  from: { row: top, column: left },
  to: { row: bottom, column: right },
});

describe('paragraphs', () => {
  it('keeps the formats around a changed text', () => {
    const body = paragraph(run('Cộng ', '<w:b/>') + run('hòa', '<w:i/>') + run(' xã hội'));
    const runs = elements(
      first(bodyAfter(body, { kind: 'setText', paragraph: 1, value: 'Cộng hoà xã hội' }), 'p'),
    );
    // The new letters land in the run of the old ones, and the runs on both sides keep their text.
    expect(runs.map(paragraphText)).toEqual(['Cộng ', 'hoà', ' xã hội']);
  });

  // The emoji cases share half a surrogate pair with the old text, first the leading half and then
  // the trailing one, so a comparison by single UTF-16 units would cut a character in two. In
  // "aaa" to "aa", the common start and the common end overlap. The last case needs a tab and a
  // line break to come back as typed.
  it.each([
    ['a😀b', 'a😁b'],
    ['a😀b', 'a🈀b'],
    ['aaa', 'aa'],
    ['aa', 'a\ta\na'],
  ])('changes %j to %j', (text, value) => {
    expect(
      textsOf(editWord(docxOf(paragraph(text)), { kind: 'setText', paragraph: 1, value }).bytes),
    ).toEqual([value]);
  });

  it('formats the runs and the mark in the order of the schema, but no equation', () => {
    const equation = '<m:oMath><m:r><m:rPr/><m:t>x</m:t></m:r></m:oMath>';
    const body = paragraph(run('a', '<w:i/><w14:shadow/>') + equation, '<w:rPr><w:ins/></w:rPr>');
    // Sizes are stored in half points, so 10.5 becomes 21. Bold that is switched off is written as
    // 0 and not left out.
    const [bold, size] = ['<w:b w:val="0"/><w:bCs w:val="0"/>', '<w:sz w:val="21"/><w:szCs w:val="21"/>'];
    expect(
      markupAfter(body, {
        kind: 'format',
        paragraphs: [1],
        font: { bold: false, size: 10.5 },
        align: 'justify',
      }),
    ).toContain(
      `<w:pPr><w:jc w:val="both"/><w:rPr><w:ins/>${bold}${size}</w:rPr></w:pPr>` +
        `<w:r><w:rPr>${bold}<w:i/>${size}<w14:shadow/></w:rPr><w:t>a</w:t></w:r>${equation}`,
    );
  });

  // The look of the run moves to the paragraph mark, since the new paragraph has no run. A copied
  // section break would start one more section.
  it('inserts one of the same look, without the section break and revision marks', () => {
    const body = paragraph(run('a', '<w:b/><w:rPrChange/>'), '<w:numPr w:rsidR="1"/><w:sectPr/>');
    expect(
      markupOf(first(bodyAfter(body, { kind: 'insertParagraph', paragraph: 1, isBefore: true }), 'p')),
    ).toBe('<w:p><w:pPr><w:numPr/><w:rPr><w:b/></w:rPr></w:pPr></w:p>');
  });

  it('deletes by the numbers before the edit and says where places went', () => {
    const box = `<w:r><w:pict><w:txbxContent>${paragraph('box')}</w:txbxContent></w:pict></w:r>`;
    const file = docxOf(['a', box, 'b', 'c', 'd'].map((content) => paragraph(content)).join(''));
    // The paragraph in the text box has a number of its own, so "b" is 4, "c" is 5 and "d" is 6.
    // Naming 5 twice must not delete a further paragraph.
    const { bytes, moved } = editWord(file, { kind: 'deleteParagraphs', paragraphs: [2, 3, 5, 5] });
    expect(textsOf(bytes)).toEqual(['a', 'b', 'd']);
    // With 2, 3 and 5 gone, 4 becomes 2 and 6 becomes 3. The part after the dot stays, a small "p"
    // is accepted, and "A1" is no place in a paragraph.
    expect(['P1', 'P3', 'p4.2', 'P6', 'A1'].map((place) => movedPlace(place, moved))).toEqual([
      'P1',
      null,
      'P2.2',
      'P3',
      null,
    ]);
  });
});

it('knows the blanks of a paragraph by the words before them, there and back', () => {
  const file = docxOf(paragraph('Ngày ......... Tên .........'));
  const { moved, origins } = editWord(file, {
    kind: 'setText',
    paragraph: 1,
    value: 'Tên ......... Số .........',
  });
  const blanks = ['P1', 'P1.1', 'P1.2'];
  // The blank after "Tên" was the second and is now the first. The one after "Ngày" has gone, so
  // it leads nowhere.
  expect(blanks.map((place) => movedPlace(place, moved))).toEqual(['P1', null, 'P1.1']);
  // The other direction, from new places to old ones: the blank after "Số" is new and has no
  // origin.
  expect(blanks.map((place) => movedPlace(place, origins))).toEqual(['P1', 'P1.2', null]);
});

it('keeps the parts of a day and the words of a box when another box is typed', () => {
  const file = docxOf(paragraph('□ Nam  Sinh …/…/…'));
  const edit = { kind: 'setText', paragraph: 1, value: '□ Nữ  □ Nam  Sinh …/…/…' } as const;
  const { moved } = editWord(file, edit);
  const blanks = ['P1.1', 'P1.2', 'P1.3', 'P1.4'];
  // The added box shifts the last of the four places by one and leaves the other three where they
  // were.
  expect(blanks.map((place) => movedPlace(place, moved))).toEqual(['P1.1', 'P1.2', 'P1.3', 'P1.5']);
});

describe('pages', () => {
  const section = (size: string, [top, right, bottom, left]: number[]) =>
    `<w:sectPr><w:pgSz ${size}/><w:pgMar w:top="${top}" w:right="${right}" w:bottom="${bottom}" w:left="${left}"/></w:sectPr>`;
  const upright = section('w:w="11906" w:h="16838" w:orient="portrait"', [1100, 850, 1134, 1701]);
  const turn = (orientation: 'portrait' | 'landscape') => ({ kind: 'page', orientation }) as const;

  it('turn with their margins in every section, once, and back', () => {
    const body = paragraph('', upright) + upright;
    // The margins turn with the sheet: the old left margin of 1701 is now at the top, the old top
    // at the right, the old right at the bottom and the old bottom at the left.
    const lying = section('w:w="16838" w:h="11906" w:orient="landscape"', [1701, 1100, 850, 1134]);
    // Asking for landscape a second time must not turn the page or its margins again.
    expect(markupAfter(body, turn('landscape'), turn('landscape'))).toContain(paragraph('', lying) + lying);
    expect(markupAfter(body, turn('landscape'), turn('portrait'))).toContain(body);
  });

  it('are A4 where the file names no size', () => {
    // The body has no section properties here, so they have to be added together with the size.
    expect(markupAfter(paragraph(), turn('landscape'))).toContain(
      '<w:sectPr><w:pgSz w:w="16838" w:h="11906"',
    );
  });
});

describe('tables', () => {
  // A row inserted inside a vertical merge joins it, while one after its last row does not. When
  // the row that starts a merge is deleted, the next row takes over its text and its start mark. A
  // merge that shrinks to one row loses its marks, and a count beyond the end, such as 9 rows from
  // row 2, stops at the last row.
  it.each<[string, DocumentEdit, string]>([
    ['av b / _^ c', { kind: 'insertRows', table: 1, row: 1 }, 'av b / _^ _ / _^ c'],
    ['av b / _^ c', { kind: 'insertRows', table: 1, row: 2, count: 2 }, 'av b / _^ c / _ _ / _ _'],
    ['. a*2v / . _*2^', { kind: 'insertRows', table: 1, row: 1, isAbove: true }, '. _*2 / . a*2v / . _*2^'],
    ['av b / _^ c / _^ d', { kind: 'deleteRows', table: 1, row: 1 }, 'av c / _^ d'],
    ['av b / _^ c / _^ d', { kind: 'deleteRows', table: 1, row: 2, count: 9 }, 'a b'],
    ['av / _^ / bv / _^ / _^', { kind: 'deleteRows', table: 1, row: 2, count: 2 }, 'a / bv / _^'],
    [
      'a*2 b / c d e / . . f / g . .',
      { kind: 'insertColumns', table: 1, column: 1 },
      'a*3 b / c _ d e / . . . f / g _ . .',
    ],
    [
      'a b*2v / c _*2^ / d . .',
      { kind: 'insertColumns', table: 1, column: 3 },
      'a b*2v _v / c _*2^ _^ / d . . .',
    ],
    ['a b', { kind: 'insertColumns', table: 1, column: 1, count: 2, isBefore: true }, '_ _ a b'],
    ['a*2 b / . c . / . . d / e . .', { kind: 'deleteColumns', table: 1, column: 2 }, 'a b / . d / e .'],
    ['a b / c d', { kind: 'merge', ...range(1, 1, 2, 2) }, 'a+b+c+d*2v / _*2^'],
    ['_ b*2 / c _ e', { kind: 'merge', ...range(1, 1, 2, 2) }, 'b+c+e*3v / _*3^'],
    ['a*2v b / _*2^ c', { kind: 'unmerge', ...range(2, 2, 2, 2) }, 'a _ b / _ _ c'],
    [
      'a b*2 c',
      { kind: 'paste', table: 1, row: 1, column: 3, rows: [['1', '2'], ['3']] },
      'a 1*2 2 / _ 3*2 _',
    ],
  ])('%s: %j', (before, edit, after) => {
    // For columns, a cell that spans the place of insertion grows, as "a*2" does to "a*3", and
    // other rows get an empty cell or one more skipped column. Deleting column 2 takes the only
    // cell of ". c .", and the whole row goes with it.
    expect(sketchAfter(before, edit)).toBe(after);
  });

  it.each([
    '<w:fldChar w:fldCharType="begin"><w:ffData><w:checkBox/></w:ffData></w:fldChar>',
    '<w:noBreakHyphen/>',
    '<w:footnoteReference w:id="2"/>',
  ])('keep a cell that holds only %s when it is merged', (content) => {
    // If the element did not count as content, the second cell would be taken for empty and
    // removed together with it.
    const body = table([1, 1], [row([cell('a'), cell(paragraph(`<w:r>${content}</w:r>`))])]) + paragraph();
    expect(markupAfter(body, { kind: 'merge', ...range(1, 1, 1, 2) })).toContain(content);
  });

  it('lose a line whatever name the file has for its side', () => {
    // Writing "nil" for left and right is not enough while start and end still say "single".
    const borders = '<w:tcBorders><w:start w:val="single"/><w:end w:val="single"/></w:tcBorders>';
    const body = table([1], [row([cell('a', borders)])]) + paragraph();
    expect(markupAfter(body, { kind: 'formatCells', ...range(1, 1, 1, 1), border: 'none' })).not.toContain(
      'single',
    );
  });

  // An inserted column shares the old total: 3 times 60 points over 4 columns gives 45. A deleted
  // one leaves the others at 60, so the table gets narrower. A size of 4 is raised to 12 points.
  it.each<[DocumentEdit, number[]]>([
    [{ kind: 'insertColumns', table: 1, column: 2 }, [45, 45, 45, 45]],
    [{ kind: 'deleteColumns', table: 1, column: 2 }, [60, 60]],
    [{ kind: 'resize', table: 1, axis: 'column', from: 2, to: 3, size: 4 }, [60, 12, 12]],
  ])('have their widths after %j', (edit, widths) => {
    const { columns, rows } = gridAfter('a b c', edit);
    // The grid and the cells state the widths separately, and both must have the new ones.
    expect([columns, rows[0]!.cells.map(({ width }) => width)]).toEqual([widths, widths]);
  });

  it('get a least height for rows', () => {
    const { rows } = gridAfter('a / b', { kind: 'resize', table: 1, axis: 'row', from: 2, to: 2, size: 15 });
    // 15 points are 300 twentieths. As a least height, it lets the row grow with its text, and the
    // row outside the range gets none.
    expect(rows.map(({ node }) => markupOf(first(node, 'trPr', 'trHeight')))).toEqual([
      '',
      '<w:trHeight w:val="300" w:hRule="atLeast"/>',
    ]);
  });

  it('draw an outline from both sides', () => {
    const { rows } = gridAfter('a b c / d e f / g*3', {
      kind: 'formatCells',
      ...range(1, 1, 2, 2),
      border: 'outside',
    });
    // The third character of a name such as "w:top" is the first letter of its side, so "tl" means
    // top and left.
    const sides = rows.map(({ cells }) =>
      cells.map(({ node }) =>
        elements(first(node, 'tcPr', 'tcBorders'))
          .map(({ name }) => name[2])
          .join(''),
      ),
    );
    // The cells in column 3 get a left side because they share it with the outline. The last row
    // gets nothing, since its one cell reaches beyond column 2.
    expect(sides).toEqual([['tl', 'tr', 'l'], ['lb', 'br', 'l'], ['']]);
  });

  it('fill the text width when new, and are followed by a paragraph', () => {
    const insert = { kind: 'insertTable', paragraph: 1, rows: 2, columns: 3 } as const;
    // Both insertions name paragraph 1, so the two tables would touch without the paragraph
    // between them.
    const body = bodyAfter(paragraph('a'), insert, insert);
    expect(elements(body).map(({ name }) => name)).toEqual(['w:p', 'w:tbl', 'w:p', 'w:tbl', 'w:p']);
    expect(attribute(first(body, 'tbl', 'tblPr', 'tblW'), 'w')).toBe('9024');
  });

  it.each<DocumentEdit>([
    { kind: 'deleteTable', table: 2 },
    { kind: 'deleteRows', table: 2, row: 1 },
    { kind: 'deleteColumns', table: 2, column: 1, count: 63 },
  ])('leave a paragraph between their neighbours: %j', (edit) => {
    // Each of the three edits takes away the whole middle table. Word shows two tables with
    // nothing between them as one, so a paragraph has to stay in its place.
    const body = bodyAfter(tableOf('a') + tableOf('b c') + tableOf('d') + paragraph(), edit);
    expect(elements(body).map(({ name }) => name)).toEqual(['w:tbl', 'w:p', 'w:tbl', 'w:p']);
  });

  it('treat a cell and its content control as one', () => {
    const body = table([1, 1], [row([controlled(cell('a')), cell('b')])]) + paragraph();
    const names = (edit: DocumentEdit) =>
      elements(first(bodyAfter(body, edit), 'tbl', 'tr')).map(({ name }) => name);
    // The new cell goes after the content control and not into it.
    expect(names({ kind: 'insertColumns', table: 1, column: 1 })).toEqual(['w:sdt', 'w:tc', 'w:tc']);
    // The control goes with its cell, or an empty one would stay behind in the row.
    expect(names({ kind: 'deleteColumns', table: 1, column: 1 })).toEqual(['w:tc']);
  });
});

// "constructor" is a name that plain objects inherit, so a careless lookup by kind would find
// something. Paragraph numbers include those inside cells: in the first "between" case, paragraph
// 2 is the one that separates the tables, and in "nested", paragraph 1 lies in a cell. The "one"
// case names only the upper row, but the range grows to the whole merged cell.
it.each<[string, string, DocumentEdit]>([
  ['range', paragraph(), { kind: 'constructor' } as never],
  ['range', paragraph(), { kind: 'clear', paragraphs: [2] }],
  ['range', tableOf('a b'), { kind: 'merge', ...range(1, 1, 1, 3) }],
  ['section', paragraph('', '<w:sectPr/>') + paragraph(), { kind: 'deleteParagraphs', paragraphs: [1] }],
  ['between', tableOf('a') + paragraph() + tableOf('b'), { kind: 'deleteParagraphs', paragraphs: [2] }],
  [
    'between',
    paragraph() + controlled(tableOf('a')) + paragraph(),
    { kind: 'deleteParagraphs', paragraphs: [3] },
  ],
  ['lastParagraph', paragraph() + paragraph(), { kind: 'deleteParagraphs', paragraphs: [1, 2] }],
  ['nested', tableOf('a'), { kind: 'insertTable', paragraph: 1, rows: 1, columns: 1 }],
  ['rows', tableOf('a'), { kind: 'paste', table: 1, row: 501, column: 1, rows: [['x']] }],
  ['columns', tableOf('a'), { kind: 'insertColumns', table: 1, column: 1, count: 63 }],
  ['overlap', tableOf('a b / . c'), { kind: 'merge', ...range(1, 1, 2, 2) }],
  ['overlap', tableOf('av / _^'), { kind: 'paste', table: 1, row: 1, column: 1, rows: [['x'], ['y']] }],
  ['one', tableOf('a*2v / _*2^'), { kind: 'merge', ...range(1, 1, 1, 2) }],
  ['notMerged', tableOf('a b'), { kind: 'unmerge', ...range(1, 1, 1, 2) }],
  ['pasteWidth', tableOf('a b'), { kind: 'paste', table: 1, row: 1, column: 2, rows: [['x', 'y']] }],
])('refuses with "%s" (%#)', (reason, body, edit) => {
  // The refusals share one code, so the reason in the details is what tells them apart.
  expect(() => editWord(docxOf(body), edit)).toThrow(
    expect.objectContaining({ code: 'SHEET_EDIT', details: { reason } }),
  );
});
