/*
 * Shows the progress of one classification at a time, with a picker when there are several and a
 * link to the workspace settings when there are none. The choice lives in local state, and
 * withUnclassified completes the options before they become rows.
 */
import { useState } from 'react';
import type { ClassificationProgress, WorkCounts } from '../../../../shared/records/dashboard';
import { Link } from '../../../ui/link';
import './card-link.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Select } from '../../../ui/inputs';
import { ProgressRow } from './progress-row';
import { withUnclassified } from './with-unclassified';

interface ClassificationProgressListProps {
  items: readonly ClassificationProgress[];
  /** Of all the work that the options divide. */
  counts: WorkCounts;
  workspaceId: string;
}

export function ClassificationProgressList({ items, counts, workspaceId }: ClassificationProgressListProps) {
  // Holds the id and not the object, so new figures for the same classification show without
  // another choice. Null means that nothing has been picked yet.
  const [chosenId, setChosenId] = useState<string | null>(null);
  // A chosen id that is no longer in items falls back to the first one. The result is undefined
  // just when items is empty.
  const shown = items.find(({ id }) => id === chosenId) ?? items[0];
  if (!shown)
    return (
      <>
        <p className="muted">{uiTexts.dashboard.noClassifications}</p>
        <Link to={`/w/${workspaceId}/settings`} className="card-link">
          {uiTexts.classification.manage}
        </Link>
      </>
    );
  return (
    <>
      {items.length > 1 ? (
        <Select
          aria-label={uiTexts.dashboard.byClassification}
          value={shown.id}
          onChange={({ target }) => setChosenId(target.value)}
        >
          {items.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
      ) : (
        <p className="muted small">{shown.name}</p>
      )}
      {withUnclassified(shown.options, counts).map((option) => (
        <ProgressRow key={option.id} item={option} />
      ))}
    </>
  );
}
