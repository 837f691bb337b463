/*
 * Drives ReportTemplateService from the outside, on workbooks built in memory: a workbook is
 * added, its suggested fields are read back through the design, and the filled bytes are opened
 * again to compare their cells. The tests get their service from `open`, together with the helpers
 * of the test office and the id, file and values that later calls need. The first tests follow
 * values into cells and the warnings about texts of an earlier period. The later ones follow
 * drafts, undo, versions, replaced files and removal, where the order of the calls matters.
 * Headings and labels are Vietnamese because the suggestions and the warnings are found by reading
 * them.
 */
import { randomUUID } from 'node:crypto';
import type { ReportField } from '@qor/core/report-files';
import { createFontMetrics } from '@qor/office/font-metrics';
import type { TestCells } from '@qor/office/xlsx/calculation/test-workbook';
import { Sheet } from '@qor/office/xlsx/sheet';
import { contentsOf } from '@qor/office/xlsx/test-file';
import { Workbook } from '@qor/office/xlsx/workbook';
import { expect, it, onTestFinished, vi } from 'vitest';
import { ReportTemplateService } from './report-template-service';
import { openTestTemplates, workbook } from './test-templates';

/**
 * Row 4 is left empty, between the headings and the total: the column fields land there. C5 sums
 * that single row, so a fill with two rows has to widen the range and push the total down to C6.
 */
const REPORT = { A1: 'Phòng ban:', A3: 'STT', B3: 'Công việc', C3: 'Số ngày trễ', C5: '=SUM(C4:C4)' };

/**
 * The values come from the design after adding, not from the input, so each test starts from what
 * was really stored. `office` is also the second argument of `add`, which takes the workspace id
 * from it.
 */
async function open(sheets: Record<string, TestCells> = { Tuần: REPORT }) {
  const office = openTestTemplates();
  const service = new ReportTemplateService({ ...office, metrics: () => createFontMetrics(() => null) });
  const added = await service.add(office.chosen('Báo cáo tuần.xlsx', workbook(sheets)), office);
  const { id, name, config, fileId } = await service.design(added);
  return { ...office, service, added, id, fileId, values: { name, config } };
}

const places = (fields: readonly ReportField[]) => fields.map(({ cell, source }) => `${cell} ${source}`);
/**
 * Looks at the first sheet only, so a list on a later sheet has to be checked in another way.
 */
const cellsOf = (bytes: Uint8Array) => contentsOf(Workbook.open(bytes).sheets[0]!);
/**
 * Below row 2 means that the new row becomes row 3: "STT" goes from A3 to A4 and a field from A4
 * to A5, while A1 stays where it is.
 */
const insertRow = { sheet: 'Tuần', edit: { kind: 'insertRows', row: 2, count: 1, isAbove: false } } as const;

it('finds the fields of a workbook, and writes a row for each piece of work', async () => {
  const { service, id, values } = await open();
  const { fields } = values.config;
  // The order is part of the check. The columns of the list come before the label, though A1
  // stands higher, and the test of edits counts on it: its first field is A4 and its last is A1.
  expect(places(fields)).toEqual([
    'A4 task.number',
    'B4 task.title',
    'C4 task.lateDays',
    'A1 report.department',
  ]);
  const rows = [2, 5].map((days, index) => ({
    'task.number': String(index + 1),
    'task.title': `Việc ${days}`,
    'task.lateDays': String(days),
  }));
  const { bytes: filled } = await service.fill({
    id,
    fields,
    values: { 'report.department': 'Kế toán' },
    rows,
  });
  // Two rows take the place of one, so the total moves from C5 to C6 and its range grows from
  // C4:C4 to C4:C5. The label in A1 keeps its own words before the value.
  expect(cellsOf(filled)).toMatchObject({
    A1: 'Phòng ban: Kế toán',
    B4: 'Việc 2',
    B5: 'Việc 5',
    C6: '=SUM(C4:C5)',
  });
});

// The unit of the heading decides first how time is written, then whether a formula reads the
// column. With "giờ", 25 minutes become 25 / 60 = 0.42. Without a unit, a plain sum needs minutes,
// 25 + 120 = 145. A formula that multiplies by 24 expects clock times: 145 minutes are 2.42 hours.
it.each<[heading: string, total: string, texts: string[]]>([
  ['Thời gian', '', ['25 phút', '2 giờ', '']],
  ['Thời gian', '=SUM(B2:B2)', ['25', '120', '145']],
  ['Thời gian thực hiện (giờ)', '=SUM(B2:B2)', ['0.42', '2', '2.42']],
  ['Thời gian thực hiện (phút)', '', ['25', '120', '']],
  ['Thời gian thực hiện (ngày)', '=SUM(B2:B2)', ['1', '4', '5']],
  ['Số ngày thực hiện', '', ['1', '4', '']],
  ['Số ngày mở', '', ['0', '4', '']],
  ['Thời gian', '=ROUND(SUM(B2:B2)*24,2)', ['00:25', '02:00', '2.42']],
])('writes the time of all work as "%s" and the total %s count it', async (heading, total, texts) => {
  const cells = { A1: 'Công việc', B1: heading, A3: 'Cộng', B3: total };
  const { service, id, values } = await open({ Tuần: cells });
  // Only the first piece of work has a day on which it was done. Headings about days taken count
  // that day, giving 0 + 1 = 1, and leave the second at 4. "Số ngày mở" keeps the plain 0.
  const rows = [
    {
      ...{ 'task.title': 'Kho', 'task.worked': '25 phút', 'task.workedMinutes': '25' },
      ...{ 'task.openDays': '0', 'task.done': '2026-12-03' },
    },
    { 'task.title': 'Lương', 'task.worked': '2 giờ', 'task.workedMinutes': '120', 'task.openDays': '4' },
  ];
  const { bytes: filled } = await service.fill({ id, fields: values.config.fields, values: {}, rows });
  const sheet = Workbook.open(filled).sheets[0]!;
  // The second line pushes the total from row 3 to row 4.
  expect([2, 3, 4].map((row) => sheet.displayText({ row, column: 2 }))).toEqual(texts);
});

it('names what the form still says of the month before, and changes no word of it', async () => {
  const title = 'BÁO CÁO THÁNG 11 NĂM 2026';
  // The lines of the month before are of two kinds. Rows 4 and 5 are filled in like a list and get
  // cleared, while row 6 has a number that breaks the sequence and no result, so it stays and is
  // named as an old line.
  const lines = {
    A4: 1,
    B4: 'Kho',
    C4: 'Xong',
    A5: 2,
    B5: 'Lương',
    C5: 'Xong',
    A6: 5,
    B6: 'Máy in hỏng',
    A8: 'Tổng cộng: 2 công việc',
  };
  // B9 has the figure for the words in A9, and the two are reported as one text. A10 follows
  // directly behind a typed sum and counts as one too. A12 stands apart from them and is not
  // reported.
  const total = { A9: 'Tổng số việc trong tháng:', B9: 2, A10: 'Tỷ lệ: 78%', A12: 'Số phòng: 3' };
  // "Tháng 10" has a list of work of its own, so its title is taken as rightly that of another
  // month. "Bìa" has no list and may be the cover of this report, so its quarter is named.
  const { service, id, values } = await open({
    Tuần: {
      A1: title,
      A2: 'Kỳ báo cáo: Tháng 11 - Ngày lập: 30/11/2026',
      A3: 'STT',
      B3: 'Công việc',
      C3: 'Kết quả',
      ...lines,
      ...total,
    },
    'Tháng 10': { A1: 'BÁO CÁO THÁNG 10 NĂM 2026', A3: 'Công việc', B3: 'Kết quả', A4: 'Kho', B4: 'Xong' },
    Bìa: { A1: 'Quý III năm 2026' },
  });
  // Only the period within A2 changes, "Tháng 11" to "Tháng 12". The day 30/11/2026 in the same
  // cell stays, and the whole text is therefore still reported, in its new wording.
  const shared = { sheet: 'Tuần', cell: 'A2', source: 'report.period', detail: '', keepsText: true } as const;
  // The title of the work says "tháng 11" as well, yet it causes no warning: in a cell that was
  // written, only the words around the value are judged.
  const content = {
    id,
    fields: [...values.config.fields, { id: randomUUID(), ...shared }],
    values: { 'report.from': '2026-12-01', 'report.to': '2026-12-31', 'report.period': 'Tháng 12' },
    rows: [{ 'task.title': 'Thuế tháng 11' }],
  };
  const { warnings, warningPlaces } = await service.render(content);
  expect(warnings).toEqual(['listClearedLines', 'listOldLines', 'otherPeriod']);
  expect(warningPlaces).toEqual({
    listClearedLines: ['Tuần: 4–5'],
    listOldLines: ['Tuần: 6'],
    otherPeriod: [
      title,
      'Kỳ báo cáo: Tháng 12 - Ngày lập: 30/11/2026',
      lines.A8,
      `${total.A9} ${total.B9}`,
      total.A10,
      'Quý III năm 2026',
    ],
  });
  const { bytes, found } = await service.fill(content);
  // Rendering and filling go through the same steps, so the warnings shown with the pages have to
  // be those that come with the file.
  expect(found).toEqual({ warnings, warningPlaces });
  // One new line replaces rows 4 and 5, so everything below moves up by one: B6 to B5 and A8 to
  // A7.
  expect(cellsOf(bytes)).toMatchObject({ A1: title, B5: lines.B6, A7: lines.A8 });
});

it('names the counts below a sum, and a filled sheet that is called after another month', async () => {
  const list = { A1: 'Công việc', B1: 'Kết quả', A2: 'Kho', B2: 'Xong' };
  // A6 has its figure within its own text and counts only because the sum above it, in A4, was
  // typed. A9 stands behind a sum that is a formula, and counts because its figure is in the cell
  // beside it.
  const counts = {
    ...{ A4: 'Tổng số công việc', B4: 41, A5: 'Số việc đã hoàn thành', B5: 36 },
    A6: 'Số nhiệm vụ quá hạn: 3',
    ...{ A8: 'Tổng số nhiệm vụ', B8: '=COUNTA(A2:A2)', A9: 'Đang làm', B9: 5 },
  };
  // Two sheets have the same list and neither is blank, and the later one is filled. Its name then
  // tells the wrong month. The names of the other sheets are not reported, as each month may have
  // its own.
  const { service, id, values } = await open({
    'Tháng 10': list,
    'Tháng 11': { ...list, ...counts },
    'Tháng 9': { A1: 'Chưa có' },
  });
  const { found } = await service.fill({
    id,
    fields: values.config.fields,
    values: { 'report.from': '2026-12-01', 'report.to': '2026-12-31' },
    rows: [{ 'task.title': 'Thuế' }],
  });
  // The texts come in the order of the cells. A8 is missing because its figure is a formula, which
  // follows the new lines by itself.
  expect(found.warningPlaces?.otherPeriod).toEqual([
    'Trang tính Tháng 11',
    'Tổng số công việc 41',
    'Số việc đã hoàn thành 36',
    counts.A6,
    'Đang làm 5',
  ]);
});

it('writes progress as numbers shown as per cent, which the formulas of the form go on counting', async () => {
  // These only work on real numbers: 100% is stored as 1 and 50% as 0.5. The average skips the
  // empty cell, 1.5 / 2 = 75%, whereas COUNTA counts all three titles, 1.5 / 3 = 50%.
  const totals = { B3: '=COUNTIF(B2:B2,"100%")', B4: '=AVERAGE(B2:B2)', B5: '=SUM(B2:B2)/COUNTA(A2:A2)' };
  const { service, id, values } = await open({ Tuần: { A1: 'Công việc', B1: '% hoàn thành', ...totals } });
  const rows = ['100%', '50%', ''].map((progress) => ({ 'task.title': 'In', 'task.progress': progress }));
  const { bytes: filled } = await service.fill({ id, fields: values.config.fields, values: {}, rows });
  const sheet = Workbook.open(filled).sheets[0]!;
  // Rows 2 to 4 are the lines of work, and the three totals have moved down by two, to rows 5 to
  // 7.
  const shown = [2, 3, 4, 5, 6, 7].map((row) => sheet.displayText({ row, column: 2 }));
  expect(shown).toEqual(['100%', '50%', '', '1', '75%', '50%']);
});

it.each<[string, TestCells, string[]]>([
  ['plain per cents', { B2: 0, B3: 75 }, ['100', '50']],
  ['rates', { B2: 1, B3: 0.5 }, ['100%', '50%']],
  ['no progress, above a count', { A6: 'Số việc', B6: 12 }, ['100%', '50%']],
])('writes progress like earlier lines that have %s', async (_, cells, shown) => {
  const { service, id, values } = await open({
    Tuần: { A1: 'Công việc', B1: '% hoàn thành', C1: 'Ghi chú', A2: 'Kho', A3: 'Lương', C2: 'Đủ', ...cells },
  });
  const rows = ['100%', '50%'].map((progress) => ({ 'task.title': 'In', 'task.progress': progress }));
  const { bytes } = await service.fill({ id, fields: values.config.fields, values: {}, rows });
  const sheet = Workbook.open(bytes).sheets[0]!;
  expect([2, 3].map((row) => sheet.displayText({ row, column: 2 }))).toEqual(shown);
});

// A value replaces a dotted gap, an earlier name or an earlier date, and otherwise follows the
// label after a space. The digits "20" before the dots belong to the gap, so the year does not
// become "202027". With an empty value the dots stay, to be filled in by hand.
it.each<[string, ReportField['source'], string, string]>([
  ['Họ và tên: ........', 'report.displayName', 'Trần Thị Ánh', 'Họ và tên: Trần Thị Ánh'],
  ['Họ và tên: Lê Văn Bình', 'report.displayName', 'Trần Thị Ánh', 'Họ và tên: Trần Thị Ánh'],
  [
    'Huế, ngày ..... tháng ..... năm 20....',
    'report.createdAt',
    '2027-01-04',
    'Huế, ngày 04 tháng 01 năm 2027',
  ],
  ['Báo cáo của', 'report.displayName', 'Trần Thị Ánh', 'Báo cáo của Trần Thị Ánh'],
  ['……', 'report.displayName', '', '……'],
  [
    'Ngày lập: 28/02/2026 - Kính gửi: Ban Giám đốc',
    'report.createdAt',
    '2026-03-31',
    'Ngày lập: 31/03/2026 - Kính gửi: Ban Giám đốc',
  ],
])('writes among the words of "%s"', async (text, source, value, expected) => {
  const { service, id } = await open({ Tuần: { A1: text } });
  const field = { id: randomUUID(), sheet: 'Tuần', cell: 'A1', source, detail: '', keepsText: true };
  const { bytes: filled } = await service.fill({
    id,
    fields: [field],
    values: { [source]: value },
    rows: [],
  });
  // An exact comparison, so a value that ended up in some other cell would fail as well.
  expect(cellsOf(filled)).toEqual({ A1: expected });
});

it('says the new month in place of the old one, and keeps the words around it', async () => {
  const { service, id } = await open({
    Tuần: { A1: 'BÁO CÁO THÁNG 11 NĂM 2026', A2: 'Tháng 11/2026', A3: 'Tháng 11' },
  });
  // The period is worded as a range of days, but the form says a month, so the month is renamed in
  // the form's own manner and the range appears nowhere.
  const values = {
    'report.period': 'Từ ngày 01/12/2026 đến ngày 31/12/2026',
    ...{ 'report.from': '2026-12-01', 'report.to': '2026-12-31' },
  };
  // A2 does not keep its text and would normally take the whole value. As nothing but a period
  // stands in it, its wording "Tháng …/2026" is kept all the same. A3 has no field and is only
  // reported.
  const shared = { sheet: 'Tuần', source: 'report.period', detail: '' } as const;
  const fields = [
    { ...shared, id: randomUUID(), cell: 'A1', keepsText: true },
    { ...shared, id: randomUUID(), cell: 'A2', keepsText: false },
  ];
  const { bytes, found } = await service.fill({ id, fields, values, rows: [] });
  expect(cellsOf(bytes)).toMatchObject({ A1: 'BÁO CÁO THÁNG 12 NĂM 2026', A2: 'Tháng 12/2026' });
  expect(found.warningPlaces).toEqual({ otherPeriod: ['Tháng 11'] });
});

it('turns a wide sheet, and takes the fields of the first list and of the cover before it', async () => {
  // The text in column T makes the cover wider than one page. In the list, C2 is a formula and
  // refuses its field, which leaves the work, its step and the label of the cover: three fields.
  const { service, added, id, values } = await open({
    Bìa: { A1: 'Báo cáo', A2: 'Người lập:', T1: 'x' },
    Bước: { A1: 'Công việc lớn', B1: 'Bước', C1: 'Hạn', C2: '=1+1' },
  });
  expect(added).toEqual({ id, fieldCount: 3, turnedSheets: ['Bìa'] });
  expect(await service.preview({ id })).toMatchObject({ orientation: 'landscape', page: { across: 1 } });
  expect(values).toMatchObject({ name: 'Báo cáo tuần', config: { filter: { stepsOnly: true } } });
});

// The formula in A2 refuses the title. The other two columns could be written, but days and
// results without the work they belong to would say nothing, so they are dropped too.
it('proposes no list where the work itself cannot be written', async () => {
  const { added } = await open({ Tuần: { A1: 'Công việc', B1: 'Hạn', C1: 'Kết quả', A2: '=1+1' } });
  expect(added.fieldCount).toBe(0);
});

it('works the formulas of a ledger out for all its sheets at once, not again for each', async () => {
  // The spy sits on the prototype and so counts the calls of all sheets together, while the method
  // goes on working. It is put back even when the test fails.
  const formulaCells = vi.spyOn(Sheet.prototype, 'formulaCells');
  onTestFinished(() => formulaCells.mockRestore());
  // Every sheet is turned and offers a field, which its formula then refuses.
  const day: TestCells = { A1: 'Hạn', A2: '=1+1', T1: 'x' };
  const days = Object.fromEntries(Array.from({ length: 31 }, (_, index) => [`Ngày ${index + 1}`, day]));
  const { added } = await open(days);
  expect([added.fieldCount, added.turnedSheets.length]).toEqual([0, 31]);
  // The limit grows with the number of sheets, 31 * 4 = 124. Going through all sheets again for
  // each one would take 31 * 31 = 961 calls.
  expect(formulaCells.mock.calls.length).toBeLessThan(31 * 4);
});

// E4 is a free cell, so the problem comes from the one change of each case alone. "A4" is already
// taken by the first field, and C5 holds the total.
it.each<[string, Partial<ReportField>]>([
  ['cell', { cell: '' }],
  ['detail', { source: 'task.classification' }],
  ['duplicate', { cell: 'A4' }],
  ['formula', { cell: 'C5' }],
  ['sheet', { sheet: 'Khác' }],
])('names the problem "%s" of a field, and fills nothing with it', async (problem, changes) => {
  const { service, id, values } = await open();
  const field = { ...values.config.fields[0]!, id: randomUUID(), cell: 'E4', ...changes };
  const fields = [...values.config.fields, field];
  const { problems } = await service.keepDesign({
    id,
    values: { ...values, config: { ...values.config, fields } },
  });
  expect(problems[field.id]).toBe(problem);
  // Keeping a design with a problem is allowed, since it may be unfinished. Filling refuses the
  // whole set of fields, not just the bad one.
  await expect(service.fill({ id, fields, values: {}, rows: [] })).rejects.toMatchObject({
    code: 'TEMPLATE_CELL',
  });
});

it('moves fields with an edit, exports the saved file meanwhile, and restores a file with its fields', async () => {
  const { service, id, fileId, values } = await open();
  const { fields } = await service.edit({ id, ...insertRow, values });
  expect(fields[0]!.cell).toBe('A5');
  expect((await service.undo({ id })).fields[0]!.cell).toBe('A4');
  await service.redo({ id });
  // Only the label field in A1 is used. It lies above the inserted row, so it fits both the saved
  // file and the draft.
  const content = { id, fields: fields.slice(-1), values: {}, rows: [] };
  expect(cellsOf((await service.fill(content)).bytes).A3).toBe('STT');
  // The draft has the inserted row and shows "STT" in A4, while the fill before it still read the
  // saved file with A3.
  expect(cellsOf((await service.fill({ ...content, isDraft: true })).bytes).A4).toBe('STT');
  expect(service.hasUnsaved).toBe(true);

  await service.save({ id, values: { name: 'Mới', config: { ...values.config, fields } } });
  // The first save stored the edited file and ended the draft. This one finds no changed file, so
  // it only renames, and two versions remain: the added one and the edited one.
  await service.save({ id, values: { name: 'Mới hơn', config: { ...values.config, fields } } });
  expect([service.hasUnsaved, service.versions({ id }).length]).toEqual([false, 2]);
  service.restoreVersion({ id, fileId });
  // The restored file brings back the fields it had when it was current, with A4 again, but the
  // name stays the latest.
  expect(service.list()).toMatchObject([{ name: 'Mới hơn', fileId, config: values.config }]);
});

it('finds the cells of its fields again in a file with a row more', async () => {
  const { service, id, values, chosen } = await open();
  // Moves each cell down by one row, A3 to A4, taking the first character as the column. That is
  // enough for the single letters used in REPORT.
  const rows = Object.entries(REPORT).map(([cell, text]) => [`${cell[0]}${Number(cell.slice(1)) + 1}`, text]);
  await service.replaceFile({ id }, chosen('Mới.xlsx', workbook({ Tuần: Object.fromEntries(rows) })));
  const cells = (fields: readonly { cell: string }[]) => fields.map(({ cell }) => Number(cell.slice(1)));
  // If the list were empty, the default would give the old fields, and the comparison with rows
  // one higher would fail.
  const [{ config } = { config: values.config }] = service.list();
  expect(cells(config.fields)).toEqual(cells(values.config.fields).map((row) => row + 1));
});

it('refuses the later of two files that replace the same one, and removes all files with the template', async () => {
  const { service, id, values, chosen, fileStore } = await open();
  // Both calls read the same current file before either has stored its own. Whichever registers
  // second finds another file in its place and is refused. The outcomes are sorted because it does
  // not matter which one wins.
  const replace = (name: string) => service.replaceFile({ id }, chosen(name, workbook({ Tuần: REPORT })));
  const outcomes = await Promise.allSettled([replace('a.xlsx'), replace('b.xlsx')]);
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
  expect(service.list()).toMatchObject([values]);

  // Has to be read before the removal, after which the template is no longer found. The two
  // versions are the added file and that of the winner.
  const versions = service.versions({ id });
  await service.remove({ id });
  expect(await Promise.all(versions.map((file) => fileStore.has(file.id)))).toEqual([false, false]);
  expect(service.list()).toEqual([]);
});
