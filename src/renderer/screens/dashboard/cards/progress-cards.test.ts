/*
 * Checks withUnclassified with work left over and with none left over.
 */
import { expect, it } from 'vitest';
import { withUnclassified } from './progress-cards';

const OPTIONS = [
  { id: 'a', name: 'Thuế', color: 'teal', total: 4, done: 1, overdue: 1 },
  { id: 'b', name: 'Kế toán', color: 'blue', total: 3, done: 3, overdue: 0 },
] as const;
const COUNTS = { todo: 0, inProgress: 0 };

it('adds the work that has no option, if there is any', () => {
  // The two options add up to 7 total, 4 done and 1 overdue, so 10, 5 and 2 leave 3, 1 and 1.
  const all = withUnclassified(OPTIONS, { ...COUNTS, total: 10, done: 5, overdue: 2 });
  expect(all.slice(0, 2)).toEqual(OPTIONS);
  expect(all[2]).toMatchObject({ name: 'Chưa phân loại', color: 'slate', total: 3, done: 1, overdue: 1 });
  // These counts equal the sums of the options, so no row is added.
  expect(withUnclassified(OPTIONS, { ...COUNTS, total: 7, done: 4, overdue: 1 })).toEqual(OPTIONS);
});
