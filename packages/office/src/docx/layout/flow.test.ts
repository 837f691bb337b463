/*
 * Builds small Word documents in memory, lays them out, and checks on which page and at what
 * height each line lands. Most cases write one letter per line, so a whole layout reads as a short
 * string such as "abCD|EF", where a change of case marks the next paragraph. Where positions
 * count, the words are compared as "a@0,10", which is x and then y. Frames, pictures and shared
 * boxes are read from `layoutWord`, the step before rendering. A line is 10 high in all these
 * expectations, so a page of 50 holds five.
 */
import { describe, expect, it } from 'vitest';
import { renderWord } from '../render';
import { cell, docxOf, paragraph, row, run, table } from '../test-file';
import {
  docxWithMargins,
  inRun,
  metrics,
  paper,
  rectangle,
  reference,
  textItemsOf,
  wordsOf,
} from '../test-pages';
import { layoutWord } from './pages';

/** Five lines high. */
const SMALL = paper(100, 50);
const CONTINUOUS = '<w:type w:val="continuous"/>';
/**
 * Without space between them, the second column of a page 100 wide begins at x = 50.
 */
const TWO_COLUMNS = '<w:cols w:num="2" w:space="0"/>';

/** One line for every letter. */
const linesOf = (letters: string) => [...letters].map((letter) => run(letter)).join(inRun('<w:br/>'));
/**
 * One paragraph, however many letters: its lines are parted by line breaks, so the rules for
 * cutting a paragraph apply to them.
 */
const lines = (letters: string, properties?: string) => paragraph(linesOf(letters), properties);
const breakOf = (type: string) => inRun(`<w:br w:type="${type}"/>`);

/** The letters on every page, as "ab|c". Whatever lies below its page is missing. */
function render(bytes: Uint8Array) {
  const { pages, warnings } = renderWord(bytes, { metrics });
  // A line that was laid below the edge of its page would go unnoticed if only its text were
  // compared. Dropping it here makes its letter missing from the result.
  const shown = pages.map((page) =>
    textItemsOf(page).flatMap(({ text, y }) => (y <= page.height ? text : [])),
  );
  // A page without text leaves nothing between two bars, as in "a||b".
  return { pages, warnings, letters: shown.map((texts) => texts.join('')).join('|') };
}

describe('paragraphs at the end of a page', () => {
  const SHADED = '<w:shd w:fill="EEEEEE"/>';

  // A cut leaves at least two lines on both sides. Behind "ab" there is room for three lines of
  // "CDEF", but only two stay, so that "EF" isn't torn apart; "DEF" can't be cut at all. For the
  // same reason "KLMNOP" ends as "KLMN|OP" although five lines would fit. The shaded paragraph of
  // nine lines is higher than a page and is cut straight through, which may leave a single "K".
  it.each([
    ['an empty body gives one page', '', ''],
    ['three lines move whole', lines('abc') + lines('DEF'), 'abc|DEF'],
    ['two lines move where one would', lines('ab') + lines('CDEF'), 'abCD|EF'],
    ['one line does not stay alone', lines('abcd') + lines('EFGH'), 'abcd|EFGH'],
    ['a shaded one moves whole', lines('ab') + lines('CDEF', SHADED), 'ab|CDEF'],
    ['a long one is cut again and again', lines('a') + lines('BCDEFGHIJKLMNOP'), 'aBCDE|FGHIJ|KLMN|OP'],
    ['a long one is cut at the top of a page', lines('abcdefg'), 'abcde|fg'],
    ['a shaded one is cut when no page holds it', lines('ab') + lines('CDEFGHIJK', SHADED), 'abCDE|FGHIJ|K'],
    ['so is one with a tab', paragraph(inRun('<w:tab/>') + linesOf('abcdefg')), 'abcde|fg'],
    [
      'a page break acts after its paragraph',
      paragraph(run('a') + breakOf('page') + run('b')) + lines('c'),
      'ab|c',
    ],
    [
      'a page break that begins a paragraph acts before it',
      lines('a') + paragraph(breakOf('page') + run('b')) + lines('c'),
      'a|bc',
    ],
    [
      'a break before adds no empty page',
      lines('a', '<w:pageBreakBefore/>') + lines('b', '<w:pageBreakBefore/>'),
      'a|b',
    ],
  ])('%s', (_, body, letters) => {
    // An empty array matches only an empty array here, so these cases also fail on an unexpected
    // warning.
    expect(render(docxOf(body + SMALL))).toMatchObject({ letters, warnings: [] });
  });

  const HEADING = '<w:keepNext/>';
  const HEADINGS = lines('c', HEADING) + lines('d', HEADING);
  // A heading moves only when the text after it can't begin on the same page. Below "abc" two
  // lines of "DEFGH" fit, so "c" stays; below "abcd" not even one line of "EFG" may stay, so both
  // headings move along. Seven headings in a row are laid like ordinary lines, five and then two.
  it.each([
    ['goes with the text that it belongs to', lines('abcd') + lines('e', HEADING) + lines('F'), 'abcd|eF'],
    ['stays where that begins', lines('ab') + lines('c', HEADING) + lines('DEFGH'), 'abcDE|FGH'],
    ['goes with a text that moves whole', lines('abc') + lines('d', HEADING) + lines('EFG'), 'abc|dEFG'],
    ['takes the heading over it along', lines('ab') + HEADINGS + lines('EFG'), 'ab|cdEFG'],
    [
      'goes with the first row of a table',
      lines('abcd') + lines('e', HEADING) + table([900], [row([cell('F')])]),
      'abcd|eF',
    ],
    [
      'stays before a page break',
      lines('abcd') + lines('e', HEADING) + lines('F', '<w:pageBreakBefore/>'),
      'abcde|F',
    ],
    ['stays at the end', lines('abcd') + lines('e', HEADING), 'abcde'],
    ['is no heading among too many', lines('a', HEADING).repeat(7), 'aaaaa|aa'],
  ])('a heading %s', (_, body, letters) => {
    expect(render(docxOf(body + SMALL))).toMatchObject({ letters, warnings: [] });
  });

  it('begins the next page at its top, and keeps the space before only on the first page', () => {
    // 200 twentieths of a point are 10 points, one line. The first page therefore holds four lines
    // instead of five. "J" begins a paragraph of its own at the top of a page, and loses its
    // space.
    const spaced = '<w:spacing w:before="200"/>';
    const { pages } = render(docxOf(lines('abcdefghi', spaced) + lines('J', spaced) + SMALL));
    expect(pages.map(wordsOf)).toEqual([
      'a@0,10 b@0,20 c@0,30 d@0,40',
      'e@0,0 f@0,10 g@0,20 h@0,30 i@0,40',
      'J@0,0',
    ]);
  });

  it('warns of a line that no page holds, and goes on after it', () => {
    // The shape stands in the line and makes it 80 high on a page of 50. It gets a page to itself,
    // which has no letters.
    const tall = rectangle('width:10pt;height:80pt') + inRun('<w:br/>') + run('b');
    expect(render(docxOf(lines('a') + paragraph(tall) + SMALL))).toMatchObject({
      letters: 'a||b',
      warnings: ['truncated'],
    });
  });

  it('takes floating objects along to the page where their paragraph goes', () => {
    const body = lines('abcde') + paragraph(rectangle('position:absolute;top:3pt') + run('f')) + SMALL;
    expect(layoutWord(docxOf(body), { metrics }).pages.map(({ pictures }) => pictures)).toMatchObject([
      [],
      [{ y0: 3 }],
    ]);
  });

  it('cuts the box of a whole paragraph between its lines', () => {
    // Each word takes a line. Five of the six would fit, but two have to move on together, so the
    // first half is 40 high and not 50. Only that half keeps the run of the first-line indent.
    const body = paragraph('aaaaaa bbbbbb cccccc dddddd eeeeee ffffff', '<w:ind w:firstLine="200"/>') + SMALL;
    // Sharing makes one box of all lines of the paragraph, so the cut has to divide its lines and
    // join their runs again, instead of dealing out boxes of one line.
    const { pages } = layoutWord(docxOf(body), { metrics, sharesBox: () => true });
    expect(pages.map(({ boxes }) => boxes)).toMatchObject([
      [{ y1: 40, runs: [{ text: '\u2003' }, { text: 'aaaaaa bbbbbb cccccc dddddd ' }] }],
      [{ y0: 0, y1: 20, runs: [{ text: 'eeeeee ffffff' }] }],
    ]);
  });

  it.each([
    [200, []],
    [201, ['truncated']],
  ])('shows at most 200 of %d pages', (count, warnings) => {
    const rendered = render(docxOf(lines('a', '<w:pageBreakBefore/>').repeat(count) + SMALL));
    expect(rendered).toMatchObject({ letters: Array(200).fill('a').join('|'), warnings });
  });
});

describe('tables at the end of a page', () => {
  const rowOf = (letters: string, properties?: string) => row([cell(lines(letters))], properties);
  // The first cells form one vertical merge over all these rows, which are a line high each. That
  // ties the rows together.
  const merged = (letters: string) =>
    [...letters].map((letter, index) =>
      row([cell('', `<w:vMerge w:val="${index ? 'continue' : 'restart'}"/>`), cell(letter)]),
    );
  const HEADER = rowOf('H', '<w:tblHeader/>');

  // Rows know no least number of lines: "f" may move on alone. A header is left out where
  // repeating it would make a fitting row too tall, as with "abcde", which needs all five lines.
  // The empty row is 450 points high, yet it takes one page and not nine.
  it.each<[string, string[], string, string[]?]>([
    ['a row is cut', [rowOf('abc'), rowOf('def')], 'abcde|f'],
    ['a row that must not be cut moves', [rowOf('abc'), rowOf('def', '<w:cantSplit/>')], 'abc|def'],
    ['merged rows stay together', [rowOf('abc'), ...merged('def')], 'abc|def'],
    ['header rows are repeated', [HEADER, rowOf('abc'), rowOf('def'), rowOf('ghi')], 'Habcd|Hefgh|Hi'],
    ['but not where they leave no room', [HEADER, rowOf('abcde', '<w:cantSplit/>')], 'H|abcde'],
    ['a tall row loses no line', [HEADER, rowOf('abcdefghij')], 'Habcd|Hefgh|Hij', ['tallRow']],
    ['nor does a tall merge', merged('abcdefg'), 'abcde|fg', ['tallRow']],
    [
      'an empty tall row takes one page',
      [rowOf('a', '<w:trHeight w:val="9000"/>'), rowOf('b')],
      'a|b',
      ['tallRow'],
    ],
  ])('%s', (_, rows, letters, warnings = []) => {
    expect(render(docxOf(table([800, 800], rows) + SMALL))).toMatchObject({ letters, warnings });
  });

  it('frames both halves of a row, whose cells each go on at the top', () => {
    // The space of 5 points shifts the second cell against the first. With 20 left on the page,
    // "a", "b" and "d" stay, while "e" would end at 25 and moves.
    const cut = row([cell(lines('abc')), cell(lines('def', '<w:spacing w:before="100"/>'))]);
    const { pages } = layoutWord(docxOf(lines('xyz') + table([800, 800], [cut]) + SMALL), { metrics });
    expect(pages.map(({ frames }) => frames.map(({ y0, y1 }) => `${y0}-${y1}`))).toEqual([
      ['30-50', '30-50'],
      ['0-20', '0-20'],
    ]);
    // Lines move up by cell: "c" from 20 and "e" from 15 both come to 0, and "f" keeps its
    // distance of 10 to "e".
    expect(pages[1]!.boxes.map(({ y0, runs }) => runs[0]!.text + y0)).toEqual(['c0', 'e0', 'f10']);
  });
});

describe('sections', () => {
  const tall = (inside = '') => paper(100, 100, inside);

  // The section properties stand in the last paragraph of a section, so a break type belongs to
  // the section that it ends. Balancing five lines gives three and two, and "Z" follows below the
  // taller column. A column break turns that off: "d" stays alone beside "abc". A continuous
  // section still needs a new page when its paper has another width.
  it.each([
    [
      'fill one column after the other',
      lines('abcdefg') + paper(100, 50, TWO_COLUMNS),
      ['a@0,0 b@0,10 c@0,20 d@0,30 e@0,40 f@50,0 g@50,10'],
    ],
    [
      'balance their columns before a continuous break',
      lines('T', tall()) + lines('abcde', tall(CONTINUOUS + TWO_COLUMNS)) + lines('Z') + tall(CONTINUOUS),
      ['T@0,0 a@0,10 b@0,20 c@0,30 d@50,10 e@50,20 Z@0,40'],
    ],
    [
      'leave columns with a column break as they are',
      paragraph(linesOf('abc') + breakOf('column') + run('d'), tall(TWO_COLUMNS)) +
        lines('Z') +
        tall(CONTINUOUS),
      ['a@0,0 b@0,10 c@0,20 d@50,0 Z@0,30'],
    ],
    [
      'begin a page for other paper',
      lines('a', tall()) + lines('b') + paper(200, 100, CONTINUOUS),
      ['a@0,0', 'b@0,0'],
    ],
    [
      'give no page to the paragraph that ends one after a table',
      table([800], [row([cell(lines('abcde'))])]) + paragraph('', SMALL) + lines('f') + SMALL,
      ['a@0,0 b@0,10 c@0,20 d@0,30 e@0,40', 'f@0,0'],
    ],
  ])('%s', (_, body, pages) => {
    expect(render(docxOf(body)).pages.map(wordsOf)).toEqual(pages);
  });
});

describe('headers and footers', () => {
  // The stored result is 9, which none of the expected numbers contains, so a field that isn't
  // computed shows up.
  const field = (code: string) => `<w:fldSimple w:instr="${code}">${run('9')}</w:fldSimple>`;
  const page = (letter: string, section = '') => lines(letter, `<w:pageBreakBefore/>${section}`);

  it('number the pages, and count them in a second pass that the body sees too', () => {
    const body = paragraph(field('PAGE') + field('NUMPAGES')) + page('b') + page('c');
    const footer = paragraph(field('PAGE') + run('/') + field('NUMPAGES'));
    const { letters, pages } = render(
      docxWithMargins(body + paper(100, 50, reference('footer', 'f')), { f: footer }),
    );
    // The footer's text comes before that of the body. The first page reads "1/3" from the footer,
    // then "1" and "3" from the two fields in the body.
    expect(letters).toBe('1/313|2/3b|3/3c');
    expect(wordsOf(pages[1]!)).toContain('2/3@0,40');
  });

  it('begin anew, in the format of their section', () => {
    const first = paper(100, 50, `${reference('footer', 'f')}<w:pgNumType w:start="3" w:fmt="upperRoman"/>`);
    const restart = '<w:pgNumType w:start="1"/>';
    const second = paper(100, 50, restart);
    const last = paper(100, 50, CONTINUOUS + restart);
    const body = page('a') + page('b', first) + page('c') + page('d', second) + page('e') + last;
    // Only the first section names the footer; the others inherit it, but not its Roman numerals.
    // The last one is continuous, and its start at 1 has no effect: "e" goes on with 3.
    expect(render(docxWithMargins(body, { f: paragraph(field('PAGE')) })).letters).toBe('IIIa|IVb|1c|2d|3e');
  });

  it.each([
    ['w:hAnchor="margin" w:xAlign="right"', '1@90,40'],
    ['w:hAnchor="page" w:x="1000" w:w="400"', '1@50,40'],
  ])('stand beside the footer in a frame with %s', (frame, expected) => {
    const number = paragraph(field('PAGE'), `<w:framePr ${frame} w:vAnchor="text"/>`);
    const file = docxWithMargins(paper(100, 50, reference('footer', 'f')), { f: number + paragraph('f') });
    // The framed number shares the line of "f" at 40 and takes no height of its own.
    expect(wordsOf(render(file).pages[0]!)).toBe(`${expected} f@0,40`);
  });

  it('are chosen by page, and inherited by later sections', () => {
    const kinds = reference('header', 'd') + reference('header', 'e', 'even');
    const first = paper(100, 50, `${kinds}<w:titlePg/>`);
    const second = paper(100, 50, `${reference('header', 'f', 'first')}<w:titlePg/>`);
    const body = page('a') + page('b') + page('c', first) + page('d') + page('e') + second;
    const margins = { d: lines('D'), e: lines('E'), f: lines('F') };
    // The first section asks for a first-page header but has none, so "a" stands without. "d" is
    // on page 4, where the first-page header goes before the even one. Page 5 falls back on the
    // inherited "D".
    expect(render(docxWithMargins(body, margins, '<w:evenAndOddHeaders/>')).letters).toBe('a|Eb|Dc|Fd|De');
  });

  it('push the body away when they are taller than their margins', () => {
    const section = paper(100, 50, reference('header', 'h') + reference('footer', 'f'));
    const { pages } = render(
      docxWithMargins(lines('ab') + lines('c') + section, { h: lines('HI'), f: lines('F') }),
    );
    // The header takes 20 and the footer 10, so the body has room for two lines from y = 20 on,
    // and "c" needs another page.
    expect(pages.map(wordsOf)).toEqual(['H@0,0 I@0,10 F@0,40 a@0,20 b@0,30', 'H@0,0 I@0,10 F@0,40 c@0,20']);
  });

  it("put a footer's object where it is anchored on the page", () => {
    const f = paragraph(rectangle('position:absolute;top:30pt;mso-position-vertical-relative:page'));
    const { pages } = render(docxWithMargins(paper(100, 50, reference('footer', 'f')), { f }));
    expect(pages[0]!.items).toMatchObject([{ type: 'rect', y: 30 }]);
  });
});
