import { grouped } from '@qor/core/item-lists';
import { sum } from '@qor/core/numbers';
import { criterion } from '../criteria';
import { steady } from '../precision';
import {
  CellError,
  type CellValue,
  fail,
  firstOf,
  Matrix,
  readNumber,
  type SingleValue,
  VALUE_ERROR,
} from '../values';
import { asMatrix, average, type EagerFunction, list } from './arguments';

function conditionsOf(pairs: readonly CellValue[]) {
  if (pairs.length === 0 || pairs.length % 2 === 1) fail(VALUE_ERROR);
  return pairs.flatMap((range, index) =>
    index % 2 === 0 ? { values: list(range), passes: criterion(pairs[index + 1]) } : [],
  );
}

/** Criteria that find more than what equals them. */
const SEEKS_MORE = /^[<>=]|[*?~]|^(?:true|false)$/i;

/** What equal values share: letter case does not count, and a text may stand for a number. */
function keyOf(value: SingleValue): number | string | boolean {
  if (value instanceof CellError) return value.code;
  const read = typeof value === 'string' ? (readNumber(value) ?? value.toLowerCase()) : (value ?? '');
  return typeof read === 'number' ? steady(read) : read;
}

type Places = ReadonlyMap<ReturnType<typeof keyOf>, readonly number[]>;

function placesIn(range: Matrix): Places {
  const values = range.flat();
  return new Map(grouped([...values.keys()], (place) => keyOf(values[place]!)));
}

/** How often ranges were searched, and where their equal values stand: a list that marks its duplicates seeks each of its lines. */
const searched = new WeakMap<Matrix, { times: number; places?: Places }>();
/** A running count searches each of its ranges but a few times, and noting all places takes longer than that. */
const FEW_TIMES = 16;

/** The only places of a range that can pass a criterion, or null where it must be gone through. */
function equalPlaces(range: CellValue, wanted: CellValue): readonly number[] | null {
  const value = firstOf(wanted) ?? 0;
  if (!(range instanceof Matrix) || (typeof value === 'string' && SEEKS_MORE.test(value))) return null;
  const search = searched.get(range) ?? { times: 0 };
  searched.set(range, search);
  search.times += 1;
  if (search.times <= FEW_TIMES) return null;
  search.places ??= placesIn(range);
  return search.places.get(keyOf(value)) ?? [];
}

/** How many values of their ranges COUNTIF and COUNTIFS needn't look at. */
export function passedOver(args: readonly CellValue[]): number {
  const places = equalPlaces(args[0], args[1]);
  if (!places) return 0;
  const values = sum(args.map((value) => (value instanceof Matrix ? value.flat().length : 0)));
  return values * (1 - places.length / list(args[0]).length);
}

/** The places that pass every pair of a range and its criterion; ranges are matched in reading order. */
function matching(pairs: readonly CellValue[]): number[] {
  const conditions = conditionsOf(pairs);
  const places: number[] = [];
  for (const place of equalPlaces(pairs[0], pairs[1]) ?? conditions[0]!.values.keys()) {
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
