/*
 * Works out how much of the overall work the options of a classification leave uncovered, and
 * appends it as one more row.
 */
import type { WorkCounts, WorkProgress } from '../../../../shared/records/dashboard';
import { uiTexts } from '../../../texts/ui-texts';

const FIGURES = ['total', 'done', 'overdue'] as const;

/** The options of a classification, and the work that has none of them. */
export function withUnclassified(options: readonly WorkProgress[], counts: WorkCounts): WorkProgress[] {
  // For each figure, overall count minus the options: 5 done with 1 and 3 in the options leaves 1.
  const [total = 0, done = 0, overdue = 0] = FIGURES.map((figure) =>
    options.reduce((rest, option) => rest - option[figure], counts[figure]),
  );
  if (total <= 0) return [...options];
  const rest = {
    id: 'none',
    name: uiTexts.dashboard.unclassified,
    color: 'slate',
    total,
    done,
    overdue,
  } as const;
  return [...options, rest];
}
