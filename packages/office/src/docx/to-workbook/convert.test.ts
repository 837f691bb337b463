/*
 * Runs the whole way from a small .docx file to a workbook and reads back rows, page breaks,
 * header, footer and warnings. No font files are offered to the metrics, so the cases compare
 * texts, cells and counts rather than exact widths.
 */
import { expect, it } from 'vitest';
import { OfficeArchive } from '../../archive';
import { createFontMetrics } from '../../font-metrics';
import { elements, first, textOf } from '../../xml';
import { cell, docxOf, paragraph, row, run, table } from '../test-file';
import { convertWordToExcel } from './convert';

const PAGE_BREAK = paragraph('<w:r><w:br w:type="page"/></w:r>');
/**
 * A table cannot be written in Excel's header notation, so as a header or footer it takes the
 * other path.
 */
const TABLE = table([2000], [row([cell('Logo')])]);
const WORD_2013 = '<w:compat><w:compatSetting w:name="compatibilityMode" w:val="15"/></w:compat>';
const aligned = (content: string, side: string) => paragraph(content, `<w:jc w:val="${side}"/>`);

/**
 * Both margin parts are always linked, empty unless a test fills them. `texts` has one entry for
 * each row with text, its cells joined without a space, and `pages` is one more than the breaks.
 * The warning about missing fonts is left out, as it says nothing about the case.
 */
function convert(body: string, { header = '', footer = '', isExact = true } = {}) {
  const file = docxOf(
    `${body}<w:sectPr><w:headerReference r:id="h"/><w:footerReference r:id="f"/></w:sectPr>`,
    {
      settings: WORD_2013,
      relations: [
        ['h', 'header', 'h.xml'],
        ['f', 'footer', 'f.xml'],
      ],
      parts: { 'word/h.xml': `<w:hdr>${header}</w:hdr>`, 'word/f.xml': `<w:ftr>${footer}</w:ftr>` },
    },
  );
  const { bytes, warnings } = convertWordToExcel(file, { metrics: createFontMetrics(() => null), isExact });
  const sheet = OfficeArchive.open(bytes).xml('xl/worksheets/sheet1.xml');
  return {
    texts: elements(first(sheet, 'sheetData')).map(textOf).filter(Boolean),
    pages: elements(first(sheet, 'rowBreaks')).length + 1,
    header: textOf(first(sheet, 'headerFooter', 'oddHeader')),
    footer: textOf(first(sheet, 'headerFooter', 'oddFooter')),
    top: first(sheet, 'pageMargins')!.attributes.top,
    warnings: warnings.filter((code) => code !== 'missingFonts'),
  };
}

// Joining the rows with spaces gives back the text, so the wrapping loses and repeats nothing.
// Without `isExact` the paragraph stays whole in one cell.
it('gives every line a row, or every paragraph a cell', () => {
  const text = 'Độc lập Tự do Hạnh phúc '.repeat(12).trim();
  const { texts } = convert(paragraph(text));
  expect(texts.length).toBeGreaterThan(2);
  expect(texts.join(' ')).toBe(text);
  expect(convert(paragraph(text), { isExact: false }).texts).toEqual([text]);
});

// A justified line must break at the same words as a left-aligned one.
it('puts no more into a justified line than its cell can show', () => {
  const text = 'Mọi sửa đổi phải được lập thành văn bản và có chữ ký của hai bên. '.repeat(9).trim();
  expect(convert(aligned(run(text), 'both')).texts).toEqual(convert(paragraph(text)).texts);
});

// The column is 1200 twips, 60 points, too narrow for the text on one line. Split by lines, the
// mark would lie in two cells and could no longer be found as one.
it('keeps a mark in one cell where the line ends inside it', () => {
  const text = '{{số lượng thực nhận}}';
  expect(convert(table([1200], [row([cell(text)])])).texts).toEqual([text]);
});

// The logo is 60 points wide and stands in the line itself, so the text behind it starts a column
// further right than the line above.
it('begins a line behind the logo at its start', () => {
  const logo = '<w:r><w:pict><v:rect style="width:60pt;height:20pt" fillcolor="red"/></w:pict></w:r>';
  const file = docxOf(paragraph('Số 1') + paragraph(logo + run('Công ty')));
  const { bytes } = convertWordToExcel(file, { metrics: createFontMetrics(() => null) });
  const rows = elements(first(OfficeArchive.open(bytes).xml('xl/worksheets/sheet1.xml'), 'sheetData'));
  expect(rows.map((row) => first(row, 'c')!.attributes.r)).toEqual(['B1', 'C2']);
});

// In the first case the pages are "a", an empty one and "b"; the empty ones after "b" are dropped.
// A body without content still gives one page.
it.each([
  [paragraph('a') + PAGE_BREAK + PAGE_BREAK + paragraph('b') + PAGE_BREAK + PAGE_BREAK + paragraph(), 3],
  ['', 1],
])('keeps empty pages only before text (%#)', (body, pages) => {
  expect(convert(body).pages).toBe(pages);
});

// The centre comes before the right side although its paragraph is last, and "right" and "end"
// share one part, a line each. "&" is doubled, 21 half points round to 11, and a space keeps that
// size apart from the digits of "2026".
it("writes a header of text in Excel's notation", () => {
  const formats = '<w:rFonts w:ascii="Arial" w:hAnsi="Arial"/><w:b/><w:i/><w:sz w:val="21"/>';
  const field = `<w:fldSimple w:instr="PAGE">${run('1')}</w:fldSimple>`;
  const header =
    aligned(run('2026 R&D', formats), 'right') + aligned(run('x', formats), 'end') + aligned(field, 'center');
  expect(convert(paragraph('a'), { header }).header).toMatch(
    /^&C&"[^"]+,Regular"&\d+&P&R&"Arial,Bold Italic"&11 2026 R&&D\n&"Arial,Bold Italic"&11x$/,
  );
});

// The table is repeated as cells above the text of each page. It does not count as text of its
// own, or the empty last page would stay and give a third "Logo".
it('draws a header with a table into every page', () => {
  expect(
    convert(paragraph('a') + PAGE_BREAK + paragraph('b') + PAGE_BREAK + paragraph(), { header: TABLE }),
  ).toMatchObject({
    texts: ['Logo', 'a', 'Logo', 'b'],
    header: '',
    top: '0.5',
    warnings: [],
  });
});

// The 250 letters alone would fit into Excel's limit of 255 characters, but not with the codes for
// font and size. The last case has a landscape section before one of another size, and a sheet has
// a single page setup.
it.each([
  ['headers', paragraph('a'), TABLE],
  ['headers', paragraph('a'), paragraph('x'.repeat(250))],
  ['sections', paragraph('a', '<w:sectPr><w:pgSz w:w="16838" w:h="11906"/></w:sectPr>') + paragraph('b'), ''],
])('warns of %s that a sheet cannot have (%#)', (code, body, footer) => {
  expect(convert(body, { footer })).toMatchObject({ footer: '', warnings: [code] });
});

// The indents are 30 twips apart, 1.5 points or 2 pixels, too far to share an edge, so each line
// asks for its own column. The last one, at 77970 twips, still lies on the paper of 90000.
it('refuses a document whose lines begin at thousands of different places', () => {
  const lines = Array.from({ length: 2600 }, (_, index) => paragraph('a', `<w:ind w:left="${index * 30}"/>`));
  const file = docxOf(`${lines.join('')}<w:sectPr><w:pgSz w:w="90000" w:h="90000"/></w:sectPr>`);
  expect(() => convertWordToExcel(file, { metrics: createFontMetrics(() => null) })).toThrow(
    expect.objectContaining({ code: 'TEMPLATE_TOO_LARGE' }),
  );
});
