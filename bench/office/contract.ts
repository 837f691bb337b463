import { cell, docxOf, paragraph, row, table, run as text } from '@qor/office/docx/test-file';

const FONT = process.platform === 'linux' ? 'Liberation Serif' : 'Times New Roman';
const STYLES = `<w:docDefaults>
  <w:rPrDefault><w:rPr><w:rFonts w:ascii="${FONT}"/><w:sz w:val="26"/></w:rPr></w:rPrDefault>
  <w:pPrDefault><w:pPr><w:spacing w:after="120" w:line="276"/></w:pPr></w:pPrDefault></w:docDefaults>`;
const CLAUSE =
  'Hai bên thống nhất rằng các chứng từ kế toán, hóa đơn giá trị gia tăng, bảng lương và tờ khai thuế của kỳ ' +
  'trước được bàn giao chậm nhất vào ngày 05 hằng tháng; mọi sửa đổi phải được lập thành văn bản. ';
const LINES = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map(
  (side) => `<w:${side} w:val="single"/>`,
);
const FOOTER = '<w:ftr><w:p><w:fldSimple w:instr="PAGE"/><w:fldSimple w:instr="NUMPAGES"/></w:p></w:ftr>';

function payments(count: number): string {
  const payment = (index: number) =>
    row([cell(String(index + 1)), cell('Tạm ứng'), cell('Khi ký hợp đồng'), cell('……… đồng')]);
  const rows = Array.from({ length: count }, (_, index) => payment(index));
  return table([900, 2700, 2700, 2700], rows, `<w:tblBorders>${LINES.join('')}</w:tblBorders>`);
}

/** A Word file of nothing but a table of so many rows. */
export function paymentList(rows: number): Uint8Array {
  return docxOf(payments(rows), { styles: STYLES });
}

/** One full page: a heading, blanks with leaders, justified clauses and a table. */
function article(number: number): string {
  const blank = paragraph(
    `${text('Đại diện: ')}<w:r><w:tab/></w:r>`,
    '<w:tabs><w:tab w:val="right" w:leader="dot" w:pos="9000"/></w:tabs>',
  );
  const clause = paragraph(text(`${number}. `, '<w:b/>') + text(CLAUSE.repeat(2)), '<w:jc w:val="both"/>');
  return [
    paragraph(text(`Điều ${number}`, '<w:b/>'), '<w:pageBreakBefore/>'),
    blank.repeat(2),
    clause.repeat(5),
    payments(4),
  ].join('');
}

/** A Word file of so many pages. Its footer shows the number of pages, so it takes both passes. */
export function contract(pages: number): Uint8Array {
  const body = Array.from({ length: pages }, (_, index) => article(index + 1)).join('');
  return docxOf(`${body}<w:sectPr><w:footerReference r:id="footer"/></w:sectPr>`, {
    styles: STYLES,
    relations: [['footer', 'footer', 'footer.xml']],
    parts: { 'word/footer.xml': FOOTER },
  });
}
