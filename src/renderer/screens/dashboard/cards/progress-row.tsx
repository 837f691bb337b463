/*
 * Draws one line of progress, with a name, the figures and a bar, for a workspace or a
 * classification option. The id is not part of the input because the callers use it themselves, as
 * a key or in a link.
 */
import type { WorkProgress } from '../../../../shared/records/dashboard';
import './progress-row.css';
import { uiTexts } from '../../../texts/ui-texts';
import { ColorDot } from '../../../ui/color-dot';

/** How far the work of one workspace or option has come. */
export function ProgressRow({ item }: { item: Omit<WorkProgress, 'id'> }) {
  // Without any work, total && ... stops at 0, so the bar gets "0%" and not "NaN%"; 1 done of 4
  // gives "25%".
  const { name, color, total, done, overdue } = item;
  return (
    <span className="progress-row">
      <span className="progress-row__line">
        <ColorDot color={color} />
        <span className="progress-row__name one-line" title={name}>
          {name}
        </span>
        {overdue > 0 && (
          <span className="progress-row__overdue">
            {`${overdue} ${uiTexts.dashboard.overdue.toLowerCase()}`}
          </span>
        )}
        <span className="muted">{`${done}/${total}`}</span>
      </span>
      <span className="progress-row__track">
        <span className="progress-row__fill" style={{ width: `${total && (done / total) * 100}%` }} />
      </span>
    </span>
  );
}
