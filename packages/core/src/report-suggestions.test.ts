/*
 * Runs the guesses about report fields on small sheets with Vietnamese headings and labels. The
 * sheet helper turns rows of texts into cells of one row and one column; cases about merged cells
 * widen them afterwards, before the guess. The suggested helper shortens the result to strings
 * such as "A2 task.number". Columns of the list come first, from left to right, and the labels
 * around it follow in the order of the cells.
 */
import { describe, expect, it } from 'vitest';
import { headingOf, type SheetText, suggestReportFields, suggestReportSource } from './report-suggestions';

/** Cells from rows of texts, beginning in A1; an empty text is no cell, and one with "=" a formula. */
const sheet = (...rows: string[][]): SheetText[] =>
  rows.flatMap((texts, row) =>
    texts.flatMap((text, column) =>
      text === ''
        ? []
        : [
            {
              ...{ row: row + 1, column: column + 1, rowSpan: 1, columnSpan: 1 },
              text,
              isFormula: text.startsWith('='),
            },
          ],
    ),
  );
/**
 * An empty keepsText leaves a second space before a detail, as in "D4 task.classification  Nhóm";
 * trim only removes spaces at the end.
 */
const suggested = (cells: SheetText[]) =>
  suggestReportFields(cells).map(({ cell, source, keepsText, detail }) =>
    [cell, source, keepsText ? 'keeps' : '', detail ?? ''].join(' ').trim(),
  );

describe('suggested report fields', () => {
  it.each([
    ['STT', 'task.number'],
    ['No.', 'task.number'],
    ['S.T.T', 'task.number'],
    ['Thứ tự:', 'task.number'],
    ['Nợ', null],
    ['Nội dung công việc thực hiện *:', 'task.title'],
    ['Ngày bắt đầu (dự kiến):', 'task.start'],
    ['% Hoàn thành', 'task.progress'],
    ['Trễ (ngày)', 'task.lateDays'],
    ['Mức độ ưu tiên', 'task.priority'],
    ['Mã hồ sơ', 'task.code'],
    ['Công việc chính', 'task.parent'],
    ['Công ty', null],
    ['Việc đã làm trong tuần', 'task.title'],
    ['Công việc tháng tới', null],
    ['Kết quả thực hiện', 'task.status'],
    ['Mức độ hoàn thành', 'task.progress'],
    ['Hoàn thành (%)', 'task.progress'],
    ['Hoàn thành', 'task.done'],
  ])('reads the heading %s', (text, source) => {
    // The whole heading is tried before the one without its remark: "Hoàn thành (%)" is progress,
    // while "Hoàn thành" alone is the day of completion. Counters are compared with their accents,
    // which keeps "Nợ" apart from "No.".
    expect(headingOf(text)).toBe(source);
  });

  it.each(['*', ' ', '('])('reads a long heading of "%s" once', (sign) => {
    const start = performance.now();
    // The closing x keeps the signs from ending the text, so the patterns tied to its end must
    // fail.
    headingOf(`${sign.repeat(300_000)}x`);
    // Some milliseconds, but for a busy machine. Reading on from each sign takes minutes.
    expect(performance.now() - start).toBeLessThan(15_000);
  });

  // The headings are in row 3, so the list starts in row 4, where the formula in C4 rules out the
  // due date. "Nhân viên:" is a label itself and no value for "Họ và tên:", and the same source is
  // not suggested twice.
  it('takes the row under the headings, without formulas', () => {
    expect(
      suggested(
        sheet(
          ['Báo cáo'],
          ['Họ và tên:', 'Nhân viên:'],
          ['STT', 'Tên công việc', 'Hạn hoàn thành', 'Nhóm (chính)', 'Key', 'Ghi chú', 'STT'],
          ['', '', '=A1'],
        ),
      ),
    ).toEqual([
      'A4 task.number',
      'B4 task.title',
      'D4 task.classification  Nhóm',
      'E4 task.text  {mã}|{bước}',
      'F4 task.notes',
      'A2 report.displayName keeps',
    ]);
  });

  it('takes the first of the dotted lines that an empty form has', () => {
    const lines = ['1', '2'].map((number) => [number, '……', '……']);
    // A number with two dotted cells is more than a number and a title, so row 2 is no section
    // title.
    expect(suggested(sheet(['STT', 'Công việc', 'Hạn'], ...lines))[0]).toBe('A2 task.number');
  });

  it.each([
    [['I', 'Việc trong tuần']],
    [['I. VIỆC TRONG TUẦN']],
    [['A', 'Việc chính']],
    [['TỔNG SỐ', '=COUNTA(B4:B9)']],
    [['Cộng:', '=COUNTA(B4:B9)']],
    [['', 'PHÒNG KẾ TOÁN']],
  ])('starts below the title %j of the first section', (title) => {
    // Row 2 holds only a title and row 3 begins with "1". Formulas are not counted, so a sum
    // beside its COUNTA stands alone, too.
    expect(suggested(sheet(['STT', 'Công việc'], title, ['1', 'In']))).toEqual([
      'A3 task.number',
      'B3 task.title',
    ]);
  });

  it.each([
    ['that is merged over the table', [['1. Tài chính'], [], ['2. Hành chính']]],
    [
      'that has steps',
      [
        ['1', 'Công tác tài chính'],
        ['', '- Thu chi'],
        ['2', 'Công tác khác'],
      ],
    ],
    ['that has room to write in', [['1', 'Đã xong'], [], ['2', 'Khó khăn']]],
    [
      'whose lines count from 1 again',
      [
        ['1', 'Nhiệm vụ trọng tâm'],
        ['1', 'Thu chi'],
      ],
    ],
  ])('starts below a first section %s', (_, rows) => {
    const cells = sheet(['STT', 'Công việc'], ...rows);
    // Two columns make "1. Tài chính" cover both headings, which marks it as a title.
    for (const cell of cells) if (/^\d\. /.test(cell.text)) cell.columnSpan = 2;
    // An unmerged "1" is a title if "1" follows directly, or if "2" stands alone at least two rows
    // below, here in row 4.
    expect(suggested(cells)).toEqual(['A3 task.number', 'B3 task.title']);
  });

  it.each([
    ['numbered like a section', [['I', 'In', '5/11']]],
    [
      'without a day above its steps',
      [
        ['1', 'Quyết toán'],
        ['', '- Lập biểu'],
      ],
    ],
  ])('starts at a line %s', (_, rows) => {
    // The first line has a third cell, so it is not alone; the second is alone, but no "2" follows
    // to make it a section.
    expect(suggested(sheet(['STT', 'Công việc', 'Hạn'], ...rows))[0]).toBe('A2 task.number');
  });

  it('starts below merged headings', () => {
    const cells = sheet(['STT', 'Công việc']);
    cells[1]!.rowSpan = 3;
    // The work heading covers rows 1 to 3, so the first line is 1 + 3 = 4, although "STT" ends in
    // row 1.
    expect(suggested(cells)).toEqual(['A4 task.number', 'B4 task.title']);
  });

  it.each<[string, number, string[][], string[]]>([
    ['in merged cells', 2, [['', '', 'Bắt đầu', 'Kết thúc']], ['C3 task.start', 'D3 task.done']],
    ['that is unknown', 2, [['', '', 'Dự kiến', 'Thực tế']], []],
    ['but not its unit', 2, [['', '', '(phút)']], ['C3 task.worked']],
    [
      'above the numbers of the columns',
      1,
      [
        ['', '', 'Bắt đầu', 'Kết thúc'],
        ['(1)', 'B', '(3)', '4=3', '5'],
      ],
      ['C4 task.start', 'D4 task.done'],
    ],
  ])('takes the lower of two headings, %s', (_, rowSpan, lower, times) => {
    const cells = sheet(['STT', 'Công việc', 'Thời gian', '', 'Kết quả'], ...lower);
    // "Thời gian" keeps its single row, which leaves room for the lower headings under it.
    for (const cell of cells) if (cell.row === 1 && cell.column !== 3) cell.rowSpan = rowSpan;
    // One lower line puts the list in row 3, two put it in row 4.
    const row = lower.length + 2;
    const expected = [`A${row} task.number`, `B${row} task.title`, ...times, `E${row} task.status`];
    // The lowest words over a column decide, even unknown ones: "Dự kiến" hides "Thời gian" and
    // the column gets no source. A remark such as "(phút)" has no words of its own and hides
    // nothing.
    expect(suggested(cells)).toEqual(expected);
  });

  it.each<[string, string[][], string]>([
    [
      'has a column for its state',
      [['STT', 'Công việc', 'Hạn', 'Ghi chú'], [], ['STT', 'Việc đã làm', 'Kết quả']],
      'B4',
    ],
    ['plainly names work', [['STT', 'Nội dung', 'Ghi chú'], [], ['STT', 'Công việc', 'Ghi chú']], 'B4'],
    ['stands above', [['STT', 'Công việc', 'Kết quả'], [], ['STT', 'Công việc', 'Kết quả', 'Hạn']], 'B2'],
    ['plainly names it in another column', [['STT', 'Nhiệm vụ được giao', 'Nội dung công việc']], 'C2'],
  ])('takes the work for that of the table which %s', (_, rows, place) => {
    // A state column weighs 2 and a plain name for work 1, so "Việc đã làm" with a result (3)
    // beats "Công việc" without one (1). Equal tables keep their order, and the upper one wins.
    expect(suggested(sheet(...rows))).toContain(`${place} task.title`);
  });

  it.each([
    ['is an example for all columns', [['', 'Ghi rõ', 'Xong'], ['1']], 'B3'],
    ['explains them', [['', '(ghi rõ)', '(nếu có)']], 'B3'],
    ['parts them from the lines', [[], ['1', 'In', 'Xong']], 'B3'],
    ['is the first line above a question', [[], ['1', 'Khó khăn']], 'B2'],
  ])('knows whether the row below the headings %s', (_, rows, place) => {
    // An empty row is skipped when the "1" below it has more than a title beside it; with a lone
    // question there, the empty row is the first line.
    expect(suggested(sheet(['STT', 'Công việc', 'Kết quả'], ...rows))).toContain(`${place} task.title`);
  });

  it('leaves the plan beside the list alone', () => {
    // The second "STT" ends the list at column D, so "Hạn" is left out although the list has no
    // due date of its own.
    expect(suggested(sheet(['STT', 'Công việc', 'Kết quả', 'STT', 'Kế hoạch', 'Hạn']))).toEqual([
      'A2 task.number',
      'B2 task.title',
      'C2 task.status',
    ]);
  });

  it('replaces blanks and the earlier period beside its labels, but no name, motto or signature', () => {
    const above = [
      ['Đơn vị:', 'CỘNG HÒA'],
      ['Họ tên:', 'Lê Bình'],
      ['Từ ngày:', '01/11', 'Đến ngày:', '30/11'],
      ['Bộ phận:', 'Tổng hợp', 'Kỳ báo cáo:', 'Tháng … năm 20…'],
      ['Chức vụ:', '……'],
    ];
    const rows = [
      ...above,
      ['Công việc', 'Hạn'],
      ['In', '5/11'],
      [],
      ['Người lập:', 'Trưởng phòng'],
      ['Ngày lập:', '30/11'],
    ];
    // The first two suggestions, the columns of the list in row 7, are cut off. Above that row a
    // typed name or department stays and yields nothing; below it "Người lập:" is used whatever
    // stands beside it. Dates and dotted blanks beside labels are replaced.
    expect(suggested(sheet(...rows)).slice(2)).toEqual([
      'A1 report.organization keeps',
      'B3 report.from',
      'D3 report.to',
      'D4 report.period',
      'B5 report.jobTitle',
      'A9 report.displayName keeps',
      'B10 report.createdAt',
    ]);
  });

  it.each([
    ['Huế, ngày 30 tháng 11 năm 2026', ['A1 report.createdAt keeps']],
    ['Ngày ….. tháng ….. năm 20…..', ['A1 report.createdAt keeps']],
    ['Tính đến hết ngày 30 tháng 11 năm 2026', []],
    ['Theo Quyết định số 5, ký ngày 3 tháng 2 năm 2020', []],
  ])('finds the day of the report, and no other, in "%s"', (text, expected) => {
    // Once the date is taken out, only a short place name with a comma, or nothing, may be left.
    expect(suggested(sheet([text]))).toEqual(expected);
  });

  it('takes no table of indicators for a list of work', () => {
    const indicators = ['STT', 'Chỉ tiêu', 'Mục tiêu', 'Thực hiện', 'Tỷ lệ', 'Ghi chú'];
    // Number, rate and notes are three known headings, but without a column for work they make no
    // list.
    expect(suggested(sheet(indicators))).toEqual([]);
    expect(suggested(sheet(indicators, ['1', 'Doanh thu'], ['STT', 'Công việc']))).toEqual([
      'A4 task.number',
      'B4 task.title',
    ]);
  });

  it('makes the work the parent of a column of steps beside it', () => {
    // "Các bước" alone would be the subtasks; beside the work it becomes the title of each row.
    expect(suggested(sheet(['Công việc', 'Các bước', 'Hạn']))).toEqual([
      'A2 task.parent',
      'B2 task.title',
      'C2 task.due',
    ]);
  });

  it('needs two headings in a row', () => {
    // "Khoa phòng:" is a label and does not count as a second heading.
    expect(suggested(sheet(['STT'], ['Công việc', 'Khoa phòng:']))).toEqual(['B2 report.department keeps']);
  });

  it('guesses one cell from the nearest heading above it, else from its own text', () => {
    const cells = sheet(['Hạn', 'Họ tên'], ['Ghi chú'], ['khác']);
    expect(suggestReportSource(cells, { row: 9, column: 1 })).toBe('task.notes');
    // The heading above wins over the cell's own text, "Ghi chú".
    expect(suggestReportSource(cells, { row: 2, column: 1 })).toBe('task.due');
    expect(suggestReportSource(cells, { row: 1, column: 2 })).toBe('report.displayName');
    expect(suggestReportSource(cells, { row: 1, column: 3 })).toBeNull();
  });
});
