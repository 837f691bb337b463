/*
 * Fills small Word files built in memory and compares the text, the markup and the reported marks
 * with what a reader of the form should see. A value goes to a place by its address, such as
 * "P1.2" for the second blank of the first paragraph, or by the token of a mark such as "{{x}}".
 * One helper covers a single paragraph and answers with its text and marked stretches; another
 * adds a header and a footnote to the body, to show that a value reaches them too. The last tests
 * ask for the faults of fields before anything is filled.
 */
import { defaultTime } from '@qor/core/moments';
import { describe, expect, it } from 'vitest';
import { OfficeArchive } from '../archive';
import { encode } from '../xml-writer';
import { listParagraphs, paragraphText } from './characters';
import { openDocument } from './document';
import { checkWordFields, fillWordMarked } from './fill';
import { docxOf, markupOf, paragraph, run, textsOf } from './test-file';

/**
 * Taken from the parameter of the function under test, so the helpers follow its signature.
 */
type Field = Parameters<typeof fillWordMarked>[1][number]['field'];

/**
 * The address serves as the id too, which is why errors and checks below name a field by its cell.
 * `members` is spread last and can replace any of the defaults, the id included.
 */
function field(cell: string, members: Partial<Field> = {}): Field {
  // Without `as const` the members would widen to `string` and no longer fit the unions of the
  // field type.
  const usual = { type: 'text', placement: 'replace', token: '', align: 'keep', isRepeated: false } as const;
  return { id: cell, cell, time: defaultTime(), ...usual, ...members };
}

/**
 * The id equals the token, so a missing mark is reported under its own name. The cell stays P1
 * unless a test replaces it.
 */
const mark = (token: string) => field('P1', { id: token, placement: 'placeholder', token });

/** The first paragraph after filling, with the marked stretches. */
function fill(content: string, ...values: [Field, string][]): string[] {
  const items = values.map(([field, value]) => ({ field, value }));
  const { bytes, marks } = fillWordMarked(docxOf(paragraph(content)), items);
  // The offsets of a mark count within the filled text of its paragraph. Slicing the first text by
  // them therefore holds as long as `content` makes up one paragraph.
  const text = textsOf(bytes)[0]!;
  return [text, ...marks.map(({ start, end }) => text.slice(start, end))];
}

describe('filling a Word template', () => {
  // Has the whole paragraph as its address, yet the cases below expect it to replace no more than
  // the words of the day: "Huế, " stays in front of "ngày 20 tháng 11 năm 2026".
  const date = field('P1', { type: 'dateTime', time: { ...defaultTime(), dateStyle: 'words' } });

  // A justified line that ends in a line break is stretched to the full width. A tab before the
  // break prevents that, so it is expected for "both" with two lines, but not for a single line or
  // a centred paragraph.
  it.each([
    ['both', 'Số 5\nHà Nội', 'Số 5\t\nHà Nội'],
    ['both', 'Số 5, Hà Nội', 'Số 5, Hà Nội'],
    ['center', 'Số 5\nHà Nội', 'Số 5\nHà Nội'],
  ])('keeps Word from stretching the short lines of a value: %s, %j', (align, value, written) => {
    // The alignment stands in the default paragraph style and not in the paragraph itself, so the
    // filling has to look up what is inherited.
    const styles = `<w:style w:type="paragraph" w:default="1" w:styleId="a"><w:pPr><w:jc w:val="${align}"/></w:pPr></w:style>`;
    const items = [{ field: field('P1', { type: 'multiline' }), value }];
    const { bytes, marks } = fillWordMarked(docxOf(paragraph('cũ'), { styles }), items);
    // The added tab belongs to the value: the mark ends at the length of the whole written text,
    // tab included.
    expect([textsOf(bytes)[0], marks[0]!.end]).toEqual([written, written.length]);
  });

  // The columns are the form, the field, the value, the filled text and the marked stretch. A
  // value gets a space where it would touch a word, and the space is part of the mark:
  // "ngày.....tháng" with 5 gives " 5 ". Units, codes and signs take none, as in "5m²", "QĐ-UBND"
  // and "10A2". Digits printed before the dots are not said twice: "năm 20....." gives "năm 2026"
  // for both 26 and 2026, and after "năm 19" the value 2001 replaces the printed 19, whereas "mã
  // 19" keeps it.
  it.each<[string, Field, string, string, string]>([
    ['Họ và tên:.......', field('P1.1'), 'An <&>', 'Họ và tên: An <&>', ' An <&>'],
    ['Họ và tên:.......', field('P1.1'), '', 'Họ và tên:.......', '.......'],
    ['ngày.....tháng...../', field('P1.1'), '5', 'ngày 5 tháng...../', ' 5 '],
    ['ngày.....tháng...../', field('P1.2'), '5', 'ngày.....tháng 5/', ' 5'],
    ['cũ', field('P1'), '', '', ''],
    ['', field('P1', { type: 'multiline' }), 'a\nb', 'a\nb', 'a\nb'],
    ['Số:12', field('P1', { placement: 'colon' }), '013', 'Số: 013', ' 013'],
    ['Tiền', field('P1', { placement: 'after', type: 'money' }), '1234567', 'Tiền 1.234.567', ' 1.234.567'],
    ['', field('P1', { type: 'number' }), '1234.5', '1234,5', '1234,5'],
    ['{{x}} {{x}}', { ...mark('x'), type: 'checkbox' }, 'true', '☑ ☑', '☑'],
    ['{{x}} và {{xy}}, {{x}}', mark('x'), 'An', 'An và , An', 'An'],
    [
      '{{x}} đồng, {{x}} để mua',
      { ...mark('x'), type: 'money' },
      '5000 đồng',
      '5.000 đồng, 5.000 đồng để mua',
      '5.000 đồng',
    ],
    ['....../....../......', field('P1.2'), '02', '....../02/......', '02'],
    ['năm 20.....', field('P1.1'), '26', 'năm 2026', '26'],
    ['năm 20.....', field('P1.1'), '2026', 'năm 2026', '2026'],
    ['Điều 5.....', field('P1.1'), 'khoản 2', 'Điều 5 khoản 2', ' khoản 2'],
    ['1. …………', field('P1.1'), '02 máy', '1. 02 máy', '02 máy'],
    ['1.......', field('P1.1'), '02 máy', '1. 02 máy', ' 02 máy'],
    ['www.......', field('P1.1'), 'vidu.vn', 'www.vidu.vn', 'vidu.vn'],
    ['Điều 2.……', field('P1.1'), 'Giá', 'Điều 2. Giá', ' Giá'],
    ['đợt 1…… đồng', field('P1.1'), '12.000.000', 'đợt 1 12.000.000 đồng', ' 12.000.000'],
    ['ĐT: 09……', field('P1.1'), '12345678', 'ĐT: 0912345678', '12345678'],
    ['ĐT: 09……', field('P1.1'), '0912345678', 'ĐT: 0912345678', '0912345678'],
    ['TP. ……', field('P1.1'), 'Huế', 'TP. Huế', 'Huế'],
    ['QĐ-……', field('P1.1'), 'UBND', 'QĐ-UBND', 'UBND'],
    ['V/v “……”', field('P1.1'), 'mua', 'V/v “mua”', 'mua'],
    ['Tên tôi. . . . . .', field('P1.1'), 'Đỗ Ba', 'Tên tôi Đỗ Ba', ' Đỗ Ba'],
    ['V/v "……"', field('P1.1'), 'mua', 'V/v "mua"', 'mua'],
    ['từ ngày ……', field('P1.1'), 'ngày 5 tháng 3', 'từ ngày 5 tháng 3', '5 tháng 3'],
    ['…-…-…', field('P1.2'), '3', '…-3-…', '3'],
    ['…:…', field('P1.2'), '30', '…:30', '30'],
    ['. . ./. . ./. . .', field('P1.1'), '5', '5/. . ./. . .', '5'],
    ['…g…', field('P1.2'), '30', '…g30', '30'],
    ['…,…°C', field('P1.2'), '5', '…,5°C', '5'],
    ['…x…', field('P1.1'), '120', '120x…', '120'],
    ['ảnh 3x…', field('P1.1'), '4', 'ảnh 3x4', '4'],
    ['thép Ø…', field('P1.1'), '16', 'thép Ø16', '16'],
    ['lớp 10A…', field('P1.1'), '2', 'lớp 10A2', '2'],
    ['cao 1m……', field('P1.1'), '65', 'cao 1m65', '65'],
    ['năm 20..', field('P1.1'), '2026', 'năm 2026', '2026'],
    ['sinh năm 19……', field('P1.1'), '2001', 'sinh năm 2001', '2001'],
    ['…/…/19…', field('P1.3'), '2001', '…/…/2001', '2001'],
    ['mã 19……', field('P1.1'), '2001', 'mã 19 2001', ' 2001'],
    ['năm 20…./.', field('P1.1'), '2026', 'năm 2026./.', '2026'],
    ['gồm ____.', field('P1.1'), 'An', 'gồm An.', 'An'],
    ['dài …m²', field('P1.1'), '5', 'dài 5m²', '5'],
    ['…mmHg', field('P1.1'), '80', '80mmHg', '80'],
    ['……/…/…… tại', field('P1.1'), '5/3/1990', '5/3/1990 tại', '5/3/1990'],
    ['(Bằng chữ) (.....)', field('P1.1'), 'một', '(Bằng chữ) (một)', 'một'],
    ['Mã: |__|__|__| (nếu có)', field('P1.1'), '479', 'Mã: |479| (nếu có)', '479'],
    ['Sinh ngày … tháng … năm …', date, '', 'Sinh ngày … tháng … năm …', 'ngày … tháng … năm …'],
    ['Sinh ngày 5 tháng 3 năm 1990', date, '', 'Sinh ', ''],
    [
      'Huế, ngày .. tháng .. năm ..',
      date,
      '2026-11-20',
      'Huế, ngày 20 tháng 11 năm 2026',
      'ngày 20 tháng 11 năm 2026',
    ],
  ])('"%s" %#', (text, field, value, filled, marked) => {
    // The lists must match in length too, so a token that stands twice in the line, as in "{{x}}
    // {{x}}", is filled twice but yields one mark.
    expect(fill(text, [field, value])).toEqual([filled, marked]);
  });

  // The first tab has words behind it and must stay, or "Tuổi:" would move away from its stop. The
  // last tab has nothing behind it, so its value takes its place.
  it('leaves what follows a tab leader at its tab stop', () => {
    const tab = '<w:r><w:tab/></w:r>';
    const stops = '<w:tabs><w:tab w:val="left" w:leader="dot" w:pos="5000"/></w:tabs>';
    const form = docxOf(paragraph(`${run('Tên:')}${tab}${run('Tuổi:')}${tab}`, stops));
    const items = ['An', '30'].map((value, index) => ({ field: field(`P1.${index + 1}`), value }));
    expect(textsOf(fillWordMarked(form, items).bytes)).toEqual(['Tên: An\tTuổi: 30']);

    // Here the value belongs to the colon and not to a blank. It goes behind "xã", which is a word
    // of the form, and both tabs stay because the field does not address them.
    const place = docxOf(paragraph(`${run('Ở: xã')}${tab}${run('huyện')}${tab}`, stops));
    const clicked = [{ field: field('P1', { placement: 'colon' }), value: 'An' }];
    expect(textsOf(fillWordMarked(place, clicked).bytes)).toEqual(['Ở: xã An\thuyện\t']);
  });

  // Word shows the value of the bound data in a control with `w:dataBinding`, and takes the
  // content for a prompt while `w:showingPlcHdr` is there. Both would undo the filling, so both
  // have to go.
  it('keeps Word from putting back the bound value or the prompt of a filled content control', () => {
    const control = (text: string) =>
      `<w:sdt><w:sdtPr><w:showingPlcHdr/><w:dataBinding/><w:text/></w:sdtPr><w:sdtContent>${run(text, '<w:rStyle/><w:b/>')}</w:sdtContent></w:sdt>`;
    // Two controls alike but for their text, so that the one without a value shows what must stay
    // untouched.
    const form = docxOf(paragraph(control('{{x}}') + control('Chọn')));
    const filled = markupOf(
      openDocument(fillWordMarked(form, [{ field: mark('x'), value: 'An' }]).bytes).body,
    );
    // The character style of the prompt goes with it, while the bold that was set directly
    // remains.
    expect(filled).toContain('<w:sdtPr><w:text/></w:sdtPr><w:sdtContent><w:r><w:rPr><w:b/></w:rPr><w:t>An<');
    expect(filled).toContain(
      '<w:showingPlcHdr/><w:dataBinding/><w:text/></w:sdtPr><w:sdtContent><w:r><w:rPr><w:rStyle/>',
    );
  });

  describe('of boxes, lists and prompts', () => {
    const character = (type: string, inside = '') =>
      `<w:r><w:fldChar w:fldCharType="${type}">${inside}</w:fldChar></w:r>`;
    // Nothing stands between "separate" and "end", so such a field adds no character to the text
    // of its paragraph. What is ticked or chosen is kept in `w:ffData` alone.
    const formField = (data: string) =>
      `${character('begin', `<w:ffData>${data}</w:ffData>`)}<w:r><w:instrText>FORM</w:instrText></w:r>${character('separate')}${character('end')}`;
    const box = formField('<w:checkBox><w:default w:val="0"/></w:checkBox>');
    const entries = ['A', 'B'].map((entry) => `<w:listEntry w:val="${entry}"/>`).join('');
    const list = formField(`<w:ddList>${entries}</w:ddList>`);
    const control = (text: string, properties: string) =>
      `<w:sdt><w:sdtPr>${properties}</w:sdtPr><w:sdtContent>${text}</w:sdtContent></w:sdt>`;
    const prompt = control(run('Bấm vào đây'), '<w:showingPlcHdr/>');
    const ticked = control(run('☐'), '<w14:checkbox><w14:checked w14:val="0"/></w14:checkbox>');
    // Two characters from the private use area, which have a meaning in their symbol font only.
    // The tests take the first for a box and expect the second to stay behind it.
    const wingdings = run('\uf0a8\uf020', '<w:rFonts w:ascii="Wingdings"/><w:b/>');
    // The same character as elements instead of text. Three of them in a row form one blank for a
    // number of three digits, like "□□□".
    const signs = '<w:sym w:font="Wingdings" w:char="F0A8"/>'.repeat(3);
    const number = `<w:r><w:rPr><w:rFonts w:ascii="Wingdings"/></w:rPr>${signs}</w:r>`;
    const [tick, text] = [{ type: 'checkbox' } as const, {}];

    // Boxes, lists and controls count as blanks in reading order, together with dots: in "□ Khác:
    // ……" the dots are P1.1 in no case below, and the box is addressed as P1.2. An empty value
    // leaves a box as it was and takes a prompt away, which leaves the two spaces around it.
    it.each<[string, string, Partial<Field>, string, string]>([
      [`${wingdings}${run('Mới')}`, 'P1.1', tick, 'true', '☑\uf020Mới'],
      [`${wingdings}${run('Mới')}`, 'P1.1', tick, '', '\uf0a8\uf020Mới'],
      [run('Nam □  Nữ □'), 'P1.2', tick, 'true', 'Nam □  Nữ ☑'],
      [run('□ Khác: ……'), 'P1.2', tick, 'true', '☑ Khác: ……'],
      [`${ticked}${run(' Mới')}`, 'P1.1', tick, 'true', '☑ Mới'],
      [`${box}${run(' Nấu ăn')}`, 'P1.1', tick, 'true', ' Nấu ăn'],
      [`${run('Hạng: ')}${list}${run(' trở lên')}`, 'P1.1', text, 'B', 'Hạng:  trở lên'],
      [`${run('Tôi là ')}${prompt}${run(' ở đây')}`, 'P1.1', text, 'An', 'Tôi là An ở đây'],
      [`${run('Tôi là ')}${prompt}${run(' ở đây')}`, 'P1.1', text, '', 'Tôi là  ở đây'],
      // As LibreOffice writes a control that shows its prompt.
      [
        `${run('Ở ')}${control(run('Nhập nơi ở...'), '<w:text/>')}${run(' từ')}`,
        'P1.1',
        text,
        'Huế',
        'Ở Huế từ',
      ],
      [
        `${run('Ở ')}${control(run('Huế'), '<w:dropDownList><w:listItem w:value="Huế"/></w:dropDownList>')}`,
        'P1.1',
        text,
        '',
        'Ở Huế',
      ],
      [run('Mã số: □□□ (nếu có)'), 'P1.1', text, '012', 'Mã số: 012 (nếu có)'],
      [`${run('Mã số: ')}${number}`, 'P1.1', text, '012', 'Mã số: 012'],
    ])('keeps every word around %#', (content, place, properties, value, filled) => {
      // Compares the text and not the marks. For form fields the text stays the same, with nothing
      // between the words, so the next test looks at their markup.
      expect(fill(content, [field(place, properties), value])[0]).toBe(filled);
    });

    // The schema fixes the order of the children: `w:checked` comes behind `w:default`, and
    // `w:result` before the list entries.
    it('sets the state that Word keeps of them, in the order of its schema', () => {
      // Three values for four places. The second goes to the list and the others to boxes; the
      // symbol at the end gets none.
      const values = [`true`, 'B', 'true'].map((value, index) => ({
        field: field(`P1.${index + 1}`, index === 1 ? text : tick),
        value,
      }));
      const { bytes } = fillWordMarked(docxOf(paragraph(box + list + ticked + wingdings)), values);
      const markup = markupOf(openDocument(bytes).body);
      expect(markup).toContain('<w:default w:val="0"/><w:checked w:val="1"/></w:checkBox>');
      // The result counts entries from 0, so "B" behind "A" is 1.
      expect(markup).toContain('<w:ddList><w:result w:val="1"/><w:listEntry w:val="A"/>');
      expect(markup).toContain('<w14:checked w14:val="1"/>');
    });

    // The list has A and B at 0 and 1, so a new entry becomes number 2 and is the chosen one. For
    // an empty value the entry is a single space, since otherwise the list would go on showing one
    // of its old answers.
    it('gives a list an entry for what it does not have, and nothing is one too', () => {
      for (const value of ['C', '']) {
        const { bytes } = fillWordMarked(docxOf(paragraph(list)), [{ field: field('P1.1'), value }]);
        expect(markupOf(openDocument(bytes).body)).toContain(
          `<w:result w:val="2"/>${entries}<w:listEntry w:val="${value || ' '}"/></w:ddList>`,
        );
      }
    });

    // A symbol font would draw other shapes for ordinary characters. The run is therefore split:
    // the tick loses the font but keeps its bold, and the character behind it stays in a run with
    // the font.
    it('writes no word in a symbol font', () => {
      const { bytes } = fillWordMarked(docxOf(paragraph(wingdings)), [
        { field: field('P1.1', tick), value: 'true' },
      ]);
      expect(markupOf(openDocument(bytes).body)).toMatch(
        /<w:r><w:rPr><w:b\/><\/w:rPr><w:t>☑<\/w:t><\/w:r><w:r><w:rPr><w:rFonts w:ascii="Wingdings"\/>/,
      );
    });
  });

  describe('of fields, links and controls', () => {
    const character = (type: string, data = '') =>
      `<w:r><w:fldChar w:fldCharType="${type}">${data}</w:fldChar></w:r>`;
    // The instruction may hold quotes and other signs of markup, so it is encoded. `data` goes
    // into the "begin" mark, where form fields keep their settings.
    const complex = (instruction: string, result: string, data?: string) =>
      `${character('begin', data)}<w:r><w:instrText>${encode(instruction)}</w:instrText></w:r>${character('separate')}${result}${character('end')}`;
    // Word shows the name of the column between « and » until a letter is merged; another `result`
    // stands for a letter that already was.
    const merged = (column: string, result = `«${column}»`) => complex(`MERGEFIELD ${column}`, run(result));
    // The result "Cũ" plays the answer of an earlier paper, which must not survive an empty value.
    const input = (format: string) =>
      complex('FORMTEXT', run('Cũ'), `<w:ffData><w:textInput>${format}</w:textInput></w:ffData>`);
    const control = (properties: string, text: string, formats = '') =>
      `<w:sdt><w:sdtPr>${properties}</w:sdtPr><w:sdtContent>${run(text, formats)}</w:sdtContent></w:sdt>`;
    const bold = '<w:b/>';

    /** The values by cell, or by token for a mark in the first paragraph. The answer has the body's markup and the header's texts. */
    function fillFile(
      paragraphs: string[],
      values: Record<string, string>,
      header = '',
      type: Field['type'] = 'text',
    ) {
      // The footnote holds "{{SỐ HĐ}}" in all files built here. A test that gives no value for it
      // will find that name among the unfilled marks.
      const template = docxOf(paragraphs.map((content) => paragraph(content)).join(''), {
        relations: [
          ['h', 'header', 'header1.xml'],
          ['n', 'footnotes', 'footnotes.xml'],
        ],
        parts: {
          'word/header1.xml': `<w:hdr xmlns:w="w">${paragraph(header)}</w:hdr>`,
          'word/footnotes.xml': `<w:footnotes xmlns:w="w"><w:footnote>${paragraph('HĐ {{SỐ HĐ}}')}</w:footnote></w:footnotes>`,
        },
      });
      // A key that starts with P and a digit is an address, and another one is a token. `type`
      // reaches the fields with an address only.
      const items = Object.entries(values).map(([place, value]) => ({
        field: /^P\d/.test(place) ? field(place, { type }) : mark(place),
        value,
      }));
      const { bytes, found } = fillWordMarked(template, items);
      const archive = OfficeArchive.open(bytes);
      const around = ['header1', 'footnotes'].map((part) => {
        // Reads the first paragraph of the part, which is the one that the template above put
        // there.
        const [own] = listParagraphs(archive.xml(`word/${part}.xml`)!);
        return paragraphText(own!);
      });
      return { markup: markupOf(openDocument(bytes).body), texts: textsOf(bytes), around, found };
    }

    // The first name is bold while its braces are not, and the second is cut in two by a change of
    // format. Taking the format of the braces would lose the bold, and searching run by run would
    // miss the second mark.
    it('gives a value the format of the name in its mark', () => {
      const split =
        run('Ông {{') + run('Họ tên', bold) + run('}} ở {{') + run('Họ ', '<w:i/>') + run('tên}}');
      const { markup } = fillFile([split], { 'Họ tên': 'An' });
      // The attribute is removed from the expected run because "An" has no outer spaces to
      // preserve. The `<w:r>` behind it shows that the words of the form follow in a run of their
      // own.
      expect(markup).toContain(`${run('An', bold)}<w:r>`.replace(' xml:space="preserve"', ''));
      expect(markup.match(/An<\/w:t>/g)).toHaveLength(2);
    });

    it('fills merge fields once for all places, and leaves no merge', () => {
      // A merge field nested in the instruction of an IF. Its result "Nam" is no text of the
      // paragraph; what the reader sees is the "Ông" of the outer field.
      const question = `${character('begin')}<w:r><w:instrText>IF </w:instrText></w:r>${merged('Phái', 'Nam')}${character('separate')}${run('Ông')}${character('end')}`;
      // P1.1 gives "Họ_tên" its value, which has to arrive in the second paragraph and in the
      // header as well. P3.1 gets an empty value on purpose, so it counts as answered.
      const { markup, texts, around, found } = fillFile(
        [
          `${run('Kính gửi: Ông/Bà ')}${merged('Họ_tên')}`,
          `${question}${run(' ')}${merged('Họ_tên')}${run(', ')}${merged('Chức_vụ')}${merged('Nơi_ở', 'Huế')}`,
          `<w:fldSimple w:instr="MERGEFIELD ĐT">${run('«ĐT»')}</w:fldSimple>`,
        ],
        { 'P1.1': 'An', 'P3.1': '' },
        merged('Họ_tên'),
      );
      // "«Chức_vụ»" vanishes, as it shows nothing but a column name, while "Huế" stays as text
      // from an earlier merge.
      expect(texts).toEqual(['Kính gửi: Ông/Bà An', 'Ông An, Huế', '']);
      expect(markup).not.toMatch(/fldChar|instrText|fldSimple/);
      // "Phái" is listed although it stands inside an instruction, because the condition that
      // needed it is gone. "ĐT" is not, since it had a value, if an empty one.
      expect([around[0], found.unfilledMarks]).toEqual(['An', ['Chức_vụ', 'SỐ HĐ', 'Phái']]);
    });

    // A value after a colon may take the rest of its line. Here the line has a field or a control
    // for the answer, so the value replaces that alone, and "Ông/Bà" before it and ", tại Huế"
    // behind it stay.
    it('leaves the words before and behind a merge field or a control to the form', () => {
      const form = docxOf(
        [merged('Họ_tên'), control('<w:text/>', 'Công ty Cũ'), control('', 'Lê Cũ')]
          .map((answer) => paragraph(run('Gửi: Ông/Bà ') + answer + run(', tại Huế')))
          .join(''),
      );
      const items = ['P1', 'P2', 'P3'].map((cell) => ({
        field: field(cell, { placement: 'colon' }),
        value: 'An',
      }));
      expect(textsOf(fillWordMarked(form, items).bytes)).toEqual(Array(3).fill('Gửi: Ông/Bà An, tại Huế'));
    });

    // `mc:Choice` and `mc:Fallback` hold the same box for newer and older programs. P2 addresses
    // the paragraph in it, and a value written to one of them only would show different papers in
    // different programs.
    it('says the same in the copy of a text box that older programs show', () => {
      const boxes = ['Choice', 'Fallback'].map(
        (name) => `<mc:${name}><w:txbxContent>${paragraph('Cũ')}</w:txbxContent></mc:${name}>`,
      );
      const box = `<w:r><mc:AlternateContent>${boxes.join('')}</mc:AlternateContent></w:r>`;
      expect(fillFile([box], { P2: 'An' }).markup.match(/(?<=<w:t>).*?(?=<)/g)).toEqual(['An', 'An']);
    });

    // The three spellings differ in case and in the underscore for a space, and one value has to
    // reach all of them: the body, the header and the footnote.
    it('knows a mark outside the text however it is written', () => {
      expect(fillFile(['{{Số HĐ}}'], { 'Số HĐ': '5' }, '{{số_hđ}}').around).toEqual(['5', 'HĐ 5']);
    });

    // A link to a target outside would lead from the new words to the old address, so it goes
    // together with its style. The link whose text stays "x" is kept, and so is the one with
    // `w:anchor`, which leads to a place within the file.
    it('takes away a link whose text changes, and no other', () => {
      const link = (target: string, text: string) =>
        `<w:hyperlink ${target}>${run(text, '<w:rStyle w:val="a"/>')}</w:hyperlink>`;
      // The same kind of link written as a field. It has to go too, which the missing `instrText`
      // below proves.
      const mail = complex('HYPERLINK "mailto:x"', run('{{a}}'));
      const { markup } = fillFile(
        [link('r:id="l"', '{{a}}') + link('r:id="l"', 'x') + link('w:anchor="b"', '{{a}}') + mail],
        { a: 'An' },
      );
      expect(markup).not.toContain('instrText');
      expect(markup.match(/<w:hyperlink.*?<\/w:hyperlink>|<w:p><w:r><w:rPr\/><w:t>An/g)).toEqual([
        '<w:p><w:r><w:rPr/><w:t>An',
        '<w:hyperlink r:id="l"><w:r><w:rPr><w:rStyle w:val="a"/></w:rPr><w:t>x</w:t></w:r></w:hyperlink>',
        '<w:hyperlink w:anchor="b"><w:r><w:rPr><w:rStyle w:val="a"/></w:rPr><w:t>An</w:t></w:r></w:hyperlink>',
      ]);
    });

    it.each([
      `<w:hyperlink r:id="l">${run('x', '<w:rStyle w:val="a"/><w:i/>')}</w:hyperlink>`,
      complex('PAGE', run('1', '<w:i/>')),
    ])('keeps a text that is put behind a link or a result out of it %#', (content) => {
      // `after` puts the value at the end of the paragraph, where the last run belongs to a link
      // or to a page number. Inside them the value would become part of the link, or be lost when
      // Word works out the number again.
      const template = docxOf(paragraph(content));
      const { bytes } = fillWordMarked(template, [
        { field: field('P1', { placement: 'after' }), value: 'An' },
      ]);
      const [before, after] = [template, bytes].map((file) => markupOf(openDocument(file).body));
      // The one difference allowed is a new run before the end of the paragraph. It takes over the
      // italics but not the style of the link, and starts with the space that parts it from the
      // text.
      expect(after).toBe(before!.replace('</w:p>', '<w:r><w:rPr><w:i/></w:rPr><w:t> An</w:t></w:r></w:p>'));
    });

    // Two ways to repeat a text: a REF field names a bookmark, and controls share a binding. A
    // value for one place has to reach the others, the header included.
    it('says a changed text wherever the document repeats it', () => {
      const bound = (text: string) => control('<w:dataBinding w:xpath="x"/><w:text/>', text);
      const { texts, around, markup } = fillFile(
        [
          `${run('Số: ')}<w:bookmarkStart w:id="1" w:name="So"/>${run('……')}<w:bookmarkEnd w:id="1"/>`,
          `${run('Theo ')}${complex('REF So \\h', run('……'))}${run(', mục ')}${complex('REF So \\r', run('1'))}`,
          bound('Công ty Cũ'),
        ],
        { 'P1.1': '15/HĐ', 'P3.1': 'An Phát' },
        bound('Công ty Cũ'),
      );
      // The REF with the switch \r asks for the number of the paragraph instead of its words, so
      // its "1" stays.
      expect([...texts, around[0]]).toEqual(['Số: 15/HĐ', 'Theo 15/HĐ, mục 1', 'An Phát', 'An Phát']);
      // The reference remains a field with a new result, whereas the bindings go, as Word would
      // fill in their old data again.
      expect(markup).toContain('REF So');
      expect(markup).not.toContain('dataBinding');
    });

    describe('repeats', () => {
      const bookmark = (name: string, content: string) =>
        `<w:bookmarkStart w:id="${name}" w:name="${name}"/>${content}<w:bookmarkEnd w:id="${name}"/>`;
      const bound = control('<w:dataBinding w:xpath="x"/><w:text/>', '……');
      // The bookmark encloses a bound control, so the name in P1 can be repeated both by REF
      // fields and by controls with the same binding.
      const name = run('Tên: ') + bookmark('Ten', bound);

      // P2 and P3 have values for the whole paragraph, and these remove the places where the name
      // would be repeated. A repeat that came later would mix "Đỗ Thị Hà" into "Đình Phùng".
      it('nothing into words that another value takes the place of', () => {
        const lines = [complex('REF Ten', run('……')), bound].map(
          (own) => run('nhà bà ') + own + run(', Huế'),
        );
        const values = { 'P1.1': 'Đỗ Thị Hà', P2: 'Đình Phùng', P3: 'Đình Phùng' };
        expect(fillFile([name, ...lines], values).texts).toEqual([
          'Tên: Đỗ Thị Hà',
          'Đình Phùng',
          'Đình Phùng',
        ]);
      });

      // References within references: the text of bookmark A contains a REF to the name, and B
      // contains the same with a blank behind it. One value in P1 has to travel through both
      // levels.
      it('a text with the one in it, which stays a reference itself', () => {
        const person = run('bà ') + complex('REF Ten', bound);
        const full = person + run(', số ____');
        const lines = [
          bookmark('A', person),
          complex('REF A', person),
          bookmark('B', full),
          complex('REF B', full),
        ];
        // P4.2 is the blank of "____", because the repeated name before it counts as P4.1. Its "5"
        // must appear in the reference to B as well.
        const { texts, markup } = fillFile([name, ...lines], { 'P1.1': 'Đỗ Thị Hà', 'P4.2': '5' });
        expect(texts.slice(1, 3)).toEqual(Array(2).fill('bà Đỗ Thị Hà'));
        expect(texts.slice(3)).toEqual(Array(2).fill('bà Đỗ Thị Hà, số 5'));
        // Of the four lines, three keep "bà " as a run of its own, with the nested reference
        // behind it. In the remaining one the words are joined.
        expect(markup.match(/>bà </g)).toHaveLength(3);
      });
    });

    // A dropdown shows no text in the paragraph, hence the empty first line. The reference to its
    // bookmark has to take the choice from the value instead.
    it('repeats what is chosen in a list', () => {
      const list = `<w:ffData><w:ddList>${['A', 'B'].map((entry) => `<w:listEntry w:val="${entry}"/>`).join('')}</w:ddList></w:ffData>`;
      const chosen = `<w:bookmarkStart w:id="1" w:name="Loai"/>${complex('FORMDROPDOWN', '', list)}<w:bookmarkEnd w:id="1"/>`;
      expect(fillFile([chosen, complex('REF Loai', run('A'))], { 'P1.1': 'B' }).texts).toEqual(['', 'B']);
    });

    // Amounts show the rule best. "#.##0,00" has "." between thousands and two decimals, so
    // 1234567,5 becomes 1.234.567 and its "5" is padded to "50". With "#,##0" the value 12,75
    // stays as typed, because its comma would read as thousands. A day stays as typed if its
    // format begins with the month, or asks for a clock that the value does not have.
    it.each<[string, string, string]>([
      [input('<w:format w:val="UPPERCASE"/>'), 'trần an', 'TRẦN AN'],
      [input('<w:format w:val="TITLE CASE"/>'), 'trần an', 'Trần An'],
      [input('<w:type w:val="date"/><w:format w:val="dd-MM-yyyy"/>'), '5/4/2026', '05-04-2026'],
      [input('<w:type w:val="date"/><w:format w:val="dd-MM-yyyy"/>'), 'sau Tết', 'sau Tết'],
      [input('<w:type w:val="number"/><w:format w:val="#.##0,00"/>'), '1234567,5', '1.234.567,50'],
      [input('<w:type w:val="number"/><w:format w:val="#,##0"/>'), '1500000 đ', '1,500,000 đ'],
      [complex('MERGEFIELD x \\# "#.##0 VND"', run('«x»')), '1500000đ', '1.500.000 VND'],
      [complex('MERGEFIELD x \\# 0,0%', run('«x»')), '8,5%', '8,5%'],
      [complex('MERGEFIELD x \\# "#.##0.-"', run('«x»')), '1500000', '1.500.000.-'],
      [complex('MERGEFIELD x \\# "$#,##0.00"', run('«x»')), '1.500.000 đồng', '1.500.000 đồng'],
      // Nothing that was typed is rounded, or written with signs that mean something else.
      [complex('MERGEFIELD x \\# "#.##0"', run('«x»')), '1234,75', '1.234,75'],
      [complex('MERGEFIELD x \\# "#,##0"', run('«x»')), '12,75', '12,75'],
      [complex('MERGEFIELD x \\# "#,##0"', run('«x»')), '1.500.000', '1.500.000'],
      [complex('MERGEFIELD x \\# ,0', run('«x»')), '1500000', '1500000'],
      [complex('MERGEFIELD x \\# "# ##0 m3"', run('«x»')), '2,5', '2,5 m3'],
      [
        control('<w:date w:fullDate="x"><w:dateFormat w:val="MM/yyyy"/></w:date>', '03/2025'),
        '5/4/2026',
        '04/2026',
      ],
      [complex('MERGEFIELD x \\@ "dd.MM"', run('«x»')), '2026-04-05', '05.04'],
      [complex('MERGEFIELD x \\@ "M/d/yyyy"', run('«x»')), '5/4/2026', '5/4/2026'],
      [complex(`MERGEFIELD x \\@ "dd 'tháng' mm, yyyy"`, run('«x»')), '5/4/2026', '05 tháng 04, 2026'],
      [complex('MERGEFIELD x \\@ "dd.MM.yyyy HH:mm"', run('«x»')), '5/4/2026', '5/4/2026'],
      [complex('MERGEFIELD x \\@ "dd.MM.yyyy HH:mm"', run('«x»')), '2026-04-05T08:30', '05.04.2026 08:30'],
      [complex('MERGEFIELD x \\* Upper', run('«x»')), 'an', 'AN'],
      // Without a value nothing stays of an earlier paper, but dots do.
      [input(''), '', ''],
      [control('<w:text/>', 'Công ty Cũ'), '', ''],
      [run('Ông ') + control('', 'Lê Cũ') + run(' ký'), 'An', 'Ông An ký'],
      [control('<w:date w:fullDate="x"/>', '01/03/2025'), '', ''],
      [control('<w:text/>', '………'), '', '………'],
      // So do words of the form.
      [run('Theo ') + control('', 'Luật') + run(' số 45'), '', 'Theo Luật số 45'],
      [input('<w:default w:val="Cũ"/>'), '', 'Cũ'],
    ])('writes a value as its place asks for it %#', (content, value, written) => {
      const { texts, markup } = fillFile([content], { 'P1.1': value });
      expect(texts).toEqual([written]);
      // `w:fullDate` holds the day picked earlier. Left in the control, it would contradict the
      // new text.
      expect(markup).not.toContain('fullDate');
    });

    // Text that an earlier paper left in a control or form field is removed when the value is
    // empty, and its words are reported so that somebody notices. "Tên" is not among them: it is a
    // prompt and no answer.
    it('tells which earlier answers are gone without a new one', () => {
      const answers = [
        control('<w:text/>', 'Công ty Cũ'),
        input(''),
        control('<w:showingPlcHdr/><w:text/>', 'Tên'),
      ];
      const unfilled = (value: string) =>
        fillFile(answers, { 'P1.1': value, 'P2.1': value, 'P3.1': value }).found.unfilledMarks;
      // "SỐ HĐ" stays in both lists, since it comes from the footnote, for which neither call has
      // a value.
      expect([unfilled(''), unfilled('An')]).toEqual([['SỐ HĐ', 'Công ty Cũ', 'Cũ'], ['SỐ HĐ']]);
    });

    // "slash" is the usual style for a format without words, so it leaves the day to the control:
    // "dd.MM.yy" turns 2026-04-05 into 05.04.26. "iso" is a choice of the field itself and wins
    // over the format.
    it('leaves the style of a day to its control unless the field has another', () => {
      const date = control('<w:date><w:dateFormat w:val="dd.MM.yy"/></w:date>', '01.03.25');
      const dayIn = (dateStyle: 'slash' | 'iso') => {
        const own = field('P1.1', { type: 'dateTime', time: { ...defaultTime(), dateStyle } });
        return fill(date, [own, '2026-04-05'])[0];
      };
      expect([dayIn('slash'), dayIn('iso')]).toEqual(['05.04.26', '2026-04-05']);
    });

    // The `w:rPr` among the properties of a control is the format for typed text, while the run
    // inside has the style of the prompt. The value must take the first and drop the second.
    it('gives typed text the format that a control has for it', () => {
      const { markup } = fillFile(
        [
          control(
            `<w:rPr>${bold}</w:rPr><w:showingPlcHdr/><w:text/>`,
            'Bấm vào đây',
            '<w:rStyle w:val="a"/>',
          ),
        ],
        { 'P1.1': 'An' },
      );
      expect(markup).toContain('<w:sdtContent><w:r><w:rPr><w:b/></w:rPr><w:t>An</w:t>');
    });

    // The settings name the data source, and the relationship beside them holds its path. Removing
    // one without the other would leave the path in the file or a reference that leads nowhere.
    it('says no word of the list that a letter was merged from', () => {
      const relationships = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
      const source = `<Relationships><Relationship Id="d" Type="${relationships}/mailMergeSource" Target="file:///khach.xlsx" TargetMode="External"/></Relationships>`;
      const letter = docxOf(paragraph('x'), {
        settings: '<w:mailMerge><w:dataSource r:id="d"/></w:mailMerge><w:zoom/>',
        parts: { 'word/_rels/settings.xml.rels': source },
      });
      // No values are given, so this cleaning does not depend on anything being filled.
      const archive = OfficeArchive.open(fillWordMarked(letter, []).bytes);
      const parts = ['word/settings.xml', 'word/_rels/settings.xml.rels'].map((part) =>
        markupOf(archive.xml(part)),
      );
      // `w:zoom` follows the removed element and shows that the other settings survive.
      expect(parts.join('')).toMatch(/<w:zoom\/>/);
      // The type of the relationship contains the same word, so one pattern covers both parts.
      expect(parts.join('')).not.toMatch(/mailMerge/);
    });
  });

  // A whole day typed into the first blank takes over the blanks behind it, as the table above
  // shows for "5/3/1990". That must not happen when those have values of their own: here "5/3"
  // fills just its own blank.
  it('leaves the blanks of a day to their own values', () => {
    const values = ['5/3', '3', '1990'].map((value, index) => [field(`P1.${index + 1}`), value] as const);
    expect(fill('…/…/…', ...values.map(([field, value]): [Field, string] => [field, value]))[0]).toBe(
      '5/3/3/1990',
    );
    // The blanks P1.2 and P1.4 have no fields, so "8h30" and "5/3" absorb them together with the
    // "h" and the "/" between.
    expect(fill('…h…, ngày …/…', [field('P1.1'), '8h30'], [field('P1.3'), '5/3'])[0]).toBe('8h30, ngày 5/3');
  });

  // Places are counted in the form before anything is written. The value of "a" looks like a mark
  // and a blank; if it were read again, "B" would land in it and P1.2 would mean other dots.
  it('finds every place in the text as it was, whatever the values hold', () => {
    const split = `${run('{{a')}${run('}} ... ', '<w:b/>')}${run('{{b}} ___')}`;
    // The values come in another order than their places, and the marks answer in the order of the
    // values. The empty one keeps its dots and marks them.
    expect(
      fill(split, [field('P1.2'), 'cuối'], [mark('a'), '{{b}} .....'], [field('P1.1'), ''], [mark('b'), 'B']),
    ).toEqual(['{{b}} ..... ... B cuối', 'cuối', '{{b}} .....', '...', 'B']);
  });

  // Word replaces the result of a DATE field with the current day on opening, so a signed paper
  // would change its date. The field becomes plain text with the day of filling.
  it('makes text of the date fields, which Word would show another day in', () => {
    const character = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
    // The old result is split over two runs of different format, and both must give way to the one
    // new text.
    const dateField = (picture: string) =>
      `${character('begin')}<w:r><w:instrText>DATE \\@ "${picture}"</w:instrText></w:r>${character('separate')}${run('1/')}${run('2/2020', '<w:b/>')}${character('end')}`;
    const simple = `<w:fldSimple w:instr=" CREATEDATE ">${run('x')}</w:fldSimple><w:fldSimple w:instr="PAGE">${run('1')}</w:fldSimple>`;
    const line = `${run('Huế, ')}${dateField("'ngày' dd 'tháng' M 'năm' yyyy")}${run(' … ')}${simple}`;
    // The third argument is the day of filling, fixed here so that the result does not change with
    // the calendar. Months count from 0, so 2 is March.
    const { bytes, marks } = fillWordMarked(
      docxOf(paragraph(line)),
      [{ field: field('P1.1'), value: 'An' }],
      new Date(2026, 2, 5),
    );
    // "dd" pads the day to 05 and "M" leaves the month at 3. CREATEDATE has no picture and gets
    // 05/03/2026; the "1" right behind it is the page number, which stays a field. The mark of
    // "An" has to allow for the longer date in front of it.
    const text = 'Huế, ngày 05 tháng 3 năm 2026 An 05/03/20261';
    expect([textsOf(bytes)[0], text.slice(marks[0]!.start, marks[0]!.end)]).toEqual([text, 'An']);
    // The single "instr" left is the attribute of the PAGE field.
    expect(markupOf(openDocument(bytes).body).match(/instr\w*|fldChar/g)).toEqual(['instr']);
  });

  // Formulas are not worked out again: "150" stays whatever is filled in above it. The warning is
  // for that case, so an untouched file gives none.
  it('tells that the formulas in its tables keep their results, unless nothing was filled in', () => {
    const sum = docxOf(
      paragraph(`${run('…… ')}<w:fldSimple w:instr=" =SUM(ABOVE)">${run('150')}</w:fldSimple>`),
    );
    const warningsOf = (items: Parameters<typeof fillWordMarked>[1]) =>
      fillWordMarked(sum, items, new Date()).found.warnings;
    expect(warningsOf([{ field: field('P1.1'), value: 'An' }])).toEqual(['tableFormulas']);
    expect(warningsOf([])).toEqual([]);
  });

  it('fills marks around the body like those in it, and takes out the others, but no value that looks like one', () => {
    const header = `<w:hdr xmlns:w="w">${paragraph('Số: {{số}}/QĐ {{a}}')}</w:hdr>`;
    // The underscores inside "{{so__luong}}" count as a blank too, so the dots behind the mark are
    // P3.2.
    const template = docxOf(
      ['Gửi {{a}}, {{nơi nhận}}.', 'Họ tên:', '{{so__luong}} ....'].map((text) => paragraph(text)).join(''),
      { relations: [['h', 'header', 'header1.xml']], parts: { 'word/header1.xml': header } },
    );
    // The value "{{b}}" looks like a mark but was typed, so it must outlast the removal of
    // unfilled marks. The second field has its token in P1 but its cell is P2, where the value
    // goes behind the colon.
    const items = [
      { field: mark('a'), value: '{{b}}' },
      { field: { ...mark('nơi nhận'), cell: 'P2' }, value: 'An' },
      { field: field('P3.2'), value: '5' },
    ];
    const { bytes, found } = fillWordMarked(template, items);
    expect(textsOf(bytes)).toEqual(['Gửi {{b}}, .', 'Họ tên: An', ' 5']);
    // "nơi nhận" is listed although a field has that token, because its value went to P2 and the
    // mark in P1 was left without one. Names from the body come before those of the header.
    expect(found.unfilledMarks).toEqual(['nơi nhận', 'so__luong', 'số']);
    const [around] = listParagraphs(OfficeArchive.open(bytes).xml('word/header1.xml')!);
    expect(paragraphText(around!)).toBe('Số: /QĐ {{b}}');
  });

  // The alignment has to stand between `w:ind` and `w:rPr`, as the schema orders the properties of
  // a paragraph. The comment in the styles would reveal a part that was parsed and written anew.
  it('aligns the paragraph of a blank and leaves the other parts byte for byte', () => {
    const template = docxOf(paragraph('...', '<w:ind/><w:rPr/>'), { styles: '<!-- kept -->' });
    const { bytes, marks } = fillWordMarked(template, [
      { field: field('P1.1', { align: 'center' }), value: 'x' },
    ]);
    // Paragraphs count from 1 but characters from 0, and `end` lies behind the last character of
    // the value.
    expect(marks).toEqual([{ key: 'P1.1:0', paragraph: 1, start: 0, end: 1 }]);
    expect(markupOf(openDocument(bytes).body)).toContain('<w:ind/><w:jc w:val="center"/><w:rPr/>');
    const [before, after] = [template, bytes].map((file) =>
      OfficeArchive.open(file).bytes('word/styles.xml'),
    );
    expect(after).toEqual(before);
  });

  // A form may have changed since its fields were set up. Filling then stops with the field, its
  // cell and the reason, instead of returning a paper that lacks a value.
  it('fails on a place that is gone', () => {
    expect(() => fill('text', [mark('x'), '1'])).toThrow(
      expect.objectContaining({
        code: 'TEMPLATE_CELL',
        details: { fieldId: 'x', cell: 'P1', reason: 'placeholder' },
      }),
    );
  });
});

it('leaves the words behind a value to the other fields of its line', () => {
  const line = 'Bà: Hoa, CCCD số: 042, ở: Huế';
  const [first, other] = ['', 'CCCD số:'].map((token) =>
    field('P1', { id: token, placement: 'colon', token }),
  );
  // Two fields on one line do not overlap as long as they have different labels.
  expect(checkWordFields(docxOf(paragraph(line)), [first!, other!])).toEqual({});
  // With both fields given, the first value ends before the label of the second. The empty one
  // removes "042", and ", ở: Huế" stays though no field asks for it.
  expect(fill(line, [first!, 'Sen'], [other!, ''])[0]).toBe('Bà: Sen, CCCD số: , ở: Huế');
  // Without the second field, the value takes the rest of the line.
  expect(fill(line, [first!, 'Sen'])[0]).toBe('Bà: Sen');
  // A blank with a field of its own also sets a limit, so "tuổi" and the spaces before it are
  // kept.
  expect(fill('Bà: Hoa    tuổi …………', [first!, 'Sen'], [field('P1.1'), ''])[0]).toBe('Bà: Sen    tuổi …………');
});

it('tells beforehand which fields cannot be filled', () => {
  const fields = [
    ...['P1.1', 'P1', 'P1.2', 'P0', 'P2', 'A1', ''].map((cell) => field(cell)),
    mark('x'),
    mark('y'),
  ];
  // The answer is keyed by id and leaves out fields that can be filled. P1 would replace the
  // paragraph in which P1.1 has its blank, so the two overlap and P1 is the one reported. P1.2 and
  // P2 lie beyond the single blank and paragraph, P0 is no address as counting starts at 1, and A1
  // is not one of a Word file. The field with an empty cell is not reported.
  expect(checkWordFields(docxOf(paragraph('a ... {{x}}')), fields)).toEqual({
    P1: 'overlap',
    'P1.2': 'address',
    P0: 'address',
    P2: 'address',
    A1: 'address',
    y: 'placeholder',
  });
});
