import { type CellAddress, rangeContains } from '@qor/core/cells';
import { FormulaError } from '../../formula/formula-error';
import type { CellReference, Corner } from '../../formula/references';
import { fail, REF_ERROR, VALUE_ERROR } from '../../formula/values';
import { unescaped } from '../escapes';
import type { Sheet } from '../sheet';
import { describeTables, type TableShape } from '../tables';
import type { Workbook } from '../workbook';

const TABLE_AND_PART = /^([^[]*)(?:\[(.*)\])?$/s;
const WORDS = /\[((?:[^[\]']|'.)*)\]|[^[\],:]+/gs;
const LINE_END = /\r\n/g;
const ESCAPED = /'(.)/gs;

type Rows = readonly [first: number, last: number];

/** The rows that a word such as "#Totals" means. */
function rowsOf({ range, data }: TableShape, area: string, row: number): Rows {
  switch (area.toLowerCase()) {
    case '#all':
      return [range.from.row, range.to.row];
    case '#headers':
      return data.from > range.from.row ? [range.from.row, range.from.row] : fail(REF_ERROR);
    case '#totals':
      return data.to < range.to.row ? [range.to.row, range.to.row] : fail(REF_ERROR);
    case '#this row':
      return row >= data.from && row <= data.to ? [row, row] : fail(VALUE_ERROR);
    case '#data':
      return [data.from, data.to];
    default:
      throw new FormulaError('table');
  }
}

function columnOf({ range, columns }: TableShape, name: string): number {
  const heading = unescaped(name.replace(ESCAPED, '$1')).toLowerCase().replace(LINE_END, '\n');
  const place = columns.findIndex((column) => column.replace(LINE_END, '\n') === heading);
  // The program that wrote the formula found the column, so its result is worth more than an error.
  if (place < 0) throw new FormulaError('table');
  return range.from.column + place;
}

function corner(row: number, column: number): Corner {
  return { row, column, isRowFixed: true, isColumnFixed: true };
}

/**
 * The tables of a workbook, for formulas that name a part of one: Sales[Amount], Sales[[#This Row],[Price]]. They are read when
 * the first is looked for.
 */
export class TableReferences {
  readonly #workbook: Workbook;
  #tables?: readonly (TableShape & { sheet: Sheet })[];

  constructor(workbook: Workbook) {
    this.#workbook = workbook;
  }

  /** The cells that a name means in the formula of a cell, or null when it names no table. */
  find(text: string, { sheet, address }: { sheet: Sheet; address: CellAddress }): CellReference | null {
    const [, name = '', part = ''] = TABLE_AND_PART.exec(text) ?? [];
    this.#tables ??= this.#workbook.sheets.flatMap((own) =>
      describeTables(own).map((table) => ({ ...table, sheet: own })),
    );
    // Within a table its own name may be left out.
    const table = this.#tables.find((known) =>
      name === ''
        ? known.sheet === sheet && rangeContains(known.range, address)
        : known.name.toLowerCase() === name.toLowerCase(),
    );
    if (!table) return null;
    const words = part.startsWith('[') ? [...part.matchAll(WORDS)].map(([all, word = all]) => word) : [part];
    const areas = words.filter((word) => word.startsWith('#'));
    const rows = (areas.length > 0 ? areas : ['#data']).flatMap((area) => rowsOf(table, area, address.row));
    const columns = words
      .filter((word) => word !== '' && !word.startsWith('#'))
      .map((word) => columnOf(table, word));
    if (columns.length === 0) columns.push(table.range.from.column, table.range.to.column);
    return {
      sheet: table.sheet.name,
      from: corner(Math.min(...rows), Math.min(...columns)),
      to: corner(Math.max(...rows), Math.max(...columns)),
    };
  }
}
