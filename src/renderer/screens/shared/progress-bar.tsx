/*
 * Shows one percentage twice, as the width of a filled track and as text beside it; the track
 * carries the label and values for assistive technology.
 */
import './charts.css';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';

interface ProgressBarProps {
  /** 0 to 100. */
  percent: number;
  /** What makes progress, when it is not a task. */
  label?: string;
  /** Sets another width. */
  className?: string;
}

export function ProgressBar({ percent, label = uiTexts.task.progress, className }: ProgressBarProps) {
  // Nothing rounds or clamps the number here, so it has to arrive ready to show: 42 gives a width
  // of 42% and the text "42%".
  return (
    <span className={classes('progress-bar', className)}>
      <span
        role="progressbar"
        aria-label={label}
        aria-valuenow={percent}
        aria-valuemin={0}
        aria-valuemax={100}
        className="progress-bar__track"
      >
        <span className="progress-bar__fill" style={{ width: `${percent}%` }} />
      </span>
      <span className="progress-bar__text">{percent}%</span>
    </span>
  );
}
