import { criterion } from '../criteria';
import { fail, VALUE_ERROR, type Value } from '../values';
import { average, type EagerFunction, list, sum } from './arguments';

/** The places that pass every pair of a range and its criterion; ranges are matched in reading order. */
function matching(pairs: readonly Value[]): number[] {
  if (pairs.length === 0 || pairs.length % 2 === 1) fail(VALUE_ERROR);
  const conditions = pairs.flatMap((range, index) =>
    index % 2 === 0 ? { values: list(range), passes: criterion(pairs[index + 1]) } : [],
  );
  const places: number[] = [];
  for (let place = 0; place < conditions[0]!.values.length; place += 1) {
    if (conditions.every(({ values, passes }) => passes(values[place]))) places.push(place);
  }
  return places;
}

/** The numbers of a range at these places; all else there is passed over, errors too. */
function pick(range: Value, places: readonly number[]): number[] {
  const values = list(range);
  return places.map((place) => values[place]).filter((value) => typeof value === 'number');
}

export const CONDITIONS: Readonly<Record<string, EagerFunction>> = {
  SUMIF: (range, wanted, values = range) => sum(pick(values, matching([range, wanted]))),
  SUMIFS: (values, ...pairs) => sum(pick(values, matching(pairs))),
  COUNTIF: (range, wanted) => matching([range, wanted]).length,
  COUNTIFS: (...pairs) => matching(pairs).length,
  AVERAGEIF: (range, wanted, values = range) => average(pick(values, matching([range, wanted]))),
  AVERAGEIFS: (values, ...pairs) => average(pick(values, matching(pairs))),
};
