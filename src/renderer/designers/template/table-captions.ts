import { isCounterHeading, SURE_TOTAL } from '@qor/core/report-suggestions';
import type { RenderedPages, TableCellPlace } from '@qor/office/page-model';
import { isHeading } from './column-headings';

/*
 * What a table of a Word document calls a value: the words beside it where its line has pairs, "Họ và tên | Đỗ Minh Trí", and
 * otherwise the heading above it.
 */

interface Cell extends TableCellPlace {
  text: string;
  /** Those of its paragraphs. */
  texts: string[];
  isBold: boolean;
}

/** Who signs, and how: "PGS.TS. Trần Quốc Bảo", "Đại tá Lê Văn Hùng", "(Ký, ghi rõ họ tên)". "Số CCCD" is no name. */
const SIGNED =
  /^(?:\(|(?:Đã k|K)ý(?!\p{L})|(?:[^\s.]*\.\S*\s+)*(?:\p{Lu}\p{Ll}+\s\p{Ll}+\s+)?(?:(?:\p{Lu}\p{Ll}*(?:[\s-]+|$)){2,6}|(?:\p{Lu}+(?:\s+|$)){2,6})$)/u;
/** Beside those who get a paper stands who signs it. */
const RECIPIENTS = /^nơi nhận\s*:/i;

/** The rows of the table in which a paragraph stands. A merged cell is in all of its rows. */
function rowsAround(
  number: number,
  { cells = [], paragraphs = [] }: Pick<RenderedPages, 'cells' | 'paragraphs'>,
): Cell[][] {
  const own = cells.find((cell) => cell.paragraphs.includes(number));
  const byNumber = new Map(paragraphs.map((paragraph) => [paragraph.number, paragraph]));
  const rows: Cell[][] = [];
  for (const cell of cells.filter(({ table }) => table === own?.table)) {
    const written = cell.paragraphs.flatMap((one) => byNumber.get(one) ?? []);
    const texts = written.map(({ text }) => text.normalize('NFC').trim());
    const isBold = written.some(({ look }, index) => look.bold && texts[index]);
    const read = { ...cell, texts, text: texts.join('\n').trim(), isBold };
    // A cell is listed for each of its pages.
    for (let row = cell.row; row < cell.row + cell.rowSpan; row += 1) {
      const line = rows[row] ?? [];
      line[cell.column] = read;
      rows[row] = line;
    }
  }
  return Array.from(rows, (row = []) => row.filter(Boolean));
}

const isOver = (upper: Cell, lower: Cell) =>
  upper.column <= lower.column && upper.column + upper.columnSpan >= lower.column + lower.columnSpan;

/** Whether a row names the columns below it: in bold letters, or beside "STT". */
function hasHeadings(row: readonly Cell[]): boolean {
  const filled = row.filter(({ text }) => text);
  const isMarked = filled.every(({ isBold }) => isBold) || isCounterHeading(filled[0]!.text);
  return filled.length > 1 && isMarked && filled.every(({ text }) => isHeading(text));
}

/** Whether what stands before some values in a table says what they are. Where people sign, names stand there, or nothing. */
function areCaptions(column: readonly Cell[], values: readonly Cell[], table: readonly Cell[]): boolean {
  const areWords = column.every(({ text }) => /^\p{L}[^\d(]*$/u.test(text) && !SIGNED.test(text));
  const isFilled = column.length > 2 || table.some(({ text }) => /\d/.test(text));
  return areWords && isFilled && values.length <= column.length;
}

/** Empty for the words of the form itself, and for the names of those who sign. */
export function captionInTable(
  number: number,
  rendered: Pick<RenderedPages, 'cells' | 'paragraphs'>,
): string {
  const rows = rowsAround(number, rendered);
  const row = rows.find((cells) => cells.some(({ paragraphs }) => paragraphs.includes(number)));
  const own = row?.find(({ paragraphs }) => paragraphs.includes(number));
  const filled = row?.filter(({ text }) => text) ?? [];
  const [first] = filled;
  if (!row || !own || !first || RECIPIENTS.test(first.text) || hasHeadings(row)) return '';
  const isNumbered = /^\W*\d/.test(row[0]!.text);
  if (SURE_TOTAL.test(own.text) || (!isNumbered && filled.every(({ text }) => SIGNED.test(text)))) return '';

  // The number of the line is no part of a pair, nor is a photo beside several. The colon may have a column of its own.
  const line = row.filter(
    (cell) => cell.text !== ':' && cell.rowSpan <= own.rowSpan && !(isNumbered && cell === row[0]),
  );
  const place = line.indexOf(own);
  const before = line.slice(0, Math.max(0, place)).findLast(({ text }) => text);
  const isParallel = before?.texts.length === own.texts.length;
  const beside = before?.texts[isParallel ? own.paragraphs.indexOf(number) : 0] ?? '';
  // Beside "Ghi chú:" somebody may sign.
  if (beside.endsWith(':') && !isParallel) return '';

  const headings = (rows.slice(0, own.row).findLast(hasHeadings) ?? []).filter(({ text }) => text);
  const heading = headings.find((one) => one.column === own.column && one.columnSpan === own.columnSpan);
  // "Hạnh kiểm | Tốt" and "Tổng cộng | 12" stand below "Môn học | Điểm | Ghi chú", too.
  const isOnlyValue = !isNumbered && filled.length === 2 && own === filled[1] && !SIGNED.test(first.text);
  if (heading && (isNumbered || headings.length > 2)) return isOnlyValue ? first.text : heading.text;

  const table = rows.flat().filter(({ text }) => text);
  const column = table.filter((cell) => cell.column === before?.column && !isOver(cell, own));
  const values = table.filter((cell) => cell.column === own.column);
  const isPair = place % 2 === 1 && line.length % 2 === 0;
  return isPair && areCaptions(column, values, table) ? beside : '';
}
