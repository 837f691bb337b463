/*
 * Pins down how tables from a workbook or the clipboard become rows of a batch: which heading
 * belongs to which column, which lines are people and which are totals, groups or signatures, how
 * days and amounts are read, and how a document is named. The cases build columns with
 * batchColumns, pass small tables to rowsFromTable or pasteIntoBatch and compare the cell texts,
 * often joined with "|". The Vietnamese words, their order and the empty lines are what the reader
 * judges by, so changing one of them changes what a case tests.
 */
import { DEFAULT_PROFILE } from '@qor/core/account';
import { fieldsFromPlaceholders } from '@qor/core/placeholders';
import { newField } from '@qor/core/template-fields';
import { expect, it, onTestFinished, vi } from 'vitest';
import {
  type BatchRow,
  batchColumns,
  batchTitle,
  cellText,
  newBatchRow,
  pasteIntoBatch,
  rowsFromTable,
  startingRows,
} from './batch-rows';

/**
 * Tokens as they stand in a template. Their fields can get other labels: the notes expected below
 * speak of "Họ và tên" and "Chức danh" for the first two.
 */
const MARKS = ['Họ tên', 'Chức vụ', 'Ngày sinh', 'Lương cơ bản'];
/**
 * The ids are random, so a column can only be found by what it is called.
 */
const fields = fieldsFromPlaceholders(
  MARKS.map((token) => ({ sheet: 'Phiếu', cell: 'A1', token })),
  () => crypto.randomUUID(),
).map(({ id, sheet, label, type, source, token }) => newField({ id, sheet, label, type, source, token }));
/**
 * The name and the post are the user's own. Two tests below check in which rows they may be filled
 * in from the profile.
 */
const columns = batchColumns(fields, { ...DEFAULT_PROFILE, displayName: 'Lê Thu Hà', jobTitle: 'Văn thư' });

/** Each line is a row, with "|" between its cells and "<" for what the cell to the left covers. */
function take(list: string) {
  // A covered cell becomes null, an empty one stays an empty string: "Lương|<" gives "Lương" and
  // null, which is how a heading over two columns is told from one beside an empty cell.
  const rows = list.split('\n').map((line, index) => ({
    number: index + 1,
    cells: line.split('|').map((cell) => (cell.trim() === '<' ? null : cell.trim())),
  }));
  // Rows are numbered before the empty ones go, so an empty line leaves a gap. In the list with
  // departments, "Cộng" is row 4 and "Phòng Kế toán" row 6, and the missing 5 tells that a line
  // was empty.
  const filled = rows.filter(({ cells }) => cells.some(Boolean));
  const taken = rowsFromTable([{ name: 'Tháng 12', rows: filled, hidden: [] }], columns);
  // The first two columns are the title and the number of the document; the cases below look only
  // at the four fields.
  const people = taken?.rows.map((row) => columns.slice(2).map((column) => cellText(row, column)));
  return { people: people?.map((values) => values.join('|')), note: taken?.note };
}

/**
 * Pastes one name per line, starting in the first row and in the column of the first field. Only
 * the very row object given as made counts as having a document; without one, no row does.
 */
function pasteNames(rows: BatchRow[], list: string, made?: BatchRow): BatchRow[] {
  const table = list.split('\n').map((name, index) => ({ number: index + 1, cells: [name] }));
  const place = { row: 0, column: 2 };
  return pasteIntoBatch(rows, columns, place, { rows: table, hidden: [] }, (row) => row === made).rows;
}

// Each case has a description, the list, the people expected as name, post, birthday and wage, and
// the end of the note. In the first case four lines up to the column numbers belong to the
// headings and are not counted. An and Bình are taken. The line with only 17.000.000 is the total,
// and the amount in words, the date, the posts of the signers and their names are four lines below
// the table, which makes the 5 in the note.
it.each<[string, string, string[], string]>([
  [
    'with a line above, two rows of headings, a total and signatures',
    `Chức vụ:|Thủ kho
     STT|Họ tên|Chức vụ|Lương|<
     STT|Họ tên|Chức vụ|Lương cơ bản|Phụ cấp
     (1)|(2)|(3)|(4)|(5)
     1|An|Giám đốc|9.000.000|0
     2|Bình||8.000.000
     |||17.000.000|0
     |Bằng chữ: Mười bảy triệu đồng
     ||||Ngày 31 tháng 12 năm 2026
     |Người lập biểu||Giám đốc
     |Lan||Hải`,
    ['An|Giám đốc||9.000.000', 'Bình|||8.000.000'],
    'Không lấy 5 dòng: 1 dòng tổng cộng, 4 dòng dưới bảng.',
  ],
  [
    'with departments, subtotals and people below them',
    `Họ và tên|Vị trí|Ngày sinh|Lương cơ bản (đồng)
     Kho|<|<|<
     An|Tổng Giám đốc|5/3/1990|9.000.000
     Cộng|||9.000.000

     Phòng Kế toán
     Bình|Cộng tác viên|6/3/1990|8.000.000
     Cúc||7/3/1990
     Cộng thử việc|||8.000.000
     Tổng cộng|||17.000.000

     Kế toán trưởng||Giám đốc
     Lan||Hải`,
    ['An|Tổng Giám đốc|1990-03-05|9.000.000', 'Bình|Cộng tác viên|1990-03-06|8.000.000', 'Cúc||1990-03-07|'],
    'Không lấy 7 dòng: 3 dòng tổng cộng, 2 dòng tên nhóm hoặc tiêu đề (Kho), 2 dòng dưới bảng.',
  ],
  [
    'with numbered departments, rows that wait for somebody, and people without a number',
    `TT|Họ và tên|<|Chức danh|Lương cơ bản
     I|Kinh doanh|<||9.000.000
     1|Trần Văn|An|Nhân viên|9.000.000
     |Phòng Kho|<||8.000.000
     |Thôn Đông|||8.000.000
     2|Lê|Cộng||8.000.000
     -|Tổng Thị|Cúc|Thủ kho|
     |Vũ|Dung||7.000.000
     3||||0
     |CỘNG KHO|||15.000.000`,
    [
      'Trần Văn An|Nhân viên||9.000.000',
      'Lê Cộng|||8.000.000',
      'Tổng Thị Cúc|Thủ kho||',
      'Vũ Dung|||7.000.000',
    ],
    'Không lấy 5 dòng: 1 dòng tổng cộng, 3 dòng tên nhóm hoặc tiêu đề (Kinh doanh, Phòng Kho, Thôn Đông), 1 dòng chưa điền.',
  ],
  [
    'without numbers, with groups between them, somebody of whom only a given name is known, and who signs',
    `Họ tên nhân viên|Chức vụ
     Buổi sáng
     Nguyễn Thị Hương|Kế toán
     Thảo
     Trần Văn Dũng|Lái xe
     Trưởng thôn|TM. UBND XÃ`,
    ['Nguyễn Thị Hương|Kế toán||', 'Trần Văn Dũng|Lái xe||'],
    'Không lấy 3 dòng: 2 dòng tên nhóm hoặc tiêu đề (Buổi sáng, Thảo), 1 dòng dưới bảng (Trưởng thôn).',
  ],
  [
    'with people of whom little is known, and who are called like something else',
    `Họ tên nhân viên|Chức vụ / Position|Ngày sinh|Lương cơ bản
     Khoa
     Tổng|Thủ kho|5/3/1990|9.000.000
     Bình

     Thủ Khoa|Trưởng kho
     Cộng Hòa|||9.000.000
     Tổng Thị Cúc`,
    [
      'Khoa|||',
      'Tổng|Thủ kho|1990-03-05|9.000.000',
      'Bình|||',
      'Thủ Khoa|Trưởng kho||',
      'Cộng Hòa|||9.000.000',
      'Tổng Thị Cúc|||',
    ],
    'Trang tính: Tháng 12.',
  ],
  [
    'with codes for numbers, the headings on every page, and somebody of whom nothing is asked',
    `No.|Họ tên|Chức vụ|Quê
     NV001|An|Thủ kho|Huế
     No.|Họ tên|Chức vụ|Quê
     NV002|Bình||Huế
     NV003|||Huế`,
    ['An|Thủ kho||', 'Bình|||'],
    'Không lấy 2 dòng: 1 dòng tên nhóm hoặc tiêu đề, 1 dòng chưa điền.',
  ],
  [
    'with similar columns before those that are meant',
    `Họ tên chủ hộ|Họ tên|Vị trí kho|Position
     Lan|An|Tầng 2|Thủ kho`,
    ['An|Thủ kho||'],
    'Trang tính: Tháng 12.',
  ],
  [
    'with headings that have two rows on the first page and one on the next',
    `STT|Họ tên|Chức vụ|Lương|<
     |||Lương cơ bản|Phụ cấp
     1|An|Thủ kho|9.000.000|0
     STT|Họ tên|Chức vụ|Lương cơ bản|Phụ cấp
     2|Bình||8.000.000|0`,
    ['An|Thủ kho||9.000.000', 'Bình|||8.000.000'],
    'Không lấy 1 dòng: 1 dòng tên nhóm hoặc tiêu đề.',
  ],
  [
    'who seem to name a column',
    `STT|Họ tên||Vai trò|Quê
     1|Trần|An|Thủ kho|Huế
     2|Lê|Bình|Nhân viên|Huế
     3|Vũ|Cúc|Thủ kho|Huế`,
    ['Trần An|||', 'Lê Bình|||', 'Vũ Cúc|||'],
    'Trang tính: Tháng 12.',
  ],
  [
    'with rooms, of which one has no number',
    `TT|Tên|Chức vụ|Lương cơ bản
     1|101||500.000
     |102||400.000
     |||900.000`,
    ['101|||500.000', '102|||400.000'],
    'Không lấy 1 dòng: 1 dòng tổng cộng.',
  ],
  [
    'of departments, of which one has no number',
    `TT|Họ tên (đơn vị)|Lương cơ bản
     1|Phòng Kho|500.000
     |Tổ 2|400.000`,
    ['Phòng Kho|||500.000', 'Tổ 2|||400.000'],
    'Trang tính: Tháng 12.',
  ],
  [
    'with two rows of headings that share no cells',
    `STT|Họ tên|Lương|
     ||Lương cơ bản|Phụ cấp
     1|An|9.000.000|0`,
    ['An|||9.000.000'],
    'Trang tính: Tháng 12.',
  ],
  [
    'that has two tables with columns of their own, and one of departments',
    `STT|Họ và tên|Lương cơ bản|Ghi chú
     1|An|9.000.000|Thời vụ
     Cộng||9.000.000
     STT|Họ và tên|Chức vụ|Ngày sinh|Lương cơ bản
     1|Bình|Thủ kho|5/3/1990|8.000.000
     STT|Phòng|Lương cơ bản
     1|Kho|17.000.000
     STT|Xe
     1|51C-123.45`,
    ['An|||9.000.000', 'Bình|Thủ kho|1990-03-05|8.000.000'],
    'Không lấy 4 dòng: 1 dòng tổng cộng, 1 dòng tên nhóm hoặc tiêu đề, 2 dòng của bảng khác.',
  ],
  [
    'that goes on beside itself',
    `STT|Họ tên|Ngày sinh||STT|Họ tên|Ngày sinh
     1|An|5/3/1990||3|Cúc|7/3/1990
     2|Bình|6/3/1990`,
    ['An||1990-03-05|', 'Bình||1990-03-06|', 'Cúc||1990-03-07|'],
    'Không lấy 1 dòng: 1 dòng tên nhóm hoặc tiêu đề.',
  ],
  [
    'beside what the same people get otherwise',
    `STT|Họ tên|Lương cơ bản||STT|Họ tên|Thưởng
     1|An|9.000.000||1|An|500.000`,
    ['An|||9.000.000'],
    'Trang tính: Tháng 12.',
  ],
  [
    'of debts, whose columns have letters and numbers',
    `Mã|Họ tên|Chức vụ|Nợ|Lương cơ bản
     A|B|C|1|2
     KH1|An|Thủ kho|500.000|9.000.000
     KH2|Bình|||8.000.000
     |${'Tổng cộng'.normalize('NFD')}||500.000|17.000.000`,
    ['An|Thủ kho||9.000.000', 'Bình|||8.000.000'],
    'Không lấy 1 dòng: 1 dòng tổng cộng.',
  ],
  [
    'with the name of a department right below the headings, which seems to name a column',
    `STT|Họ đệm|Tên|Chức vụ|Lương cơ bản
     I|Vị trí: Kho
     1|Trần|An|Thủ kho|9.000.000`,
    ['Trần An|Thủ kho||9.000.000'],
    'Không lấy 1 dòng: 1 dòng tên nhóm hoặc tiêu đề.',
  ],
  [
    'with headings that only say together what they mean',
    `STT|Họ tên|Lương|<
     STT|Họ tên|Phụ cấp|Cơ bản
     1|An|0|9.000.000`,
    ['An|||9.000.000'],
    'Trang tính: Tháng 12.',
  ],
  [
    'with parts of one heading below it',
    `STT|Họ tên|Ngày sinh|<|Chức vụ
     ||Nam|Nữ
     1|An|5/3/1990||Thủ kho
     2|Hoa||6/3/1990`,
    ['An|Thủ kho|1990-03-05|', 'Hoa||1990-03-06|'],
    'Trang tính: Tháng 12.',
  ],
  [
    'numbered with Roman figures',
    `STT|Họ tên|Lương cơ bản
     I|An|9.000.000
     II|Bình|8.000.000
     |Tổng cộng|17.000.000`,
    ['An|||9.000.000', 'Bình|||8.000.000'],
    'Không lấy 1 dòng: 1 dòng tổng cộng.',
  ],
  [
    'with somebody who came late, sums and averages between them, and a teacher who signs',
    `STT|Họ tên|Lương cơ bản
     1|An|9.000.000
     |Mang sang|9.000.000
     2|Bình|8.000.000
     |Cúc

     |Dung|7.000.000
     |Trung bình lớp|8.000.000
     |Số dòng = 4

     |Giáo viên chủ nhiệm

     |Lan`,
    ['An|||9.000.000', 'Bình|||8.000.000', 'Cúc|||', 'Dung|||7.000.000'],
    'Không lấy 5 dòng: 1 dòng tên nhóm hoặc tiêu đề (Mang sang), 4 dòng dưới bảng (Trung bình lớp, Giáo viên chủ nhiệm, Lan).',
  ],
  [
    'with notes, somebody who may have come late and a signature right below them',
    `STT|Họ tên|Chức vụ
     1|An|Thủ kho
     |Nam: 1
     |Cúc
     ||Hiệu trưởng`,
    ['An|Thủ kho||'],
    'Không lấy 3 dòng: 3 dòng dưới bảng (Cúc).',
  ],
  [
    'without numbers, of whom some stand behind empty rows',
    `Họ tên|Ngày sinh|Lương cơ bản
     An|5/3/1990|9.000.000

     Bình|6/3/1990
     Cúc

     Giáo viên chủ nhiệm||Hiệu trưởng
     Lan||Hải`,
    ['An||1990-03-05|9.000.000', 'Bình||1990-03-06|', 'Cúc|||'],
    'Không lấy 2 dòng: 2 dòng dưới bảng.',
  ],
  [
    'with people below it of whom less is known, and signatures',
    `STT|Họ tên|Chức vụ|Ngày sinh
     1|An|Thủ kho|5/3/1990

     |Bình|Lái xe
     |Cúc
     |Người lập||Giám đốc
     |Lan||Hải`,
    ['An|Thủ kho|1990-03-05|', 'Bình|Lái xe||'],
    'Không lấy 3 dòng: 3 dòng dưới bảng (Cúc).',
  ],
  [
    'with numbered notes below it',
    `STT|Họ tên
     1|An
     2|Bình
     Ghi chú:
     1|Nộp ảnh
     2|Mang căn cước
     3|Đến sớm`,
    ['An|||', 'Bình|||'],
    'Không lấy 4 dòng: 4 dòng dưới bảng (Nộp ảnh, Mang căn cước, Đến sớm).',
  ],
  [
    'with a table below it that counts people',
    `Họ tên|Lương cơ bản|Chức vụ
     An|9.000.000|Lái xe
     Chức vụ|Số lượng
     Lái xe|1`,
    ['An|Lái xe||9.000.000'],
    'Không lấy 2 dòng: 2 dòng dưới bảng (Lái xe).',
  ],
  [
    'that goes on behind lines which end in a colon',
    `STT|Họ tên|Chức vụ|Ngày sinh
     Chính thức:
     1|An|Thủ kho|5/3/1990
     Thử việc:
     2|Bình
     Thời vụ:
     1|Cúc|Lái xe|6/3/1990`,
    ['An|Thủ kho|1990-03-05|', 'Bình|||', 'Cúc|Lái xe|1990-03-06|'],
    'Không lấy 3 dòng: 3 dòng tên nhóm hoặc tiêu đề.',
  ],
  [
    'of groups that say something of themselves, with notes that count something else',
    `Họ tên|Chức vụ|Ngày sinh
     Tổ 1|Số người: 2
     An|Thủ kho|Số người phụ thuộc: 02
     Bình|Lái xe
     Tổ 2||Tổ trưởng: Cúc
     Cúc|Lái xe
     Khách mời:
     Dung`,
    ['An|Thủ kho|Số người phụ thuộc: 02|', 'Bình|Lái xe||', 'Cúc|Lái xe||'],
    'Không lấy 4 dòng: 2 dòng tên nhóm hoặc tiêu đề (Tổ 1), 2 dòng dưới bảng (Dung).',
  ],
  [
    'above two who sign right below it',
    `STT|Họ tên|Chức vụ
     1|An|Thủ kho
     |Chủ tọa:|Thư ký:
     |Lan|Hải`,
    ['An|Thủ kho||'],
    'Không lấy 2 dòng: 2 dòng dưới bảng (Lan).',
  ],
  [
    'above somebody who took the money, of whom as much is known',
    `Họ tên|Chức vụ
     An|Thủ kho
     Bình|Lái xe
     Người thu tiền:
     Lan|Thủ quỹ`,
    ['An|Thủ kho||', 'Bình|Lái xe||'],
    'Không lấy 2 dòng: 2 dòng dưới bảng (Lan).',
  ],
  [
    'with a heading over two amounts, beside a table that counts people',
    `STT|Họ tên|Ngày, tháng, năm sinh|Lương cơ bản|<||Chức vụ|Số người
     1|An|5/3/1990|0|9.000.000||Thủ kho|2
     2|Bình|6/3/1990|100.000|8.000.000||Lái xe|1
     3|Cúc|7/3/1990|0|7.000.000`,
    ['An||1990-03-05|', 'Bình||1990-03-06|', 'Cúc||1990-03-07|'],
    'Trang tính: Tháng 12.',
  ],
])('takes the people of a list %s', (_, list, people, reasons) => {
  const taken = take(list);
  expect(taken.people).toEqual(people);
  // Only the end is compared, as the beginning also tells how many rows were taken and what to
  // look at again. The second argument of expect shows the whole note when a case fails.
  expect(taken.note?.endsWith(reasons), taken.note).toBe(true);
});

it('names only the first of many people below a list', () => {
  // The names grow by a letter each, so together they have over 6,000 characters. A note that
  // listed them all could not stay below the 600 asked for, though the count must still say 100.
  const others = Array.from({ length: 100 }, (_, index) => `|Nguyễn Thị ${'A'.repeat(index)}`);
  const { note } = take(['STT|Họ tên|Chức vụ', '1|An|Thủ kho', '', ...others].join('\n'));
  expect(note).toContain('100 dòng dưới bảng (Nguyễn Thị, Nguyễn Thị A,');
  expect(note!.length).toBeLessThan(600);
});

it('takes somebody of whom little is known from below a hidden row', () => {
  const cells = [['Họ tên', 'Chức vụ', 'Quê'], ['An', 'Thủ kho', 'Huế'], ['Cúc']];
  // The last row is number 4, so number 3 is missing. If 3 is known to be hidden, Cúc stands right
  // below An and both are taken. If not, an empty row lies between them, and somebody with nothing
  // but a name is left out.
  const rows = cells.map((own, index) => ({ number: index === 2 ? 4 : index + 1, cells: own }));
  const countWith = (hidden: number[]) => rowsFromTable([{ name: '', rows, hidden }], columns)?.rows.length;
  expect([countWith([3]), countWith([])]).toEqual([2, 1]);
});

it('takes every row of the table that the program saves, but for totals, groups and headings', () => {
  const labels = ['Đơn vị', 'Ngày', 'Ngày'];
  // Two fields share the label "Ngày". That 5/1 and 6/1 come out in this order shows that each
  // keeps its own column.
  const made = labels.map((label, index) => newField({ id: `${index}`, sheet: 'Word', label }));
  const own = batchColumns(made, DEFAULT_PROFILE);
  // The headings are those of the columns themselves, which marks the table as the program's own.
  // That is why "Phòng Kho" is kept here, while a list with other headings above loses it as the
  // name of a group.
  const heading = own.map(({ header }) => header).join('|');
  const lines = ['Dữ liệu', heading, '||Tổng công ty|5/1|6/1', '||Phòng Kho', '|12|Cộng:||7/1'];
  const added = ['||Tổng cộng|2', 'Ghi chú', heading, '||Người lập biểu'];
  const rows = [...lines, ...added].map((text, index) => ({ number: index + 1, cells: text.split('|') }));
  // Names only one of the columns, so the second sheet has to win although this one comes first
  // and has a row.
  const cover = {
    name: 'Bìa',
    rows: [
      { number: 1, cells: ['Đơn vị'] },
      { number: 2, cells: ['Kho'] },
    ],
    hidden: [],
  };
  const taken = rowsFromTable([cover, { name: 'Dữ liệu', rows, hidden: [] }], own);
  expect(taken?.rows.map((row) => own.map((column) => cellText(row, column)).join('|'))).toEqual([
    '||Tổng công ty|5/1|6/1',
    '||Phòng Kho||',
    '|12|Cộng:||7/1',
  ]);
  // Doubtful rows are taken but named for another look, the second by its document number 12. Left
  // out are the total, "Ghi chú", the repeated headings and the line of who signs: 1 + 2 + 1 = 4.
  expect(taken?.note).toBe(
    'Đã lấy 3 dòng. Hãy xem lại các dòng: Phòng Kho, 12. Trang tính: Dữ liệu. ' +
      'Không lấy 4 dòng: 1 dòng tổng cộng, 2 dòng tên nhóm hoặc tiêu đề, 1 dòng dưới bảng (Người lập biểu).',
  );

  // Two of the five headings are enough for the table to count as the program's own, so even
  // "Cộng" with a day stays a row.
  const part = ['Đơn vị|Ngày', 'Phòng Kho', 'Cộng|5/1'].map((text, number) => ({
    number,
    cells: text.split('|'),
  }));
  expect(rowsFromTable([{ name: 'Dữ liệu', rows: part, hidden: [] }], own)?.rows).toHaveLength(2);
});

it('takes the last guest of its own table, but no numbers of columns, and none without a name', () => {
  const made = ['Khách mời', 'Thời gian', 'Địa điểm'].map((label) =>
    newField({ id: label, sheet: 'Word', label }),
  );
  const own = batchColumns(made, DEFAULT_PROFILE);
  const day = '14 giờ ngày 05 tháng 01 năm 2027';
  // The last guest has no place filled in and stands right above a row with only a number, yet
  // must not be taken for something below the table.
  const guests = [`|12/GM|Lò Thị Inh|${day}|Hội trường`, `|13/GM|Lê Thị Sương|${day}|`];
  const heading = own.map(({ header }) => header).join('|');
  const lines = [
    heading,
    '(1)|(2)|(3)|(4)|(5)',
    ...guests,
    '|14/GM',
    '||Người lập biểu||Giám đốc',
    '||Lan||Hải',
  ];
  const rows = lines.map((line, index) => ({ number: index + 1, cells: line.split('|') }));
  const taken = rowsFromTable([{ name: 'Dữ liệu', rows, hidden: [] }], own);
  expect(taken?.rows.map((row) => own.map((column) => cellText(row, column)).join('|'))).toEqual(guests);
  // The four are the column numbers, the two lines of signatures, and 14/GM, which has a number
  // but no guest.
  expect(taken?.note).toContain(
    'Không lấy 4 dòng: 1 dòng tên nhóm hoặc tiêu đề, 2 dòng dưới bảng (Người lập biểu, Lan), 1 dòng chưa điền.',
  );
});

it('finds the list behind a cover sheet that names one of its columns', () => {
  const sheetOf = (name: string, texts: string[]) => ({
    name,
    rows: texts.map((text, index) => ({ number: index + 1, cells: text.split('|') })),
    hidden: [],
  });
  // The cover has a known heading but no row below it; the second sheet has two headings and one
  // person.
  const sheets = [sheetOf('Bìa', ['Chức vụ']), sheetOf('Kho', ['Họ tên|Chức vụ', 'An|Thủ kho'])];
  expect(rowsFromTable(sheets, columns)?.rows).toHaveLength(1);
});

it("keeps the user's own details to the rows with his name, and says so", () => {
  const { people, note } = take('Họ đệm|Tên\nTrần Văn|An\nLÊ THU|HÀ');
  // The name is put together from two columns and compared regardless of capitals. Only the second
  // row is the user, so only it gets the post from the profile; the first stays empty there.
  expect(people).toEqual(['Trần Văn An|||', 'LÊ THU HÀ|Văn thư||']);
  expect(note).toContain('Lấy theo hồ sơ của bạn: Chức danh.');
});

it('leaves a detail empty of which the list tells for somebody else, also for the user', () => {
  const { people, note } = take('Phòng|Vị trí ngồi|Ngày sinh\n101|Bàn 1|5/3/1990');
  // No column holds a name, so the user's own is filled in. His post stays empty although the
  // profile has one, and the note counts both among the columns that were not found.
  expect(people).toEqual(['Lê Thu Hà||1990-03-05|']);
  expect(note).toContain('Không có cột: Tên tờ trình, Số / ký hiệu, Họ và tên, Chức danh, Lương cơ bản.');
});

it('gives a customer no detail of whoever writes', () => {
  const place = { sheet: 'Word', type: 'text' } as const;
  // The order matters: the phone number follows the customer and so is taken for the customer's,
  // while the post follows whoever writes. The profile has a phone number, but that cell must stay
  // empty.
  const written = [
    newField({ ...place, id: 'a', label: 'Người lập', source: 'displayName' }),
    newField({ ...place, id: 'b', label: 'Chức vụ', source: 'jobTitle' }),
    newField({ ...place, id: 'c', label: 'Khách' }),
    newField({ ...place, id: 'd', label: 'Điện thoại', source: 'phone' }),
  ];
  const profile = { ...DEFAULT_PROFILE, displayName: 'Hà', jobTitle: 'Văn thư', phone: '0900 111 222' };
  const [row] = startingRows();
  const shown = batchColumns(written, profile).map((column) => cellText(row!, column));
  expect(shown.slice(2)).toEqual(['Hà', 'Văn thư', '', '']);
});

it('gives a row of their own to people who are pasted over a document that is made', () => {
  const made = pasteNames(startingRows(), 'An\nBình\nCúc');
  const pasted = (list: string) => pasteNames(made, list, made[1]).map((row) => cellText(row, columns[2]!));
  // The made row in the middle already says Bình, so nothing has to move.
  expect(pasted('Dung\nBình\nHoa')).toEqual(['Dung', 'Bình', 'Hoa']);
  // The heading is no person. Dung replaces An, but Hoa would land on the made row and gets a new
  // one at the end; Cúc is not overwritten either.
  expect(pasted('Họ tên\nDung\nHoa')).toEqual(['Dung', 'Bình', 'Cúc', 'Hoa']);
});

// The same name in one, two or three columns, whose parts are joined in order. The post follows
// behind them, so its place shifts from case to case.
it.each([
  ['Họ, chữ đệm và tên', 'Trần Văn An'],
  ['Họ và|tên', 'Trần Văn|An'],
  ['Họ và tên lót|Tên', 'Trần Văn|An'],
  ['Họ|Tên đệm|Tên', 'Trần|Văn|An'],
])('finds the whole name below %s', (headings, name) => {
  expect(take(`${headings}|Chức vụ\n${name}|Thủ kho`).people).toEqual(['Trần Văn An|Thủ kho||']);
});

// Undefined means that no column fits. A phone number headed as that of a relative, a parent or a
// manager is not taken for the person, except where the list is about the parents themselves.
// Where one column says only "Bà" or "Chị" and another has names, the name is wanted. In the last
// case the headings stand one line lower, below the addressee.
it.each([
  ['Phòng ban', 'Đơn vị|Phòng', 'Đại Phát 2|Kho', 'Kho'],
  ['Phòng ban', 'Họ tên|Đơn vị', 'An|Kho', 'Kho'],
  ['Điện thoại', 'Học sinh|ĐT di động', 'An|0912 345 678', '0912 345 678'],
  ['Điện thoại', 'Họ tên|SĐT người thân|Số điện thoại cá nhân', 'An|0903 111|0912 222', '0912 222'],
  ['Điện thoại', 'Học sinh|Điện thoại (phụ huynh)', 'An|0903 111', undefined],
  ['Điện thoại', 'Họ tên phụ huynh|SĐT phụ huynh', 'Ba|0903 111', '0903 111'],
  ['Email', 'Họ tên|Email quản lý', 'An|sep@qor.vn', undefined],
  ['Chức vụ', 'Họ tên|Vị trí ngồi', 'An|Bàn 1', undefined],
  ['Chức vụ', 'Họ tên|Vị trí công việc', 'An|Thủ kho', 'Thủ kho'],
  ['Địa chỉ', 'STT|Address / Địa chỉ', '1|Huế', 'Huế'],
  ['Lớp', 'STT|Lớp\nClass', '1|6A', '6A'],
  ['Tiền', 'STT|Tiền\ncông', '1|500', undefined],
  ['Số', 'Số|Họ tên', '12|An', '12'],
  ['Số', 'Số\nPassport|Họ tên', 'B1234567|An', ''],
  ['Số', 'STT|CCCD', 'STT|Số\n1|0211', ''],
  ['Kính mời', 'Ông/Bà|Chức vụ', 'Lò Thị Inh|Giám đốc\nTrần Văn Pản|Lái xe', 'Lò Thị Inh'],
  ['Họ và tên', 'Đồng chí|Chức vụ', 'Lò Thị Inh|Bí thư\nTrần Văn Pản|Đoàn viên', 'Lò Thị Inh'],
  ['Ông/Bà', 'Ông/Bà|Họ và tên', 'Bà|Lò Thị Inh', 'Lò Thị Inh'],
  ['Anh/Chị', 'STT|Anh/Chị|Họ tên', '1|Chị|Lò Thị Inh', 'Lò Thị Inh'],
  ['Họ và tên', 'Kính gửi|Ban Giám đốc', 'Họ và tên|Quan hệ\nLò Thị Inh|Vợ', 'Lò Thị Inh'],
])('finds for {{%s}} below %j what stands in %j', (token, headings, record, expected) => {
  const create = () => crypto.randomUUID();
  const [made] = fieldsFromPlaceholders([{ sheet: 'Word', cell: 'P1', token }], create);
  // Overwrites what the recognition of the token may have set here, so that the case is about
  // finding the column. Source and type stay as recognised.
  const field = newField({ ...made!, isFixed: false, time: undefined, options: [] });
  const lines = [headings, ...record.split('\n')];
  const rows = lines.map((text, index) => ({ number: index + 1, cells: text.split('|') }));
  const taken = rowsFromTable([{ name: '', rows, hidden: [] }], batchColumns([field], DEFAULT_PROFILE));
  const row = taken?.rows[0];
  // The document number is kept in the row itself and not among the values, so "not found" is an
  // empty string there and undefined elsewhere.
  expect(field.source === 'documentNumber' ? (row?.number ?? '') : row?.values[field.id]).toBe(expected);
});

// The letters a to d are the cells of the only record, by position, and "-" is a field left empty.
// In the first case the name comes from the first column and the phone from the third, which is
// the pupil's; the second belongs to the parents. In the next the list has only the parents'
// phone, so the pupil's stays empty: a blank is preferred to a detail of somebody else. A slash
// separates two rows of headings.
it.each([
  ['Họ tên học sinh, Điện thoại', 'Họ và tên|SĐT PH|SĐT HS', 'a c'],
  ['Họ tên học sinh, Điện thoại', 'Họ tên PH|Họ tên HS|SĐT PH', 'b -'],
  ['Họ tên phụ huynh, Số điện thoại', 'Học sinh|Phụ huynh|SĐT HS|SĐT PH', 'b d'],
  ['Họ và tên, Điện thoại', 'Nhân viên kinh doanh|SĐT|Khách hàng|SĐT', 'c d'],
  ['Họ và tên, Điện thoại', 'Người phụ trách|SĐT|Họ và tên', 'c -'],
  ['Họ và tên, Số CCCD', 'Tên trẻ|Họ tên mẹ|CCCD mẹ', 'a -'],
  ['Họ và tên, Ngày sinh', 'TT|Người lao động|Người thân|</TT|Họ tên|Họ tên|Ngày sinh', 'b -'],
  ['Họ và tên, Chức vụ', 'Họ tên|Chức vụ cũ|Chức vụ mới', 'a c'],
  ['Họ và tên, Chức vụ mới', 'Họ tên|Chức vụ', 'a -'],
  ['Tên khách hàng, Mã số thuế, Số tài khoản', 'Họ và tên|STK|MST', 'a c b'],
  ['Ông (Bà), Mã nhân viên, Thành tiền', 'TT|Mã NV|Họ và tên', 'c b -'],
  ['Tiền thuê, Số tiền thưởng, Mức lương CB', 'STT|Tiền thuế|Mức lương cơ bản', '- - c'],
  ['Nhà cung cấp, Điện thoại', 'Nhà cung cấp|Nhân viên mua hàng|SĐT nhân viên', 'a -'],
  ['Họ tên học sinh, Điểm, Điện thoại', 'Họ tên|Điểm TV|SĐT NT', 'a - -'],
  ['Tên khách hàng, Điện thoại', 'Họ tên|SĐT NV', 'a -'],
  ['Họ và tên, Email', 'Họ tên|GVCN|Email', 'a c'],
  ['Họ và tên, Email', 'GVCN|Email|Họ tên', 'c -'],
  ['Họ và tên, Số tiền', 'Người hưởng|NH|Số tiền', 'a c'],
  ['Họ và tên, Lớp', 'Họ và tên theo CCCD|Người giới thiệu|Lớp', 'a c'],
  ['Họ và tên, Chức vụ', 'Họ tên|Chức vụ Đảng|Chức vụ chuyên môn', 'a c'],
  ['Họ và tên, Chức vụ', 'Họ tên giáo viên|Chức vụ|Đảng viên', 'a b'],
  ['Họ và tên, Chức vụ', 'Nhân viên|Chức vụ|Khách hàng phụ trách', 'a b'],
  ['Họ và tên, Lớp', 'Họ tên giáo viên|Lớp|Người dự giờ', 'a b'],
  ['Tên công ty, Điện thoại', 'Tên công ty|Kế toán|SĐT kế toán', 'a -'],
  ['Họ và tên, Điện thoại', 'Họ tên|Sale|SĐT NV', 'a -'],
  ['Họ và tên, Họ tên chồng, Điện thoại', 'Họ tên|Họ tên chồng|SĐT chồng|SĐT', 'a b -'],
  ['Bên nhận, Chức vụ', 'TT|Bên giao|Bên nhận|</TT|Họ tên|Họ tên|Chức vụ', 'c d'],
  ['Phụ huynh, Học sinh, Lớp', 'STT|Họ và tên|Lớp', '- b c'],
  ['Họ và tên, Số điện thoại', 'Họ và tên trẻ|Họ tên mẹ|Số điện thoại', 'a c'],
  ['Họ và tên, Điện thoại', 'STT|Biển số|Lái xe|Điện thoại', 'c d'],
  ['Lái xe, Biển số xe, Mã nhân viên', 'MSNV|Tài xế|Biển kiểm soát', 'b c a'],
  ['Họ và tên, Lớp, Học phí', 'Ho ten|Lop|Tiền học phí', 'a b c'],
  ['Họ và tên, Số điện mới, Số điện', 'Họ tên|Số điện cũ|Số điện mới', 'a c -'],
  ['Họ và tên, Nội dung công tác, Số tiền', 'Họ tên|Nội dung|Tiền ăn|Tổng cộng', 'a b d'],
  ['Họ và tên, Đơn vị, Ngày vào Hội, Lớp', 'Họ tên|Đơn vị tính|Ngày vào làm|Lớp cũ', 'a - - -'],
  ['Họ và tên, Phòng', 'Họ tên|Đơn vị|Phòng thi', 'a c'],
  ['Họ và tên, Phòng', 'Họ tên|Số phòng|Bộ phận', 'a b'],
  ['Họ và tên, Phòng', 'Họ tên|Phòng họp|Phòng ban', 'a c'],
])('fills the marks %s below %s from %s', (marks, headings, expected) => {
  const places = marks.split(', ').map((token, index) => ({ sheet: 'Word', cell: `P${index + 1}`, token }));
  const made = fieldsFromPlaceholders(places, () => crypto.randomUUID()).map((field) =>
    newField({ ...field, isFixed: false, time: undefined, options: [] }),
  );
  // The record has four cells even where there are fewer headings; those without a heading must
  // not turn up in a field.
  const rows = [...headings.split('/'), 'a|b|c|d'].map((line, index) => ({
    number: index + 1,
    cells: line.split('|').map((cell) => (cell === '<' ? null : cell)),
  }));
  const [row] = rowsFromTable([{ name: '', rows, hidden: [] }], batchColumns(made, DEFAULT_PROFILE))!.rows;
  expect(made.map(({ id }) => row?.values[id] || '-').join(' ')).toBe(expected);
});

// The two headings consist of the same words in another order, so matching by words alone would
// mix them up. "Đến hết ngày" has no heading of its own and belongs to the end of the span.
it.each([
  ['Đến ngày', 'b'],
  ['Đến hết ngày', 'b'],
  ['Ngày đến', 'c'],
])('finds for "%s" its own day among those when somebody comes and something ends', (label, expected) => {
  const own = batchColumns([newField({ id: 'a', sheet: 'Word', label })], DEFAULT_PROFILE);
  const rows = ['Họ tên|Đến ngày|Ngày đến', 'An|b|c'].map((text, number) => ({
    number,
    cells: text.split('|'),
  }));
  expect(rowsFromTable([{ name: '', rows, hidden: [] }], own)?.rows[0]?.values.a).toBe(expected);
});

it.each([
  ['Người nhận', 'Họ và tên|Thôn|Người nhận thay', 'Lò Thị Inh', false],
  ['Người nhận thay', 'Họ và tên|Thôn|Người nhận thay', 'Lê Thị Sương', false],
  ['Lái xe', 'Lái xe chính|Xe|Lái xe dự phòng', 'Lò Thị Inh', false],
  ['Phụ huynh', 'Họ và tên|Lớp|Phụ huynh học sinh', 'Lê Thị Sương', false],
  ['Người liên hệ', 'Khách hàng|Địa chỉ|Người liên hệ khẩn cấp', 'Lê Thị Sương', false],
  ['Kính gửi', 'Họ và tên|Lớp', 'Lò Thị Inh', true],
  ['Kính gửi', 'Học sinh|Số tiền', 'Lò Thị Inh', true],
  ['Kính gửi', 'Khách hàng|Địa chỉ', 'Lò Thị Inh', false],
])('takes for "%s" below %s, whose third column few fill, first %s', (label, headings, name, isUnsure) => {
  const own = batchColumns([newField({ id: 'a', sheet: 'Word', label })], DEFAULT_PROFILE);
  // Only the second person has a third cell. Where that column is the one meant, his row is the
  // first taken, so the one above it is left out; where it is meant for a substitute or the like,
  // the first column fills the field.
  const lines = [headings, 'Lò Thị Inh|1', 'Trần Văn Pản|2|Lê Thị Sương', 'Lường Văn Hặc|3'];
  const rows = lines.map((line, index) => ({ number: index + 1, cells: line.split('|') }));
  const taken = rowsFromTable([{ name: '', rows, hidden: [] }], own);
  expect(taken?.rows[0]?.values.a).toBe(name);
  // "Kính gửi" may address somebody other than the people listed, so their names are taken with a
  // request to look again. Below "Khách hàng" there is no such doubt.
  expect(taken?.note.includes('Hãy xem lại')).toBe(isUnsure);
});

// No line is a heading here, though "Chủ hộ" occurs in the label of two columns. Wherever that
// person stands, alone, first or last, and however the name is written, no line may be lost.
it.each([
  ['Bùi Văn Khánh|Chủ hộ|1971', 'Ngô Thị Thắm|Vợ|1974', 'Thảo|Con|2001'],
  ['Ngô Thị Thắm|Vợ|1974', 'Thảo|Con|2001', 'Bùi Văn Khánh|Chủ hộ|1971'],
  ['Bùi Văn Khánh|Chủ hộ|1971'],
  ['BÙI VĂN KHÁNH|Chủ hộ|1971', 'Ngô Thị Thắm|Vợ|1974', 'Thảo|Con|2001'],
  ['Bùi văn khánh|Chủ hộ|1971', 'Ngô Thị Thắm|Vợ|1974', 'Thảo|Con|2001'],
  ['Anh chị Khánh|Chủ hộ|1971', 'Ngô Thị Thắm|Vợ|1974', 'Thảo|Con|2001'],
])('pastes people without headings, of whom one is what a column is called: %s', (...lines) => {
  const labels = ['Họ và tên', 'Quan hệ với chủ hộ', 'Năm sinh', 'Họ tên chủ hộ'];
  const own = batchColumns(
    labels.map((label) => newField({ id: label, sheet: 'Word', label })),
    DEFAULT_PROFILE,
  );
  const rows = lines.map((line, index) => ({ number: index + 1, cells: line.split('|') }));
  const pasted = pasteIntoBatch([], own, { row: 0, column: 2 }, { rows, hidden: [] });
  expect(pasted.rows.map(({ values }) => Object.values(values).join('|'))).toEqual(lines);
  // Pasting can go by the cell it starts from, but a workbook needs headings to be matched.
  // Without them the result is null and not an empty list.
  expect(rowsFromTable([{ name: '', rows, hidden: [] }], own)).toBeNull();
});

// These headings say who is listed without being the label of a field. They must still count as
// the column of names, whatever their capitals.
it.each([
  'Danh sách học sinh',
  'DANH SÁCH HỘ NGHÈO',
  'Ông bà',
  'ANH CHỊ',
  'Thầy Cô Giáo',
  'Bà mẹ',
  'Chị em phụ nữ',
  'Đoàn viên thanh niên',
  'Thầy cô bộ môn',
])('takes all who stand below "%s" in a list without numbers', (heading) => {
  const made = ['Họ và tên', 'Địa chỉ', 'Chủ hộ'].map((label) =>
    newField({ id: label, sheet: 'Word', label }),
  );
  // The first of them seems to name a column.
  const people = ['Lò Thị Inh|Xóm 5|Chủ hộ', 'TRẦN VĂN PẢN|Xóm 6|Chồng', 'Thảo|Xóm 6|Con'];
  const lines = [`${heading}|Địa chỉ|Quan hệ`, ...people];
  const rows = lines.map((line, number) => ({ number, cells: line.split('|') }));
  const place = { row: 0, column: 2 };
  const pasted = pasteIntoBatch([], batchColumns(made, DEFAULT_PROFILE), place, { rows, hidden: [] });
  // The third column, "Quan hệ", belongs to no field, so "Chủ hộ" in the first row must neither
  // fill the field of that name nor turn the row into headings.
  expect(pasted.rows.map(({ values }) => Object.values(values).join('|'))).toEqual([
    'Lò Thị Inh|Xóm 5',
    'TRẦN VĂN PẢN|Xóm 6',
    'Thảo|Xóm 6',
  ]);
});

// Fields get their labels directly here, and the last entry says whether the note asks for another
// look. "Số" below the heading of an identity card or passport is not the number of the paper, but
// below that of a decision it is. "Kính gửi" gives up the column of names when "Tôi tên là" stands
// beside it with a post, yet takes it when the list is of customers.
it.each([
  ['Số, Họ và tên', 'TT|Họ và tên|Căn cước công dân|</TT|Họ và tên|Số|Ngày cấp', '- b', false],
  ['Số, Họ và tên', 'TT|Họ và tên|Hộ chiếu|</TT|Họ và tên|Số|Ngày cấp', '- b', false],
  ['Số, Họ và tên', 'TT|Họ và tên|Quyết định|</TT|Họ và tên|Số|Ngày', 'c b', false],
  ['Kính gửi, Tôi tên là, Chức vụ', 'TT|Họ và tên|Chức vụ', '- b c', false],
  ['Kính gửi, Bộ phận, Tên tôi là', 'TT|Họ và tên|Bộ phận', '- c b', false],
  ['Kính gửi, Ông (Bà), Chức vụ', 'TT|Họ và tên|Chức vụ', '- b c', false],
  ['Kính gửi, Nội dung, Ông (Bà)', 'TT|Họ và tên|Nội dung', 'b c -', false],
  ['Kính gửi, Tối, Tới, Tỏi', 'TT|Họ và tên|Tối|Tỏi', 'b c - d', false],
  ['Kính gửi, Tôi tên là, Là phụ huynh của em', 'TT|Họ và tên|Lớp', '- - b', false],
  ['Kính gửi, Tôi tên là, Là phụ huynh của em', 'TT|Họ và tên|Số điện thoại', '- - b', true],
  ['Kính gửi, Tôi tên là', 'TT|Họ và tên|Lớp', '- b', true],
  ['Kính gửi, Tôi tên là, Số tiền', 'TT|Khách hàng|Số tiền', 'b - c', false],
  ['Tôi tên là, Chức vụ', 'TT|Họ và tên|Chức vụ', 'b c', false],
  ['Ông bà, Họ và tên', 'TT|Ông bà|Họ và tên/1|Bà|Lò Thị Inh', 'Bà Lò Thị Inh', false],
  ['Ông bà, Người nhận', 'TT|Ông bà|Họ và tên/1|Bà|Lò Thị Inh', 'Bà Lò Thị Inh', false],
])('fills the blanks %s below %s from %s', (labels, headings, expected, isUnsure) => {
  const made = labels.split(', ').map((label) => newField({ id: label, sheet: 'Word', label }));
  // In the last two cases the part behind the slash is a person, not a second row of headings.
  // That person is then the first row, and the record a|b|c|d comes after it.
  const rows = [...headings.split('/'), 'a|b|c|d'].map((line, index) => ({
    number: index + 1,
    cells: line.split('|').map((cell) => (cell === '<' ? null : cell)),
  }));
  const taken = rowsFromTable([{ name: '', rows, hidden: [] }], batchColumns(made, DEFAULT_PROFILE))!;
  expect(made.map(({ id }) => taken.rows[0]?.values[id] || '-').join(' ')).toBe(expected);
  expect(taken.note.includes('Hãy xem lại')).toBe(isUnsure);
});

// A person goes before numbers, days and reasons, and the pupil before the teacher. Whoever signs
// names no paper: there the subject does, and only with its first line. Without a name the number
// 22 is used, and with nothing filled in the row number 7 that is passed below.
it.each([
  ['Số, Ngày, Họ và tên, Lý do', '22|5/1/2027|Lò Thị Inh|Nghỉ ốm', 'Lò Thị Inh'],
  ['Kính gửi, Giáo viên, Học sinh', 'Ban giám hiệu|Lê Thị Sương|Lò Thị Inh', 'Lò Thị Inh'],
  ['Biển số, Lái xe', '29B-012.34|Lò Thị Inh', 'Lò Thị Inh'],
  [', Họ và tên', 'Loại A|Lò Thị Inh', 'Lò Thị Inh'],
  ['Nội dung, Địa chỉ khách hàng, Người ký', 'Họp tổ\nlần 2|Huế|Lò Thị Inh', 'Họp tổ'],
  ['Số, Họ và tên', '22|', '22'],
  ['Số, Họ và tên', '|', '7'],
])('calls the paper with %s of %j after %s', (labels, line, name) => {
  const made = labels.split(', ').map((label) => newField({ id: label, sheet: 'Word', label }));
  const values = Object.fromEntries(line.split('|').map((text, index) => [made[index]!.id, text]));
  const title = batchTitle({ ...newBatchRow(), values }, batchColumns(made, DEFAULT_PROFILE), 'Giấy báo', 7);
  expect(title).toBe(`Giấy báo - ${name}`);
});

it('calls no paper of a batch after what comes again and again', () => {
  const made = ['Lái xe', 'Số'].map((label) => newField({ id: label, sheet: 'Word', label }));
  const rows = ['An|45', 'Ba|46', 'An|47', 'Ba|48'].map((line) => {
    const [driver = '', number = ''] = line.split('|');
    return { ...newBatchRow(), values: { [made[0]!.id]: driver, [made[1]!.id]: number } };
  });
  // An and Ba each drive twice, so their names would give pairs of equal titles; the numbers 45 to
  // 48 tell the papers apart. This can only be seen with all rows at hand, which is what the last
  // argument is for.
  const titles = rows.map((row) => batchTitle(row, batchColumns(made, DEFAULT_PROFILE), 'Phiếu', 1, rows));
  expect(titles).toEqual(['Phiếu - 45', 'Phiếu - 46', 'Phiếu - 47', 'Phiếu - 48']);
});

it('asks for a look at columns that may mean something else', () => {
  const labels = ['Họ và tên', 'Số điện thoại', 'Phòng'];
  const made = labels.map((label) => newField({ id: label, sheet: 'Word', label }));
  // The phone number stands behind the mother's name, so it may be hers and not the child's.
  const lines = ['Họ và tên trẻ|Số phòng|Tổ|Họ tên mẹ|Số điện thoại', 'An|12|3|Hoa|0912 000 111'];
  const rows = lines.map((text, index) => ({ number: index + 1, cells: text.split('|') }));
  const taken = rowsFromTable([{ name: '', rows, hidden: [] }], batchColumns(made, DEFAULT_PROFILE));
  // Title and number are missing from the list, while the two doubtful columns are taken and
  // named. The text breaks off inside the second reason, whose wording is left open.
  expect(taken?.note).toContain(
    'Không có cột: Tên tờ trình, Số / ký hiệu. Hãy xem lại: Số điện thoại (có thể là của người khác trong danh sách). Hãy xem lại: Phòng (',
  );
});

// In the first case "Tổ 1" is left out, whose 17 is the sum of the 9 and 8 above it, while a
// committee with an amount of its own stays. In the second a company is kept although its name
// begins like a total, and the two lines of signatures go. In the third a group stands in the
// column of posts right below the headings, and nobody after it may be lost.
it.each([
  [
    'companies among people',
    'Họ và tên|Lương cơ bản\nTrần Văn An|9\nBan Chấp hành Đoàn xã|8\nTổ 1|17\nLê Thị Ba|7\nVũ Văn Tư|6',
    ['Trần Văn An', 'Ban Chấp hành Đoàn xã', 'Lê Thị Ba', 'Vũ Văn Tư'],
  ],
  [
    'companies, but nobody who signs below them',
    'STT|Họ tên (đơn vị)|Quê\n1|Công ty An Phát|Vinh\n|Tổng công ty Sông Đà|Hà Nội\n|Thủ quỹ|Giám đốc\n|Lê Thị Ba|Vũ Văn Tư',
    ['Công ty An Phát', 'Tổng công ty Sông Đà'],
  ],
  [
    'people below the name of a group that stands right below the headings',
    'STT|Họ và tên|Chức vụ\n||Cán bộ quản lý\n1|Trần Văn An|Giám đốc\n2|Lê Thị Ba|Thủ kho',
    ['Trần Văn An', 'Lê Thị Ba'],
  ],
])('takes %s', (_, list, names) => {
  expect(take(list).people?.map((values) => values.split('|')[0])).toEqual(names);
});

it('takes the people of a group whose line names a post that also signs', () => {
  // "Thư ký:" would end the list if it were taken for a signature. Here it heads a group, as does
  // "Thành viên:", and people with posts go on below both.
  const { people } = take(
    'Họ tên|Chức vụ\nAn|Trưởng phòng\nThư ký:|\nBình|Kế toán\nThành viên:|\nCúc|Lái xe\nDung|Lái xe',
  );
  expect(people).toEqual(['An|Trưởng phòng||', 'Bình|Kế toán||', 'Cúc|Lái xe||', 'Dung|Lái xe||']);
});

it('takes the people of several lists whose names stand behind other details', () => {
  const labels = ['Số báo danh', 'Họ và tên'];
  const made = labels.map((label) => newField({ id: label, sheet: 'Word', label }));
  // The second list has no column for the candidate number, so its names are in another place than
  // in the first. Bình has neither number but belongs to the list, while "(trống)" counts as no
  // name.
  const lines = ['STT|SBD|Họ và tên', '1|01|An', '||Bình', 'STT|Họ và tên', '1|Cúc', '2|(trống)'];
  const rows = lines.map((line, index) => ({ number: index + 1, cells: line.split('|') }));
  const taken = rowsFromTable([{ name: '', rows, hidden: [] }], batchColumns(made, DEFAULT_PROFILE));
  expect(taken?.rows.map(({ values }) => values['Họ và tên'])).toEqual(['An', 'Bình', 'Cúc']);
});

// The column as a whole decides the order. 1/15 can only be month first, which makes 1/4 the 4th
// of January; beside 15/1 it is the 1st of April. A day with a remark stays as written but still
// shows the order. With both 15/1 and 1/20 in the column there is no single order, so nothing is
// read.
it.each([
  ['1/15/2027 1/4/2027', '2027-01-15 2027-01-04'],
  ['15/1/2027 1/4/2027', '2027-01-15 2027-04-01'],
  ['15/1/2027(hoãn) 1/4/2027', '15/1/2027(hoãn) 2027-04-01'],
  ['15/3/52(âm) 5/3/52', '15/3/52(âm) 1952-03-05'],
  ['15/1/2027 1/4/2027 1/20/2027', '15/1/2027 1/4/2027 1/20/2027'],
])('reads the days %s in one order as %s', (days, expected) => {
  const rows = days.split(' ').map((day, index) => `Người ${index}|${day}`);
  const { people } = take(['Họ tên|Ngày sinh', ...rows].join('\n'));
  expect(people?.map((values) => values.split('|')[2]).join(' ')).toBe(expected);
});

// Days without a year get one only if the column allows it. Beside a full day of 2027, and on the
// 10th of January, 15/1 is in 2027, but 31/12 is ten days ago and so in 2026. Beside a day of
// 2026, 15/1 stays as it is. So do birthdays, and days in which 5/2 and 12/26 leave the order
// open.
it.each([
  ['Từ ngày', '15/1 20/1/2027 31/12', '2027-01-15 2027-01-20 2026-12-31'],
  ['Khoá học đến ngày', '10/1 12/5', '10/1 12/5'],
  ['Từ ngày', '15/1 20/1/2026', '15/1 2026-01-20'],
  ['Từ ngày', '5/2 12/26', '5/2 12/26'],
  ['Ngày sinh', '15/1 20/2', '15/1 20/2'],
])('reads on 10/01/2027 in the column "%s" the days %s as %s', (label, days, expected) => {
  // Months count from 0, so this is the 10th of January.
  vi.useFakeTimers({ now: new Date(2027, 0, 10) });
  // Runs also when the test fails, so the fixed clock does not reach the tests after it.
  onTestFinished(() => void vi.useRealTimers());
  const field = newField({ id: 'a', sheet: 'Word', label, type: 'dateTime' });
  const rows = [label, ...days.split(' ')].map((text, number) => ({ number, cells: [text] }));
  const taken = rowsFromTable([{ name: '', rows, hidden: [] }], batchColumns([field], DEFAULT_PROFILE));
  expect(taken?.rows.map(({ values }) => values.a).join(' ')).toBe(expected);
});

it('reads the last day of a span behind its first', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 29) });
  onTestFinished(() => void vi.useRealTimers());
  const labels = ['Từ ngày', 'Đến ngày'];
  const fields = labels.map((label) => newField({ id: label, sheet: 'Word', label, type: 'dateTime' }));
  // On the 29th of December 5/1 has to become a day of 2027, since it ends a span that began on
  // the 28th of December 2026. The first span stays within 2026.
  const rows = [labels, ['21/12', '23/12'], ['28/12', '5/1']].map((cells, number) => ({ number, cells }));
  const taken = rowsFromTable([{ name: '', rows, hidden: [] }], batchColumns(fields, DEFAULT_PROFILE));
  expect(taken?.rows.map(({ values }) => Object.values(values).join(' – '))).toEqual([
    '2026-12-21 – 2026-12-23',
    '2026-12-28 – 2027-01-05',
  ]);
});

// A clock is kept where the label asks for a time, but midnight to the millisecond is only how a
// bare day is stored and is dropped. A label that asks for a day alone loses the clock in any
// case.
it.each([
  ['Thời gian', '2027-01-05 08:30', '2027-01-05 08:30'],
  ['Thời gian', '2027-01-05 00:00:00.000', '2027-01-05'],
  ['Ngày giao dịch', '2027-01-05 08:30', '2027-01-05'],
])('reads for the day "%s" the moment %s as %s', (label, moment, expected) => {
  const field = newField({ id: 'a', sheet: 'Word', label, type: 'dateTime' });
  const list = {
    name: '',
    rows: [label, moment].map((text, number) => ({ number, cells: [text] })),
    hidden: [],
  };
  expect(rowsFromTable([list], batchColumns([field], DEFAULT_PROFILE))?.rows[0]?.values).toEqual({
    a: expected,
  });
});

it.each([
  ['5.000.000 - 300.000', '5.000.000 0 300.000'],
  ['5.000.000 - thỏa thuận', '5.000.000 - thỏa thuận'],
])('reads a dash among the amounts %s as %s', (amounts, expected) => {
  // Splits at spaces except the one before "thuận", so "thỏa thuận" stays one cell and both cases
  // have three. Among nothing but amounts the dash means 0; beside a wage that is still to be
  // agreed it stays a dash.
  const cells = amounts.split(/ (?!thuận)/);
  const { people } = take(['Họ tên|Lương cơ bản', ...cells.map((cell) => `An|${cell}`)].join('\n'));
  expect(people?.map((values) => values.split('|')[3]).join(' ')).toBe(expected);
});

// A cell has both the text it shows and its value. A field of the sheet "Phiếu" gets the exact
// value. One of "Word" gets the shown text if that is the value rounded, as 8653846,15 is to
// 8,653,846. The value 8653846153 is a thousand times what is shown, so the text would be wrong
// and the value is taken.
it.each([
  ['Phiếu', '8653846,15', '8653846,15'],
  ['Word', '8653846,15', '8,653,846'],
  ['Word', '8653846153', '8653846153'],
])('takes for the sheet %s the amount %s, which shows as 8,653,846, as %s', (sheet, value, expected) => {
  const field = newField({ id: 'a', sheet, label: 'Số tiền', type: 'money' });
  const rows = [['Số tiền'], [{ text: '8,653,846', value }]];
  const list = { name: '', rows: rows.map((cells, index) => ({ number: index + 1, cells })), hidden: [] };
  expect(rowsFromTable([list], batchColumns([field], DEFAULT_PROFILE))?.rows[0]?.values).toEqual({
    a: expected,
  });
});
