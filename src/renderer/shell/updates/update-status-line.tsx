/*
 * Turns one update state into the lines a user reads about it. The state comes in whole as a prop,
 * so nothing is fetched or remembered here. phaseText picks at most one sentence for the phase,
 * and the component adds the bar, size, error and time of the last check, each under its own
 * condition.
 */
import { formatDateTime, formatFileSize } from '@qor/core/formats';
import type { UpdateState } from '../../../shared/records/updates';
import './update-status-line.css';
import { errorText } from '../../client/app-error';
import { uiTexts } from '../../texts/ui-texts';
import { downloadPercent } from './download-percent';

/**
 * Null means there is no sentence to show, as while downloading before any progress is known; the
 * component then leaves the paragraph out.
 */
function phaseText({ phase, progress, update, checkedAt, error }: UpdateState): string | null {
  if (phase === 'checking') return uiTexts.update.checking;
  if (phase === 'downloading' && progress) return uiTexts.update.downloading(downloadPercent(progress));
  if (update && (phase === 'ready' || phase === 'installing')) return uiTexts.update.ready(update.version);
  if (update && phase === 'available') return uiTexts.update.available(update.version);
  // An error silences "up to date", since a failed check proves nothing. Comparing with null lets
  // a time of 0 still count as a check.
  return phase === 'idle' && checkedAt !== null && !error ? uiTexts.update.upToDate : null;
}

export function UpdateStatusLine({ state }: { state: UpdateState }) {
  const { phase, progress, update, error, checkedAt } = state;
  const text = phaseText(state);
  return (
    <div role="status">
      {text && <p>{text}</p>}
      {phase === 'downloading' && progress && (
        <progress
          className="update-progress"
          aria-label={uiTexts.update.title}
          max={100}
          value={downloadPercent(progress)}
        />
      )}
      {update && phase !== 'idle' && (
        <p className="muted small">{uiTexts.update.size(formatFileSize(update.size))}</p>
      )}
      {error && <p className="update-error">{errorText(error)}</p>}
      {checkedAt !== null && (
        <p className="muted small">{uiTexts.update.checkedAt(formatDateTime(checkedAt))}</p>
      )}
    </div>
  );
}
