/*
 * Decides for each argument of a function whether it is handed over as a whole range or as one
 * cell. The function tables are imported as types alone, so that their keys can be demanded of
 * RULES.
 */
import type { AGGREGATION } from './aggregation';
import type { CONDITIONS } from './conditions';
import type { LOOKUPS } from './lookups';
import type { WORKDAYS } from './workdays';

/** Whether a function takes the argument at this place, counted from 0, as a whole range. */
type RangeRule = (index: number) => boolean;

const always: RangeRule = () => true;
const isEven: RangeRule = (index) => index % 2 === 0;
const afterFirst: RangeRule = (index) => index > 0;
/**
 * For SUMIFS: the range to add up at 0, then ranges at 1 and 3 with their conditions at 2 and 4.
 */
const firstAndOdd: RangeRule = (index) => index === 0 || !isEven(index);

function at(...places: number[]): RangeRule {
  return (index) => places.includes(index);
}

/** Without a rule here they would get one cell of a range, and give #VALUE!. */
type RangeFunction = keyof (typeof AGGREGATION & typeof CONDITIONS & typeof LOOKUPS & typeof WORKDAYS);

/**
 * AND, CONCAT and others from tables outside RangeFunction are not demanded by the type, so
 * leaving one out raises no type error.
 */
const RULES: Readonly<Record<string, RangeRule> & Record<RangeFunction, RangeRule>> = {
  SUM: always,
  AVERAGE: always,
  MIN: always,
  MAX: always,
  MEDIAN: always,
  COUNT: always,
  COUNTA: always,
  COUNTBLANK: always,
  PRODUCT: always,
  SUMPRODUCT: always,
  AND: always,
  OR: always,
  XOR: always,
  CONCAT: always,
  CONCATENATE: always,
  TEXTJOIN: always,
  ROWS: always,
  COLUMNS: always,
  SUBTOTAL: afterFirst,
  LARGE: at(0),
  SMALL: at(0),
  RANK: at(1),
  SUMIF: at(0, 2),
  AVERAGEIF: at(0, 2),
  COUNTIF: at(0),
  SUMIFS: firstAndOdd,
  AVERAGEIFS: firstAndOdd,
  COUNTIFS: isEven,
  VLOOKUP: at(1),
  HLOOKUP: at(1),
  LOOKUP: at(1, 2),
  XLOOKUP: at(1, 2),
  MATCH: at(1),
  INDEX: at(0),
  NETWORKDAYS: at(2),
  WORKDAY: at(2),
};

/**
 * A name without a rule gets single cells.
 */
export function takesRange(name: string, index: number): boolean {
  return RULES[name]?.(index) ?? false;
}
