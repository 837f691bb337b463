import { sum } from '@qor/core/numbers';
import { criterion } from '../criteria';
import { type CellValue, fail, VALUE_ERROR } from '../values';
import { asMatrix, average, type EagerFunction, list } from './arguments';

function conditionsOf(pairs: readonly CellValue[]) {
  if (pairs.length === 0 || pairs.length % 2 === 1) fail(VALUE_ERROR);
  return pairs.flatMap((range, index) =>
    index % 2 === 0 ? { values: list(range), passes: criterion(pairs[index + 1]) } : [],
  );
}

/** The places that pass every pair of a range and its criterion; ranges are matched in reading order. */
function matching(pairs: readonly CellValue[]): number[] {
  const conditions = conditionsOf(pairs);
  const places: number[] = [];
  for (let place = 0; place < conditions[0]!.values.length; place += 1) {
    if (conditions.every(({ values, passes }) => passes(values[place]))) places.push(place);
  }
  return places;
}

/** Where empty cells pass, those below the used rows of a whole column count too. */
function countMatching(...pairs: CellValue[]): number {
  const places = matching(pairs);
  const { cellsBelow } = asMatrix(pairs[0]);
  const countsBelow = cellsBelow > 0 && conditionsOf(pairs).every(({ passes }) => passes(null));
  return places.length + (countsBelow ? cellsBelow : 0);
}

/** The numbers of a range at these places; all else there is passed over, errors too. */
function pick(range: CellValue, places: readonly number[]): number[] {
  const values = list(range);
  return places.map((place) => values[place]).filter((value) => typeof value === 'number');
}

export const CONDITIONS = {
  SUMIF: (range, wanted, values = range) => sum(pick(values, matching([range, wanted]))),
  SUMIFS: (values, ...pairs) => sum(pick(values, matching(pairs))),
  COUNTIF: (range, wanted) => countMatching(range, wanted),
  COUNTIFS: countMatching,
  AVERAGEIF: (range, wanted, values = range) => average(pick(values, matching([range, wanted]))),
  AVERAGEIFS: (values, ...pairs) => average(pick(values, matching(pairs))),
} satisfies Readonly<Record<string, EagerFunction>>;
