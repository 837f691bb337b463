import type { CellAddress } from '@qor/core/cells';
import { isDateCode } from '@qor/office/formula/format';
import type { ReadRow, ReadSheet } from '@qor/office/tables/read-table';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import type { CellStyle } from '@qor/office/xlsx/styles';
import { cellAt, cellCovering, styleOf, withDecimalPoint } from './grid';
import { type CellSelection, selectedLines } from './selection';

const HTML_BORDER_CSS = new Map([
  ['medium', '1.5pt solid'],
  ['thick', '2.5pt solid'],
  ['double', '2.5pt double'],
  ['dashed', '.5pt dashed'],
  ['dotted', '.5pt dotted'],
]);

/** A tab, a line break, a field in quotes, or any other run. A carriage return on its own matches nothing. */
const PIECE = /\t|\r?\n|"((?:[^"]|"")*)"(?=\t|\r?\n|$)|[^\t\r\n]+/g;

const HIDDEN_ROW = /<tr(?=[^>]*display:\s*none)/gi;

/** The window's content security policy would report each of them, even in a document that is only read. */
const HTML_STYLES = /<style.*?<\/style>|\sstyle=(?:"[^"]*"|'[^']*')/gis;

function positionsOf(selection: CellSelection): CellAddress[][] {
  const { row, column } = selection.from;
  return Array.from({ length: selectedLines(selection, 'row') }, (_, down) =>
    Array.from({ length: selectedLines(selection, 'column') }, (_, across) => ({
      row: row + down,
      column: column + across,
    })),
  );
}

/** One cell of a tab-separated text. */
export function quotedField(text: string): string {
  return /[\t\n"]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** The selected cells as tab-separated text, as spreadsheets exchange it. */
export function formatClipboardTable(view: SheetGrid, selection: CellSelection): string {
  return positionsOf(selection)
    .map((row) => row.map((position) => quotedField(cellAt(view, position)?.text ?? '')).join('\t'))
    .join('\n');
}

/** The selected cells as one would type them: a number with three decimals would else arrive as thousands. */
export function typedRows(view: SheetGrid, selection: CellSelection): string[][] {
  return positionsOf(selection).map((row) =>
    row.map((position) => {
      const cell = cellAt(view, position);
      return cell?.isNumber ? withDecimalPoint(cell.raw) : (cell?.text ?? '');
    }),
  );
}

/** Rows of texts, which may differ in length. There is always at least one cell. */
function parseClipboardTable(text: string): string[][] {
  const rows = [['']];
  for (const [piece, quoted] of text.replace(/\r?\n$/, '').matchAll(PIECE)) {
    const row = rows.at(-1)!;
    if (piece === '\t') row.push('');
    else if (piece.endsWith('\n')) rows.push(['']);
    else row[row.length - 1] += quoted?.replaceAll('""', '"') ?? piece;
  }
  return rows;
}

/** As a browser would show it, with a line for each paragraph. */
function htmlCellText(cell: HTMLTableCellElement): string {
  const texts = cell.ownerDocument.createTreeWalker(cell, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    texts.currentNode.nodeValue = texts.currentNode.nodeValue!.replace(/[ \t\r\n]+/g, ' ');
  }
  for (const lineBreak of cell.querySelectorAll('br, p, li, tr')) lineBreak.after('\n');
  return cell.textContent.replace(/ *\n */g, '\n').trim();
}

/** `cover` answers what stands in the positions that a merged cell covers, by default nothing, as in tab-separated text. */
function htmlTableRows<Covered = string>(
  { rows }: HTMLTableElement,
  cover: (text: string, across: number) => string | Covered = () => '',
): (string | Covered)[][] {
  const texts = Array.from(rows, (): (string | Covered)[] => []);
  for (const [index, { cells }] of [...rows].entries()) {
    let column = 0;
    for (const cell of cells) {
      while (texts[index]![column] !== undefined) column += 1;
      const text = htmlCellText(cell);
      for (const row of texts.slice(index, index + cell.rowSpan)) {
        for (let across = 0; across < cell.colSpan; across += 1) row[column + across] = cover(text, across);
      }
      texts[index]![column] = text;
    }
  }
  return texts.map((row) => Array.from(row, (text = '') => text));
}

function copiedTable(data: DataTransfer): HTMLTableElement | null {
  const html = data.getData('text/html').replace(HIDDEN_ROW, '<tr hidden').replace(HTML_STYLES, '');
  return new DOMParser().parseFromString(html, 'text/html').querySelector('table');
}

const lettersOf = (words: string) => words.replace(/\s/g, '');

/**
 * The rows that another program has copied. Word processors put every paragraph of a table on a line of its own, some
 * without any tabs: where the text has the words of the clipboard's HTML table but more rows, the table has the shape.
 */
export function readClipboardTable(data: DataTransfer, table = copiedTable(data)): string[][] {
  const text = data.getData('text/plain');
  const rows = parseClipboardTable(text);
  if (!table || table.rows.length >= rows.length) return rows;
  const cells = htmlTableRows(table);
  return lettersOf(cells.flat().join('')) === lettersOf(text) ? cells : rows;
}

/**
 * The rows of a copied list as its sheet shows them. Only the clipboard's HTML tells which rows of the text are hidden,
 * which are either marked or missing there, and which cells are merged.
 */
export function readClipboardList(data: DataTransfer): Omit<ReadSheet, 'name'> {
  const table = copiedTable(data);
  const texts = readClipboardTable(data, table);
  const merged = table && htmlTableRows(table, (text, across) => (across > 0 ? null : text));
  const shown = [...(table?.rows ?? [])].flatMap((row, index) =>
    row.hidden ? [] : [{ letters: lettersOf(row.textContent), cells: merged![index]! }],
  );
  const rows: ReadRow[] = [];
  const hidden: number[] = [];
  for (const [index, cells] of texts.entries()) {
    const own = shown[rows.length];
    if (own?.letters === lettersOf(cells.join(''))) {
      rows.push({ number: index + 1, cells: cells.map((text, place) => text || (own.cells[place] ?? null)) });
    } else hidden.push(index + 1);
  }
  if (table && rows.length === shown.length) return { rows, hidden };
  return { rows: texts.map((cells, index) => ({ number: index + 1, cells })), hidden: [] };
}

function escapeHtml(text: string): string {
  return text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');
}

/**
 * What a number is worth, as spreadsheets tell each other beside its text: in another country "412,000" is 412. A number
 * that shows as a date has none here, for its text is what one would type.
 */
function valueAttributes({ isNumber, raw }: GridCell, { numberFormat }: CellStyle): string {
  if (!isNumber || !/^-?\d+(\.\d+)?$/.test(raw) || isDateCode(numberFormat)) return '';
  // The format is written as the United States write it, whose language has the number 1033.
  return ` x:num="${raw}" sdval="${raw}" sdnum="1033;0;${escapeHtml(numberFormat)}"`;
}

/** A format code within quotes of a style sheet, with every sign escaped as spreadsheets do it. */
const formatCss = (code: string) =>
  code.replace(/[^\p{L}\p{N}]/gu, (sign) => (sign === '"' ? '\\0022' : `\\${sign}`));

function cellStyleCss({ font, fill, horizontal, vertical, wrap, border, numberFormat }: CellStyle): string {
  const borders = (['top', 'right', 'bottom', 'left'] as const).map((side) => {
    const line = border?.[side];
    return line && `border-${side}:${HTML_BORDER_CSS.get(line.style) ?? '.5pt solid'} ${line.color}`;
  });
  const declarations = [
    `font-family:'${font.name.replaceAll("'", '')}'`,
    `font-size:${font.size}pt`,
    font.bold && 'font-weight:700',
    font.italic && 'font-style:italic',
    font.underline && 'text-decoration:underline',
    font.color && `color:${font.color}`,
    fill && `background:${fill}`,
    ['left', 'center', 'right', 'justify'].includes(horizontal) && `text-align:${horizontal}`,
    ['top', 'bottom'].includes(vertical) && `vertical-align:${vertical}`,
    vertical === 'center' && 'vertical-align:middle',
    wrap && 'white-space:normal',
    numberFormat !== 'General' && `mso-number-format:"${formatCss(numberFormat)}"`,
    ...borders,
  ];
  return declarations.filter(Boolean).join(';');
}

/** The selected cells with their looks. A merged cell keeps its spans, also where they reach beyond the selection. */
export function rangeToHtmlTable(view: SheetGrid, selection: CellSelection): string {
  function cellHtml(position: CellAddress): string {
    const [cell, covering] = [cellAt(view, position), cellCovering(view, position)];
    const isSpanned =
      !cell && covering && covering.row >= selection.from.row && covering.column >= selection.from.column;
    if (isSpanned) return '';
    const span = (name: string, count = 1) => (count > 1 ? ` ${name}="${count}"` : '');
    const spans = span('rowspan', cell?.rowSpan) + span('colspan', cell?.columnSpan);
    const look = styleOf(view, cell);
    const value = cell ? valueAttributes(cell, look) : '';
    const style = escapeHtml(cellStyleCss(look));
    return `<td${spans}${value} style="${style}">${escapeHtml(cell?.text ?? '').replaceAll('\n', '<br>')}</td>`;
  }
  const rows = positionsOf(selection).map((row) => `<tr>${row.map(cellHtml).join('')}</tr>`);
  return `<table xmlns:x="urn:schemas-microsoft-com:office:excel" style="border-collapse:collapse">${rows.join('')}</table>`;
}
