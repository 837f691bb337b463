/*
 * Checks that the figures, dates and codes people type into a form still calculate and look right
 * in the document made from it. Each case describes a workbook, its fields, what is entered and
 * what must be shown. `fileForm` takes it the whole way: build the file, import it, set the
 * fields, generate the document and read its first sheet back. The table covers forms that must
 * work, and the last test a list that must be refused.
 */
import { parseCell } from '@qor/core/cells';
import { DEFAULT_TIME } from '@qor/core/moments';
import type { FieldValues, TemplateField } from '@qor/core/template-fields';
import { type TestCells, workbookOf } from '@qor/office/xlsx/calculation/test-workbook';
import type { Sheet } from '@qor/office/xlsx/sheet';
import { Workbook } from '@qor/office/xlsx/workbook';
import { expect, test } from 'vitest';
import { field, openTestTemplates } from './test-templates';

/** A small form of an accountant, filled as its user would. Everything is named by its cell. */
interface Form {
  /**
   * A text with '{{…}}' gives a field on import, and a leading '=' makes a formula. In the first
   * case 3 in A2 and 412.000 in B2 make C2 1236000, and SUM(B2:C2) adds B2 again for 1648000.
   */
  cells: TestCells;
  /** The number formats of cells that have one; those that hold nothing are drawn empty. */
  formats?: Record<string, string>;
  /** The cells that were clicked, and what was set for fields that the marks of the file gave. */
  fields?: Record<string, Partial<TemplateField>>;
  /**
   * Typed as people write here, with points for thousands and a comma for decimals, while `shows`
   * has it the other way round. In the case of money, 0,35 and 2.500.000 and 412.000 and 1,5 add
   * up to 2912001.85. A cell named here needs a field, from a mark or from `fields`. For a list
   * this is the first line.
   */
  entered: Record<string, string>;
  /** The further lines of a list. */
  lines?: Record<string, string>[];
  /** What the filed document shows. */
  shows: Record<string, string>;
}

/**
 * Asks for hours and minutes alone. From 07:00 to 11:00 is a sixth of a day, so the formula has to
 * multiply by 24 to get 4.
 */
const CLOCK = { type: 'dateTime', time: { ...DEFAULT_TIME, parts: ['hour', 'minute'] } } as const;

function fileOf({ cells, formats = {} }: Form): Uint8Array<ArrayBuffer> {
  const workbook = workbookOf({ Phiếu: cells });
  const [sheet] = workbook.sheets;
  // A format may name a cell that `cells` lacks, which is how an empty line of a list gets drawn.
  // With A3 and B3 drawn, a list of three lines fills rows 2 and 3 and needs one new row: 'Cộng'
  // moves from A4 to A5, and its sum takes in all three lines, 750000.5.
  for (const [cell, code] of Object.entries(formats)) {
    sheet!.setStyle(parseCell(cell)!, workbook.styles.withNumberFormat(0, code));
  }
  // Number formats stand in the styles part and not in the sheet, so that part is marked as
  // changed before saving.
  workbook.archive.markChanged(workbook.stylesPart);
  return new Uint8Array(workbook.save());
}

/**
 * Marks have their fields from the import already, so settings for such a cell are laid over that
 * field. Settings for another cell make a new one: in the case of figures typed into texts, B3 has
 * a mark, while B2, B4 and B6 are added.
 */
function fieldsOf({ fields: settings = {} }: Form, marked: readonly TemplateField[]): TemplateField[] {
  // Without this filter a cell with both a mark and settings would get two fields.
  const clicked = Object.entries(settings).filter(([cell]) => !marked.some((mark) => mark.cell === cell));
  return [
    ...marked.map((mark) => ({ ...mark, ...settings[mark.cell] })),
    ...clicked.map(([cell, properties]) => field(cell, properties)),
  ];
}

// The same text can count differently, depending on the format of its cell and the formulas that
// read it. Among the rates, 8% is 0.08 in B1*B2 but 8 in B1*B3/100, and both give 80000 of
// 1000000. In B5+B1/100 the division belongs to the other cell, so 5% stays 0.05 and the result is
// 10000.05. Codes such as 0012 keep their zeros where formulas copy or join them, yet 1.500,5 in a
// text cell still makes 3001 when multiplied by 2.
test.each<[string, Form]>([
  [
    'marks alone in their cells',
    {
      cells: { A2: '{{so_luong}}', B2: '{{don_gia}}', C2: '=A2*B2', C3: '=SUM(B2:C2)' },
      formats: { B2: '#,##0', C2: '#,##0" đ"' },
      entered: { A2: '3', B2: '412.000' },
      shows: { B2: '412,000', C2: '1,236,000 đ', C3: '1648000' },
    },
  ],
  [
    'meters, one of which stands in the form as a text',
    {
      cells: { B3: '12.100', C3: '{{Chỉ số mới}}', D3: '=C3-B3', D4: '=TRIM(C3)-TRIM(B3)' },
      entered: { C3: '12.250' },
      shows: { D3: '150', D4: '150' },
    },
  ],
  [
    'a list, some of whose lines are drawn',
    {
      cells: { A2: '{{hang}}', B2: '{{don_gia}}', A4: 'Cộng', B4: '=SUM(B2:B3)' },
      formats: { A3: 'General', B3: 'General' },
      fields: { A2: { isRepeated: true }, B2: { isRepeated: true } },
      entered: { A2: 'Mực', B2: '500.000' },
      lines: [
        { A2: 'Giấy', B2: '250.000' },
        { A2: 'Bút', B2: '0,5' },
      ],
      shows: { A4: 'Bút', B4: '0.5', A5: 'Cộng', B5: '750000.5' },
    },
  ],
  [
    'a list whose marks were copied down, one of them twice in each line',
    {
      cells: {
        ...{ A1: 'Hàng', B1: 'Yêu cầu', C1: 'Thực xuất', D1: 'Đơn giá' },
        ...{ A2: '{{Hàng}}', B2: '{{SL}} cái', C2: '{{SL}}', D2: '{{Đơn giá}}', E2: '=C2*D2' },
        ...{ A3: '{{Hàng}}', B3: '{{SL}} cái', C3: '{{SL}}', D3: '{{Đơn giá}}', E3: '=C3*D3' },
        ...{ A4: '{{Hàng}}', B4: '{{SL}} cái', C4: '{{SL}}', D4: '{{Đơn giá}}', E4: '=C4*D4' },
        E5: '=SUM(E2:E4)',
      },
      entered: { A2: 'Gạo', B2: '10', D2: '18.000' },
      lines: [{ A2: 'Đường', B2: '3', D2: '25.500' }],
      shows: { A3: 'Đường', B3: '3 cái', C3: '3', A4: '', B4: '', E5: '256500' },
    },
  ],
  [
    'a mark that stands again in the line of a list, and fields that have got other names',
    {
      cells: {
        ...{ A1: '{{Công ty}}', E1: 'Số: {{Số}}', A2: '{{Hàng}}', B2: '{{SL}}', C2: '{{SL}}', D2: '{{Số}}' },
        ...{ A4: 'Cộng', C4: '=SUM(C2:C3)', A5: 'Bên mua: {{Công ty}}' },
      },
      formats: { A3: 'General', B3: 'General', C3: 'General', D3: 'General' },
      fields: {
        A1: { label: 'Bên A' },
        A2: { isRepeated: true },
        B2: { isRepeated: true, label: 'Số lượng' },
        D2: { isRepeated: true },
      },
      entered: { A1: 'An Bình', A2: 'Gạo', B2: '10', D2: 'HD1' },
      lines: [{ A2: 'Đường', B2: '3', D2: 'HD2' }],
      shows: { C3: '3', D2: 'HD1', D3: 'HD2', C4: '13', A5: 'Bên mua: An Bình' },
    },
  ],
  [
    'money in cells of every kind',
    {
      cells: {
        B2: '{{don_gia_a}}',
        B3: '{{don_gia_b}}',
        B4: '{{don_gia_c}}',
        B5: '{{don_gia_d}}',
        B6: '=SUM(B2:B5)',
      },
      formats: { B3: '@', B4: 'dd/mm/yyyy', B5: '#,##0.00 "$"' },
      entered: { B2: '0,35', B3: '2.500.000', B4: '412.000', B5: '1,5' },
      shows: { B2: '0.35', B3: '2,500,000', B4: '412,000', B5: '1.50 $', B6: '2912001.85' },
    },
  ],
  [
    'figures that were typed into texts',
    {
      cells: { B3: '{{luong}}', B5: '=SUM(B2:B3)*B4', B6: 'x', B7: '=VND(B6)' },
      formats: { B2: '#,##0', B3: '#,##0', B4: '0%', B5: '#,##0' },
      fields: { B2: {}, B4: { type: 'choice', options: ['8%', '10%'] }, B6: {} },
      entered: { B2: '8500000', B3: '730.000', B4: '10%', B6: '923.000' },
      shows: {
        ...{ B2: '8,500,000', B3: '730,000', B4: '10%', B5: '923,000', B6: '923,000' },
        B7: 'Chín trăm hai mươi ba nghìn đồng chẵn.',
      },
    },
  ],
  [
    'figures in cells without a format, whatever the road on which formulas read them',
    {
      cells: {
        ...{ C2: '=B2', C3: '=SUM(C2)*B3', C4: '=IF(B4="","",B4*2)', C5: '=B6-B5+1', C6: '=(B8-B7)*24' },
        ...{ C7: '=LOOKUP(B9,{0,5,8},{"Yếu","Khá","Giỏi"})', C8: '=B5', C9: '=SUM(B10:B11)' },
      },
      fields: Object.fromEntries(Array.from({ length: 10 }, (_, row) => [`B${row + 2}`, {}])),
      entered: {
        ...{
          B2: '1.500.000',
          B3: '8,5%',
          B4: '05',
          B5: '5/3/2026',
          B6: '07-03-2026',
          B7: '7h30',
          B8: '17g30',
        },
        ...{ B9: '8,5', B10: '(200.000)', B11: '500.000 đ' },
      },
      shows: {
        ...{ B2: '1,500,000', C2: '1,500,000', B3: '8.5%', C3: '127500', B4: '05', C4: '10' },
        ...{
          B5: '05/03/2026',
          C5: '3',
          C6: '10',
          B9: '8.5',
          C8: '05/03/2026',
          C9: '300000',
          B11: '500,000 đ',
        },
      },
    },
  ],
  [
    'figures in cells for texts, where formulas calculate with them',
    {
      cells: { D2: '=B2*C2', D3: '=B3*C3', D4: '=B4&C4' },
      formats: { B2: '@', B3: '@', B4: '@', C2: '@', C3: '@', C4: '@' },
      fields: { B2: {}, B3: {}, B4: {}, C2: {}, C3: {}, C4: {} },
      entered: { B2: '3', C2: '450.000', B3: '2', C3: '1.500,5', B4: '0012', C4: '1.024' },
      shows: { C2: '450.000', D2: '1350000', C3: '1,500.5', D3: '3001', D4: '00121.024' },
    },
  ],
  [
    'rates, which some formulas divide by 100 themselves',
    {
      cells: {
        ...{ C1: '=B1*B2', C2: '=ROUND(B1*B3/100,0)', C3: '=B1*(1+B4/100)', C4: '=B5+B1/100' },
        C6: '=B1*(100-B6)/100',
      },
      fields: { B1: {}, B2: {}, B3: {}, B4: { type: 'number' }, B5: {}, B6: {} },
      entered: { B1: '1.000.000', B2: '8%', B3: '8%', B4: '7,5%', B5: '5%', B6: '10%' },
      shows: {
        ...{ B2: '8%', C1: '80000', B3: '8%', C2: '80000', B4: '7.5%', C3: '1075000', B5: '5%' },
        ...{ C4: '10000.05', C6: '900000' },
      },
    },
  ],
  [
    'whole hours, and quantities with their units',
    {
      cells: { C2: '=(B3-B2)*24', C4: '=SUM(B4:B5)*B6', B7: '=B8' },
      formats: { B5: '#,##0' },
      fields: { B2: {}, B3: {}, B4: {}, B5: {}, B6: {}, B8: {} },
      entered: { B2: '7h30', B3: '17h', B4: '05 cái', B5: '2,5 kg', B6: '8h', B8: '3 phòng' },
      shows: { B3: '17:00', C2: '9.5', B4: '05 cái', B5: '2.5 kg', B6: '8h', C4: '60', B7: '3 phòng' },
    },
  ],
  [
    'the amounts of a list, some of which were typed without points',
    {
      cells: { B3: '=SUM(B2:B2)', B5: '=B4-1' },
      fields: { B2: { isRepeated: true }, B4: {} },
      entered: { B2: '350000', B4: '2026' },
      lines: [{ B2: '4.500' }, { B2: '500' }],
      shows: { B2: '350,000', B3: '4,500', B4: '500', B5: '355000', B6: '2026', B7: '2025' },
    },
  ],
  [
    'names that a formula finds, whatever keyboard they were typed on',
    {
      cells: { C2: '=COUNTIF(B2:B3,"Ăn uống")' },
      fields: { B2: {}, B3: {} },
      entered: { B2: 'Ăn uống'.normalize('NFD'), B3: 'Ăn uống ' },
      shows: { C2: '2' },
    },
  ],
  [
    'codes in cells without a format, which formulas copy, join or look up among texts',
    {
      cells: {
        ...{ A2: '1001', A3: '1002', B2: 5000, B3: 7000, D2: '=VLOOKUP(C2,A2:B3,2,0)', D3: '="Số "&C3' },
        ...{ D4: '=C4', D5: '=C5', D6: '=C6', D7: '=LEFT(C7,4)', D8: '=C8', D9: '=COUNTIF(C9:C10,"0,5")' },
      },
      fields: { C2: {}, C3: {}, C4: {}, C5: {}, C6: {}, C7: {}, C8: {}, C9: {} },
      entered: {
        ...{ C2: '1002', C3: '1.024', C4: '0012', C5: '190367256720', C6: '12/5', C7: '2026.03' },
        ...{ C8: '+84 912 345 678', C9: '0,5' },
      },
      shows: {
        ...{ D2: '7000', D3: 'Số 1.024', D4: '0012', D5: '190367256720', D6: '12/5', D7: '2026' },
        ...{ D8: '+84 912 345 678', D9: '1' },
      },
    },
  ],
  [
    'amounts and quantities that are none',
    {
      cells: {
        B2: '{{so_tien}}',
        B3: 'Số: {{so_luong}}',
        B4: '{{so_luong_b}}',
        B5: '=B4*100',
        B6: '{{gia}}',
        B7: 'Dài {{quantity}} m',
      },
      formats: { B6: '0%' },
      entered: { B2: '0012345', B3: '05', B4: '10%', B6: '8', B7: '1.200' },
      shows: { B2: '0012345', B3: 'Số: 05', B4: '10%', B5: '10', B6: '8%', B7: 'Dài 1.200 m' },
    },
  ],
  [
    'days and hours as people write them',
    {
      cells: { C2: '=B2+1' },
      formats: {
        ...{ B2: 'dd/mm/yyyy', B3: 'dd/mm/yyyy', B4: 'h:mm', B5: 'h:mm', B6: 'mm/yyyy', C2: 'd/m/yyyy' },
        ...{ B7: '"Hà Nội, ngày "dd" tháng "mm" năm "yyyy', B8: '"Huế, ngày "d/m/yyyy', B9: 'dd/mm/yyyy' },
      },
      fields: {
        ...{ B2: {}, B3: {}, B4: {}, B5: {}, B6: {}, B8: {}, B9: {} },
        B7: { type: 'dateTime', time: { ...DEFAULT_TIME, dateStyle: 'words' } },
      },
      entered: {
        ...{ B2: '05-03-2026', B3: '5.3.26', B4: '7h', B5: '5 giờ 15 chiều', B6: '3/2026' },
        ...{ B7: '2026-03-05', B8: '5/3/2026', B9: '31/04/2026' },
      },
      shows: {
        ...{ B2: '05/03/2026', C2: '6/3/2026', B3: '05/03/2026', B4: '7:00', B5: '17:15', B6: '03/2026' },
        ...{ B7: 'Hà Nội, ngày 05 tháng 03 năm 2026', B8: 'Huế, ngày 5/3/2026', B9: '31/04/2026' },
      },
    },
  ],
  [
    'texts with the sign or the look that their cells lack',
    {
      cells: { B4: '=SUM(B2:B3)*C2', D3: '=D2+1', F2: '=(E3-E2)*24' },
      formats: {
        ...{ B2: '#,##0', B3: '#,##0', C2: '0%', D2: 'd/m/yy;@', D3: 'dd/mm/yyyy' },
        ...{ E2: 'hh:mm', E3: 'hh:mm' },
      },
      fields: { B2: {}, B3: {}, C2: {}, D2: {}, E2: {}, E3: {} },
      entered: { B2: '500.000 đ', B3: '(200.000)', C2: '10', D2: '5/3/2026', E2: '7:30 AM', E3: '17h30' },
      shows: { B4: '30000', C2: '10%', D2: '05/03/2026', D3: '06/03/2026', E3: '17:30', F2: '10' },
    },
  ],
  [
    'days and hours that were typed into texts',
    {
      cells: { B3: '=MAX(B2)+30', B5: '=MAX($B$4)+1', C5: '=SUM(C2:C4)' },
      formats: {
        ...{ B2: 'dd/mm/yyyy', B3: 'dd/mm/yyyy', B4: 'mm/yyyy', B5: 'd/m' },
        ...{ C2: 'h:mm', C3: 'h:mm', C4: 'h:mm', C5: '[h]:mm' },
      },
      fields: { B2: {}, B4: {}, C2: {}, C3: {}, C4: {} },
      entered: { B2: '5/3/2026', B4: '01/04/2026', C2: '07:30', C3: '3:45', C4: 'nghỉ' },
      shows: {
        ...{ B2: '05/03/2026', B3: '04/04/2026', B4: '04/2026', B5: '2/4' },
        ...{ C2: '7:30', C4: 'nghỉ', C5: '11:15' },
      },
    },
  ],
  [
    'both copies of a receipt',
    {
      cells: {
        ...{ B2: '{{so_tien}}', B3: '=VND(B2)', B4: '{{ngay_thu}}', B5: 'Thu: {{so_luong}}' },
        ...{ B12: '{{so_tien}}', B13: '=VND(B12)', B14: '{{ngay_thu}}', B15: 'Thu: {{so_luong}}' },
        B16: '=B14-B4+SUM(B12)',
      },
      formats: { B12: '#,##0" đ"' },
      entered: { B2: '250.000', B4: '2026-03-05', B5: '1200' },
      shows: {
        ...{ B3: 'Hai trăm năm mươi nghìn đồng chẵn.', B13: 'Hai trăm năm mươi nghìn đồng chẵn.' },
        ...{ B12: '250,000 đ', B14: '05/03/2026', B15: 'Thu: 1200', B16: '250000' },
      },
    },
  ],
  [
    'codes, which stay as they were typed',
    {
      cells: {},
      formats: { B3: '#,##0', B4: '0', B5: '#,##0', B6: '#,##0', B7: '#,##0' },
      fields: { B2: {}, B3: {}, B4: {}, B5: {}, B6: {}, B7: { type: 'multiline' } },
      entered: {
        ...{ B2: '8500000', B3: '0012', B4: '0312345678', B5: '190367256720191', B6: '+84 912 345 678' },
        B7: '100\n200',
      },
      shows: {
        ...{ B2: '8500000', B3: '0012', B4: '0312345678', B5: '190367256720191', B6: '+84 912 345 678' },
        B7: '100\n200',
      },
    },
  ],
  [
    'percentages and hours',
    {
      cells: { B2: '{{vao}}', C2: '{{ra}}', D2: '=(C2-B2)*24', B3: 2000, C3: '{{giam}}', D3: '=B3*C3' },
      formats: { C3: '0%' },
      fields: { B2: CLOCK, C2: CLOCK, C3: { type: 'number' } },
      entered: { B2: '07:00', C2: '11:00', C3: '10%' },
      shows: { B2: '07:00', D2: '4', C3: '10%', D3: '200' },
    },
  ],
  [
    'a daily rate beside the clicked cells of a list',
    {
      cells: { B1: 2000, C4: 200_000, D4: '=B4*C4+$B$1', D5: '=SUM(D4)' },
      fields: { A4: { isRepeated: true }, B4: { type: 'number', isRepeated: true } },
      entered: { A4: 'An', B4: '2' },
      lines: [
        { A4: 'Bình', B4: '3' },
        { A4: 'Chi', B4: '0,5' },
      ],
      shows: { C6: '200000', D6: '102000', D7: '1106000' },
    },
  ],
  [
    'a cash book with more lines than are drawn, and a count beside it',
    {
      cells: {
        ...{ C1: 1000, C3: '=$C$1+B3', C4: '=C3+B4', D3: '=B3/SUM($B$3:$B$4)', D4: '=B4/SUM($B$3:$B$4)' },
        ...{ C5: '=C4', F3: '=COUNT(B3:B4)', F4: '=F3*C1' },
      },
      fields: { B3: { type: 'number', isRepeated: true } },
      entered: { B3: '500' },
      lines: [{ B3: '-100' }, { B3: '600' }],
      shows: {
        ...{ C3: '1500', C4: '1400', C5: '2000', C6: '2000', D3: '0.5', D4: '-0.1', D5: '0.6' },
        ...{ F3: '3', F4: '3000', F5: '' },
      },
    },
  ],
  [
    'a list with words around its marks',
    {
      cells: { A2: 'Ca {{ca}} giờ', B2: '{{tien}}', B3: '=SUM(B2:B2)' },
      fields: { A2: { isRepeated: true }, B2: { type: 'money', isRepeated: true } },
      entered: { A2: '13', B2: '50.000' },
      lines: [{ A2: '17', B2: '70.000' }],
      shows: { A2: 'Ca 13 giờ', A3: 'Ca 17 giờ', B3: '70,000', B4: '120000' },
    },
  ],
])('what is filed adds up: %s', async (_, form) => {
  const sheet = await fileForm(form);
  // Cells are named by where they stand in the finished document, below any rows that a list has
  // added. The daily rate has its total in D5 of the form, but three lines push it to D7: 402000,
  // 602000 and 102000 make 1106000. What is read is the text as displayed, so number formats are
  // tested too.
  const shown = Object.keys(form.shows).map((cell) => [cell, sheet.displayText(parseCell(cell)!)]);
  // Compared as one object, so that a failure shows all the wrong cells of a form at once. Cells
  // that `shows` doesn't name go unchecked.
  expect(Object.fromEntries(shown)).toEqual(form.shows);
});

// The formula in C4 refers to B1 without dollar signs. Copied one row down it would read B2, which
// is empty, instead of the rate. The daily rate in the table has $B$1 and can grow.
test('a list grows only when each of its lines will be in the total', async () => {
  const form: Form = {
    cells: { B1: 2000, C4: '=B4*B1', C5: '=SUM(C4:C4)' },
    fields: { B4: { type: 'number', isRepeated: true } },
    entered: { B4: '1' },
    shows: {},
  };
  // One line fits the row that is there: 1 times 2000, and nothing has to be copied.
  expect((await fileForm(form)).displayText(parseCell('C5')!)).toBe('2000');
  // A second line would need a copy of C4, so the document is refused with the name of that cell
  // rather than filed with a wrong total.
  await expect(fileForm({ ...form, lines: [{ B4: '7' }] })).rejects.toMatchObject({
    code: 'TEMPLATE_CELL',
    details: { cell: 'C4', reason: 'listFormula' },
  });
});

/** From its import to the sheet of the document. */
async function fileForm(form: Form): Promise<Sheet> {
  const { templates, add, fileStore } = openTestTemplates();
  // The fields that come back are those that the import made from marks; a form without marks
  // gives none.
  const { id, fields: marked } = await add(fileOf(form));
  const fields = fieldsOf(form, marked);
  // Has to come before generating, as the values below are filed under the ids of these fields.
  templates.update({ id, fields });
  // Turns cells into field ids, for the first line and for further ones alike. A cell without a
  // field throws here, which points to a mistake in the case itself.
  const valuesOf = (entered: Record<string, string>): FieldValues =>
    Object.fromEntries(
      Object.entries(entered).map(([cell, value]) => [
        fields.find((filled) => filled.cell === cell)!.id,
        value,
      ]),
    );
  // The further lines go in apart from the first. In the cash book 500 is entered and -100 and 600
  // follow, one more than is drawn: the count beside the list becomes 3, and the balance runs
  // 1500, 1400, 2000 from the 1000 in C1.
  const { fileId } = await templates.generate({
    ...{ id, title: 'Phiếu', documentDate: '2026-03-05' },
    values: valuesOf(form.entered),
    extraRows: (form.lines ?? []).map(valuesOf),
  });

  // Opened from the stored bytes, so that the check sees what was really written to the file.
  return Workbook.open(await fileStore.read(fileId)).sheets[0]!;
}
