/*
 * Checks how a paragraph's markup becomes one string, and how blanks, addresses and edits point
 * into it. Most blank cases cut the found ranges out of that string, so a wrong offset shows up as
 * wrong words. The order of the expected blanks matters as much as their text, since fields store
 * a blank's position in the list as its number. Replacing changes the tree in place, so each of
 * its cases parses a new one.
 */
import { describe, expect, it } from 'vitest';
import { parseXml } from '../xml-reader';
import { findBlanks, listParagraphs, paragraphText, parsePlace, replaceCharacters } from './characters';
import { markupOf, paragraph, run } from './test-file';

const fieldCharacter = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
const TAB = '<w:r><w:tab/></w:r>';

describe('the text of a paragraph', () => {
  it.each([
    [
      'counts the result of a field and not its instruction',
      `${run('Số ')}${fieldCharacter('begin')}<w:r><w:instrText>PAGE</w:instrText><w:tab/></w:r>
       ${fieldCharacter('separate')}${run('12')}${fieldCharacter('end')}${run('.')}`,
      'Số 12.',
    ],
    [
      'counts inserted text, but nothing deleted and no older copy',
      `<w:ins>${run('a')}</w:ins><w:del>${run('b')}</w:del>
       <mc:AlternateContent><mc:Choice>${run('c')}</mc:Choice><mc:Fallback>${run('d')}</mc:Fallback></mc:AlternateContent>`,
      'ac',
    ],
    [
      'has one character for each break but a page break, and for a symbol',
      '<w:r><w:br w:type="page"/><w:br/><w:br w:type="column"/><w:sym w:char="F0FC"/><w:noBreakHyphen/></w:r>',
      '\n\n□\u2011',
    ],
    ['counts an equation', '<m:oMath><m:r><m:t>x=1</m:t></m:r></m:oMath>', 'x=1'],
  ])('%s', (_, content, text) => {
    // The tab stop in the properties is a `w:tab` as well; if `pPr` were read, each text here
    // would gain a tab.
    expect(paragraphText(parseXml(paragraph(content, '<w:tabs><w:tab/></w:tabs>')))).toBe(text);
  });

  it('leaves out a text box, whose paragraphs are numbered next', () => {
    const box = `<w:r><w:pict><w:txbxContent>${paragraph('box')}</w:txbxContent></w:pict></w:r>`;
    const body = parseXml(`<w:body>${paragraph(run('a') + box + run('b'))}${paragraph('c')}</w:body>`);
    // The box hangs inside the first paragraph, so it is listed right behind it as number 2, and
    // "c" becomes 3.
    expect(listParagraphs(body).map(paragraphText)).toEqual(['ab', 'box', 'c']);
  });
});

describe('blanks', () => {
  // Blanks are expected by number, not in text order: in "năm 202.., ../../...." the four dots
  // come last but belong to the first group, so they lead and the pairs follow. In "TP. ……" the
  // pattern takes the full stop too, which `extentOf` has to leave out again.
  it.each([
    ['Tên:........ tuổi', ['........']],
    ['a . . . b … c', ['. . .', '…']],
    ['a_b __ c.. d', ['__']],
    ['1. …… tại TP. …… (Q.……)', ['……', '……', '……']],
    ['năm 202.., ../../....', ['....', '..', '..', '..']],
    ['Tôi là      , lớp      của      tại ngày      tháng      năm 2026', ['      ', '      ', '      ']],
    ['Số:     /QĐ, họ tên:     Lớp: 5A, gửi:     Ban Giám đốc', ['     ', '     ']],
  ])('of "%s"', (text, blanks) => {
    const found = findBlanks(parseXml(paragraph(text)));
    expect(found.map(({ start, end }) => text.slice(start, end))).toEqual(blanks);
  });

  it('are found at once behind thousands of line breaks', () => {
    const text = `a${'\n'.repeat(4000)}b □ Nam`;
    const [box] = findBlanks(parseXml(paragraph(run(text))));
    expect(text.slice(box?.form?.words?.start, box?.form?.words?.end)).toBe('Nam');
  });

  it('keep the numbers that fields have stored when others are found besides', () => {
    const line = (text: string) => run(text, '<w:u w:val="single"/>');
    const underlinedTab = '<w:r><w:rPr><w:u w:val="single"/></w:rPr><w:tab/></w:r>';
    const input = (text: string) =>
      `<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:textInput/></w:ffData></w:fldChar></w:r>
       <w:r><w:instrText>FORMTEXT</w:instrText></w:r>${fieldCharacter('separate')}${run(text)}${fieldCharacter('end')}`;
    const node = parseXml(
      paragraph(
        `${run('Mẹ ')}${line('   ')}${run(' Lớp')}${underlinedTab}${run('số ……')}${TAB}${run('…… tại ')}${input('Huế')}${run(' từ ___')}`,
      ),
    );
    const text = paragraphText(node);
    const found = findBlanks(node).map(({ start, end }) => `${start}:${text.slice(start, end)}`);
    // Dots, tab and dots match as one blank from 14 to 19, which keeps only its first dots; those
    // at 17 are found later and join the second group. The tab at 10 has no leader and counts only
    // for its underline.
    expect(found).toEqual(['14:……', '31:___', '3:   ', '10:\t', '17:……', '24:Huế']);
  });

  it('of a new kind are counted after all others', () => {
    const prompt = (text: string) =>
      `<w:sdt><w:sdtPr><w:showingPlcHdr/></w:sdtPr><w:sdtContent>${run(text)}</w:sdtContent></w:sdt>`;
    const node = parseXml(
      paragraph(`${prompt('Chọn')}${run(' □ Nam ___ ')}${prompt('Nhập tên...')}${run(' Lớp:     ')}`),
    );
    const text = paragraphText(node);
    // The dots in the second prompt are a text blank, which grows to the whole prompt but keeps
    // number 2. "Chọn" and the box hold none, so they go behind.
    expect(findBlanks(node).map(({ start, end }) => text.slice(start, end))).toEqual([
      ...['___', 'Nhập tên...', '     '],
      ...['Chọn', '□'],
    ]);
  });

  it('are not in a control that holds a label too', () => {
    const control = `<w:sdt><w:sdtPr><w:text/></w:sdtPr><w:sdtContent>${run('Dự án: Cầu')}</w:sdtContent></w:sdt>`;
    expect(findBlanks(parseXml(paragraph(control)))).toEqual([]);
  });

  it.each([
    ['dot', [{ start: 1, end: 2 }]],
    ['none', []],
  ])('of a tab with the leader %s', (leader, blanks) => {
    const stops = `<w:tabs><w:tab w:leader="${leader}"/></w:tabs>`;
    expect(findBlanks(parseXml(paragraph(run('a') + TAB, stops)))).toEqual(blanks);
  });
});

it.each([
  ['P7', { paragraph: 7, blank: null }],
  [' p07.3 ', { paragraph: 7, blank: 3 }],
  ['P123456', null],
  ['P7.', null],
])('reads the place "%s"', (address, place) => {
  expect(parsePlace(address)).toEqual(place);
});

describe('replacing characters', () => {
  const [BOLD, ITALIC] = ['<w:b/>', '<w:i/>'];
  /** Bold text in stars, italic text in slashes. */
  const sketch = (markup: string) =>
    markup
      .replace(/<w:r><w:rPr><w:b\/><\/w:rPr>(.*?)<\/w:r>/g, '*$1*')
      .replace(/<w:r><w:rPr><w:i\/><\/w:rPr>(.*?)<\/w:r>/g, '/$1/')
      .replace(/<w:(tab|br)\/>/g, '[$1]')
      .replace(/<.*?>/g, '');

  // The tab is at 3 and "def" runs from 4 to 7. New text takes the format of the first character
  // it replaces, so 1 to 6 leaves a bold "aX"; an insertion takes that of the character before it,
  // or at 0 of the first.
  it.each([
    [4, 6, 'X', '*abc*[tab]/Xf/'],
    [1, 6, 'X', '*aX*/f/'],
    [0, 0, 'X', '*Xabc*[tab]/def/'],
    [3, 3, 'X', '*abcX*[tab]/def/'],
    [7, 7, 'X\nY', '*abc*[tab]/defX[br]Y/'],
    [3, 4, '', '*abc*/def/'],
  ])('from %i to %i with %j', (start, end, text, expected) => {
    const node = parseXml(paragraph(run('abc', BOLD) + TAB + run('def', ITALIC)));
    replaceCharacters(node, start, end, text);
    expect(sketch(markupOf(node))).toBe(expected);
  });

  it('gives an empty paragraph a run like its mark, without revision marks', () => {
    const node = parseXml(paragraph('', `<w:rPr><w:ins w:id="1"/>${BOLD}</w:rPr>`));
    replaceCharacters(node, 0, 0, 'X');
    // The stars appear only if bold is the run's sole property: a copied `w:ins` would leave a
    // bare X.
    expect(sketch(markupOf(node))).toBe('*X*');
  });
});
