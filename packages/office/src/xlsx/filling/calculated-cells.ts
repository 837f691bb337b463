import { type CellAddress, parseRange } from '@qor/core/cells';
import { FormulaError } from '../../formula/formula-error';
import { type CellReference, parseReference, referenceText } from '../../formula/references';
import { type Token, tokenize } from '../../formula/tokens';
import { readableFormula } from '../cell-formulas';
import { RangeIndex } from '../range-index';
import type { Sheet } from '../sheet';
import type { Workbook } from '../workbook';

/**
 * They leave texts out without a word, or read them as the computer is set: 50.000 as fifty, and 5/3 as the third of
 * May.
 */
const CALCULATING = new Set(
  (
    'SUM SUMIF SUMIFS SUMPRODUCT PRODUCT SUBTOTAL AVERAGE COUNT MIN MAX ROUND ROUNDUP ROUNDDOWN INT ABS TEXT VALUE ' +
    'DATEDIF DAYS EDATE EOMONTH NETWORKDAYS WORKDAY WEEKDAY DAY MONTH YEAR YEARFRAC HOUR MINUTE'
  ).split(' '),
);
/** Every text is more than a number. */
const ARITHMETIC = /^(?:[-+*/^]|[<>]=?)$/;

/** The references that a formula takes for numbers; none where it cannot be read. */
function numbersIn(formula: string): CellReference[] {
  try {
    const tokens = tokenize(formula).filter(({ kind }) => kind !== 'space');
    const isCalculating = (token: Token | undefined) =>
      token?.kind === 'operator' && ARITHMETIC.test(token.text);
    const open: string[] = [];
    return tokens.flatMap(({ kind, text }, index) => {
      if (kind === 'call' || text === '(') open.push(text.slice(0, -1).toUpperCase());
      if (text === ')') open.pop();
      if (kind !== 'range') return [];
      const isNumber =
        CALCULATING.has(open.at(-1) ?? '') ||
        isCalculating(tokens[index - 1]) ||
        isCalculating(tokens[index + 1]);
      return isNumber ? parseReference(text) : [];
    });
  } catch (error) {
    if (error instanceof FormulaError) return [];
    throw error;
  }
}

function numberRanges(workbook: Workbook): Map<Sheet | null, RangeIndex> {
  const indexes = new Map<Sheet | null, RangeIndex>(
    workbook.sheets.map((sheet) => [sheet, new RangeIndex([])]),
  );
  for (const own of workbook.sheets) {
    for (const cell of own.formulaCells()) {
      for (const { sheet, ...corners } of numbersIn(readableFormula(own, cell) ?? '')) {
        const range = parseRange(referenceText({ ...corners, sheet: null }).replaceAll('$', ''));
        if (range) indexes.get(sheet === null ? own : workbook.sheet(sheet))?.add(range);
      }
    }
  }
  return indexes;
}

export type IsCalculated = (sheet: Sheet, address: CellAddress) => boolean;

/** Tells whether a formula takes a cell for a number. The formulas are read when it is first asked. */
export function calculatedCells(workbook: Workbook): IsCalculated {
  let ranges: ReturnType<typeof numberRanges> | undefined;
  return (sheet, address) => {
    ranges ??= numberRanges(workbook);
    return ranges.get(sheet)?.find(address) !== undefined;
  };
}
