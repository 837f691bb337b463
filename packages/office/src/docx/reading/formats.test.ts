/*
 * Checks how run and paragraph formats are read from small pieces of markup, how styles are laid
 * over each other, and how list numbers are counted and written. The `properties` helper wraps a
 * fragment in a neutral parent element, so it serves the format, style and numbering readers
 * alike. The cases run without any document file.
 */
import { describe, expect, it } from 'vitest';
import { parseXml } from '../../xml-reader';
import { formatNumber, Numbering } from './numbering';
import { readParagraphProperties, readRunProperties, readTheme } from './properties';
import { WordStyles } from './styles';

/**
 * There is a major font and no minor one. The case with "minorHAnsi" depends on that gap: it
 * expects no name at all, not the "Arial" given beside it.
 */
const theme = readTheme(
  parseXml(`<a:theme><a:themeElements><a:fontScheme>
    <a:majorFont><a:latin typeface="Cambria"/></a:majorFont></a:fontScheme></a:themeElements></a:theme>`),
);
const properties = (inside: string) => parseXml(`<w:any>${inside}</w:any>`);

describe('properties', () => {
  it.each([
    ['<w:rFonts w:ascii="Arial" w:asciiTheme="majorHAnsi"/>', { name: 'Cambria' }],
    ['<w:rFonts w:ascii="Arial" w:asciiTheme="minorHAnsi"/>', {}],
    ['<w:b/><w:i w:val="0"/><w:u w:val="double"/>', { bold: true, italic: false, underline: true }],
    ['<w:color w:val="auto"/><w:highlight w:val="none"/>', { color: null, highlight: null }],
    [
      '<w:sz w:val="21"/><w:position w:val="-4"/><w:spacing w:val="10"/>',
      { size: 10.5, raise: -2, spacing: 0.5 },
    ],
    ['<w:vertAlign w:val="baseline"/>', { vertical: null }],
    ['<w:sz w:val="lớn"/><w:highlight w:val="constructor"/>', { highlight: null }],
  ])('reads the run format %s', (markup, format) => {
    // `toStrictEqual` tells a missing key from one holding undefined. That matters because merging
    // by spread would let an undefined field wipe out an inherited value. The name "constructor"
    // checks that a highlight is not looked up among the inherited members of an object.
    expect(readRunProperties(properties(markup), theme)).toStrictEqual(format);
  });

  it.each([
    ['<w:ind w:start="720" w:hanging="360" w:firstLine="720"/>', { left: 36, first: -18 }],
    ['<w:ind w:left="1in" w:right="x"/>', { left: 72 }],
    ['<w:spacing w:before="40" w:beforeAutospacing="1" w:after="0"/>', { before: 14, after: 0 }],
    ['<w:spacing w:line="360"/>', { lineRule: 'auto', line: 1.5 }],
    ['<w:spacing w:line="360" w:lineRule="exact"/>', { lineRule: 'exact', line: 18 }],
    [
      '<w:pBdr><w:top w:val="nil"/><w:left w:val="dotted" w:color="auto"/></w:pBdr>',
      { borderTop: null, borderLeft: { style: 'dotted', points: 0.5, space: 0, color: '000000' } },
    ],
  ])('reads the paragraph format %s', (markup, format) => {
    // Lengths arrive in twentieths of a point, so 720 gives 36. A hanging indent beats
    // `firstLine`, and the unusable "x" leaves no key behind.
    expect(readParagraphProperties(properties(markup))).toStrictEqual(format);
  });
});

describe('styles', () => {
  const style = (id: string | number, inside: string, attributes = '') =>
    `<w:style w:styleId="${id}" ${attributes}>${inside}</w:style>`;
  const stylesOf = (...all: string[]) => new WordStyles(properties(all.join('')), theme);

  it('lays defaults, table style, paragraph style, character style and own format over each other', () => {
    const styles = stylesOf(
      '<w:docDefaults><w:rPrDefault><w:rPr><w:sz w:val="22"/><w:strike/></w:rPr></w:rPrDefault></w:docDefaults>',
      style('Table', '<w:pPr><w:jc w:val="center"/></w:pPr><w:rPr><w:sz w:val="18"/><w:i/></w:rPr>'),
      style('Normal', '<w:rPr><w:sz w:val="26"/><w:b/></w:rPr>', 'w:type="paragraph" w:default="1"'),
      style('Link', '<w:rPr><w:color w:val="0000FF"/><w:u/></w:rPr>'),
    );
    const { run, paragraph, styleId } = styles.paragraph(undefined, 'Table');
    // No style is asked for, so the default paragraph style applies, while the alignment still
    // comes from the table style.
    expect([styleId, paragraph]).toEqual(['Normal', { align: 'center' }]);
    // The size passes from 11 points in the defaults to 9 in the table style and 13 in "Normal".
    // The own "auto" must give null and not a missing colour, or the blue of "Link" would show
    // through.
    expect(
      styles.run(run, properties('<w:rStyle w:val="Link"/><w:b w:val="0"/><w:color w:val="auto"/>')),
    ).toEqual({
      name: 'Times New Roman',
      size: 13,
      strike: true,
      italic: true,
      underline: true,
      bold: false,
      color: null,
    });
  });

  it('adds tab stops up, and clears those of the style by position', () => {
    const styles = stylesOf(
      style('A', '<w:pPr><w:tabs><w:tab w:pos="720"/><w:tab w:pos="1440"/></w:tabs></w:pPr>'),
    );
    const own =
      '<w:pStyle w:val="A"/><w:tabs><w:tab w:val="clear" w:pos="720"/><w:tab w:pos="2160"/></w:tabs>';
    const { tabs } = styles.paragraph(properties(own)).paragraph;
    // Stops at 36 and 72 meet a "clear" at 36 and a new stop at 108. The clearing entry stays in
    // the list, behind the stops that were kept.
    expect(tabs!.map(({ kind, position }) => `${kind} ${position}`)).toEqual([
      'left 72',
      'clear 36',
      'left 108',
    ]);
  });

  it('follows twenty bases, also round a circle', () => {
    // Twenty steps from style 0 end at style 20, so its bold counts and the italic of style 21
    // lies one step too far.
    const formats: Record<number, string> = { 20: '<w:b/>', 21: '<w:i/>' };
    const chain = Array.from({ length: 25 }, (_, index) =>
      style(index, `<w:basedOn w:val="${index + 1}"/><w:rPr>${formats[index] ?? ''}</w:rPr>`),
    );
    const styles = stylesOf(...chain, style('Self', '<w:basedOn w:val="Self"/><w:rPr><w:caps/></w:rPr>'));
    expect(styles.style('0').run).toEqual({ bold: true });
    expect(styles.style('Self').run).toEqual({ caps: true });
  });
});

describe('numbering', () => {
  it.each([
    [27, 'lowerLetter', 'aa'],
    [0, 'upperLetter', ''],
    [94, 'upperRoman', 'XCIV'],
    [4000, 'lowerRoman', 'mmmm'],
    [5, 'decimalZero', '05'],
    [5, 'none', ''],
    [5, 'numberInDash', '- 5 -'],
    [5, 'ordinal', '5'],
    [2e9, 'lowerLetter', '2000000000'],
    [2e9, 'lowerRoman', '2000000000'],
  ])('writes %d as %s', (value, format, text) => {
    // For 27 the letter is at index 26 % 26 = 0 and is repeated ceil(27 / 26) = 2 times, which
    // gives "aa". The values of two thousand million check that the text does not grow with the
    // number.
    expect(formatNumber(value, format)).toBe(text);
  });

  // Both lists share one abstract numbering and therefore one count. The second list differs only
  // in its first level, which starts anew at 7.
  const lists = properties(`<w:abstractNum w:abstractNumId="0">
      <w:lvl w:ilvl="0"><w:lvlText w:val="%1."/></w:lvl>
      <w:lvl w:ilvl="1"><w:numFmt w:val="lowerLetter"/><w:lvlText w:val="%1.%2"/></w:lvl></w:abstractNum>
    <w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>
    <w:num w:numId="2"><w:abstractNumId w:val="0"/>
      <w:lvlOverride w:ilvl="0"><w:startOverride w:val="7"/></w:lvlOverride></w:num>`);

  it.each([
    ['deeper levels start again', '1:0 1:1 1:1 1:0 1:1', '1. 1.a 1.b 2. 2.a'],
    ['a level without a count shows its start', '2:1 2:0', '7.a 7.'],
    ['a list with a start override begins anew, once', '1:0 1:0 2:0 2:0 1:0 2:0', '1. 2. 7. 8. 9. 10.'],
    ['what is switched off or unknown is not counted', '1:0 0:0 9:0 1:2 1:2000000000 1:0', '1. - - - - 2.'],
  ])('%s', (_, paragraphs, labels) => {
    // Counts build up from call to call, so each case needs a fresh instance.
    const numbering = new Numbering(lists, theme);
    const next = ([id, level]: string[]) => numbering.next(id!, Number(level))?.text ?? '-';
    expect(paragraphs.split(' ').map((place) => next(place.split(':')))).toEqual(labels.split(' '));
  });
});
