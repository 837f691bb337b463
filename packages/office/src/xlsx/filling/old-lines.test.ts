/*
 * Checks how sortRows splits rows into old work, duties and what is left, with each list of rows
 * written as a short string. A mark's position gives its row, and only row numbers are compared.
 */
import { expect, test } from 'vitest';
import { type ListRow, sortRows } from './old-lines';

const KINDS = { '-': 'step', '.': 'plain', T: 'title' } as const;

/** "2+" is the second line, with what came of it, "2" has nothing but its name, and "_" is an empty row. */
function rowOf(text: string, index: number): ListRow {
  // "-+" becomes a step with a result; its number is 0 because Number('-') is NaN.
  const mark = text.replace('+', '');
  return {
    row: index + 1,
    name: text,
    kind: KINDS[mark as keyof typeof KINDS] ?? 'numbered',
    number: Number(mark) || 0,
    hasResult: text.endsWith('+'),
    ...{ isOfWork: false, hasState: false, saysWork: false, isFramed: true, isSure: true },
  };
}

// Duties stand in `left` too, titles in none: "1 2 T 1+" leaves 1, 2 and 4, as the title is the
// second group and work is sought no further.
test.each<[string, old: number[], left: number[], duties?: number[]]>([
  ['1+ 2 3+ 4', [1, 2, 3], [4]],
  ['1 2+ 4+ 4+', [1, 2, 3, 4], []],
  ['1+ 2+ T 3 4', [1, 2], [4, 5]],
  ['1+ 2+ T 1+ 2', [1, 2], [4, 5]],
  ['1+ - 2+ - -+ 3', [1, 2, 3, 4, 5], [6]],
  ['1+ .+ 2+ .+', [1, 2, 3], [4]],
  ['1+ . 2+', [1], [2, 3]],
  ['1+ 1+ 2+', [1], [2, 3]],
  ['1+ T 2+', [1], [3]],
  ['1 2 3', [], [1, 2, 3], [1, 2, 3]],
  ['1 .+ 2', [], [1, 2, 3], [1, 2, 3]],
  ['1 2 1+ 2+', [3, 4], [1, 2]],
  ['1 2 T 1+', [], [1, 2, 4], [1, 2]],
  ['1 2 _ 3', [], [1, 2, 4], [1, 2]],
  ['T T 1+ 2', [3], [4]],
  ['.+ . .+ .', [1, 2, 3], [4]],
  ['. .+ . .+', [2], [1, 3, 4]],
  ['.+ T .+', [1], [3]],
  ['-+ 2 -+ -', [1], [2, 3, 4]],
])('sorts the rows %s', (texts, old, left, duties = []) => {
  // "_" yields no row but uses up an index: in "1 2 _ 3" the last line is row 4, and the gap ends
  // the duties at 2.
  const rows = texts.split(' ').flatMap((text, index) => (text === '_' ? [] : rowOf(text, index)));
  const sorted = Object.entries(sortRows(rows));
  const numbers = sorted.map(([name, rows]) => [name, rows.map(({ row }: ListRow) => row)]);
  expect(Object.fromEntries(numbers)).toEqual({ old, left, duties });
});
