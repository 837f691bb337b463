/*
 * Draws the time left as text inside a ring that fills as the phase goes on, with the phase name
 * and the cycle count below. The remaining time comes from a hook, and its ratio to the planned
 * time sets how much of the ring is drawn.
 */
import { formatCountdown } from '@qor/core/formats';
import type { FocusState } from '../../../shared/records/focus';
import './focus-timer-ring.css';
import { useFocusRemaining } from '../../client/use-focus-remaining';
import { uiTexts } from '../../texts/ui-texts';

const RING = { cx: 120, cy: 120, r: 110, strokeWidth: 8 };
/**
 * The dash is as long as the full circle, so its offset alone decides how much shows.
 */
const CIRCUMFERENCE = 2 * Math.PI * RING.r;

/** The only part of the page that moves while the timer runs. */
export function FocusTimerRing({ focus }: { focus: FocusState }) {
  const remaining = useFocusRemaining(focus);
  const { phase, plannedMs, cyclesCompleted, cyclesBeforeLongBreak } = focus;
  // Grows from 0 to 1: with 300,000 ms planned and 150,000 left it is 0.5, and the offset hides
  // half the circle. At 0 no second circle is drawn.
  const share = 1 - remaining / plannedMs;
  return (
    <div className="focus-ring">
      <svg viewBox="0 0 240 240" aria-hidden="true">
        <circle {...RING} className="focus-ring__track" />
        {share > 0 && (
          <circle
            {...RING}
            className="focus-ring__done"
            strokeDasharray={CIRCUMFERENCE}
            strokeDashoffset={CIRCUMFERENCE * (1 - share)}
          />
        )}
      </svg>
      <div className="focus-ring__middle">
        <span role="timer" className="focus-ring__time">
          {formatCountdown(remaining)}
        </span>
        <span className="muted">
          {`${uiTexts.focus.phases[phase]} · ${uiTexts.focus.cycles(cyclesCompleted, cyclesBeforeLongBreak)}`}
        </span>
      </div>
    </div>
  );
}
