/*
 * Draws the timer card: the ring with the time left, the note on what follows a break, and the
 * buttons that fit the present status. It keeps no timer state of its own; each button calls act,
 * and the next focus state comes back through the focus property. Choosing a phase and setting its
 * minutes are offered while the timer is idle, and both end in the same selectPhase call. The one
 * local state is the text typed into the minutes field.
 */
import { FocusPhase, TimerStatus } from '@qor/core/focus-timer';
import { formatCountdown } from '@qor/core/formats';
import { type FormEvent, useState } from 'react';
import type { FocusState } from '../../../shared/records/focus';
import { useFocusRemaining } from '../../client/use-focus-remaining';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Field } from '../../ui/field';
import { TextInput } from '../../ui/inputs';
import { Section } from '../../ui/section';
import { SegmentedControl } from '../../ui/segmented-control';
import type { FocusAct } from './use-focus-act';
import './focus.css';

/**
 * The stroke reaches 4 units beyond the radius, so the ring ends at 114 of the 120 units between
 * the centre and the edge of the 240 unit view box.
 */
const RING = { cx: 120, cy: 120, r: 110, strokeWidth: 8 };
/**
 * About 691.15 units, used as the dash length so that a single dash covers the whole circle.
 */
const CIRCUMFERENCE = 2 * Math.PI * RING.r;

/** The only part of the page that moves while the timer runs. */
function FocusTimerRing({ focus }: { focus: FocusState }) {
  // Read here and not in the card, so that a change of the remaining time renders the ring without
  // the controls and the minutes form.
  const remaining = useFocusRemaining(focus);
  const { phase, plannedMs, cyclesCompleted, cyclesBeforeLongBreak } = focus;
  // The part already done. With 1,500,000 ms planned and 1,125,000 left it is 0.25, and the dash
  // offset becomes 691.15 × 0.75, about 518.4, which leaves a quarter of the circle drawn. At 0
  // the second circle is left out. plannedMs must not be 0, or the division gives no usable share.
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
          {[...formatCountdown(remaining)].map((sign, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a digit is known by its place
            <span key={place} className={sign === ':' ? undefined : 'focus-ring__digit'}>
              {sign}
            </span>
          ))}
        </span>
        <span className="muted">
          {`${uiTexts.focus.phases[phase]} · ${uiTexts.focus.cycles(cyclesCompleted, cyclesBeforeLongBreak)}`}
        </span>
      </div>
    </div>
  );
}

interface FocusControlsProps {
  focus: FocusState;
  act: FocusAct;
}

/**
 * Idle gives start and skip; running gives pause, stop and skip, with rest added in the focus
 * phase; paused gives resume, stop and skip. When autoContinue is set, skip keeps its action and
 * changes its label alone.
 */
function FocusControls({ focus, act }: FocusControlsProps) {
  const { status, autoContinue } = focus;
  const isRunning = status === 'running';
  return (
    <div className="focus-controls">
      {isRunning ? (
        <Button onClick={() => act('pause')}>{uiTexts.focus.pause}</Button>
      ) : (
        <Button onClick={() => act('start')}>
          {status === 'paused' ? uiTexts.focus.resume : uiTexts.focus.start}
        </Button>
      )}
      {isRunning && <FocusRestButton focus={focus} act={act} />}
      {status !== 'idle' && (
        <Button variant="secondary" onClick={() => act('stop')}>
          {uiTexts.focus.stop}
        </Button>
      )}
      <Button variant="ghost" onClick={() => act('skip')}>
        {autoContinue ? uiTexts.focus.continueNow : uiTexts.focus.skip}
      </Button>
    </div>
  );
}

function FocusRestButton({ focus, act }: FocusControlsProps) {
  // A break cannot be left for a rest, so the button exists in the focus phase alone.
  if (focus.phase !== FocusPhase.FOCUS) return null;
  return (
    <Button variant="secondary" onClick={() => act('rest')}>
      {uiTexts.focus.rest}
    </Button>
  );
}

const MIN_MINUTES = 1;
const MAX_MINUTES = 180;

/** Another length for the next phase only. */
function FocusCustomMinutes({ onApply }: { onApply(minutes: number): void }) {
  // Kept as text, not as a number, so that the field can be empty or half typed.
  const [text, setText] = useState('');
  const minutes = Number(text);
  // An empty field becomes Number('') = 0 and fails the lower limit; '2.5' fails the integer test
  // and '181' the upper limit. The limits on the input element are not enough, because the button
  // depends on this value.
  const isValid = Number.isInteger(minutes) && minutes >= MIN_MINUTES && minutes <= MAX_MINUTES;

  function submit(event: FormEvent): void {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // No second check is needed here: a disabled submit button also stops the Enter key from
    // submitting, so minutes is valid by now.
    onApply(minutes);
  }

  return (
    <form className="focus-minutes" onSubmit={submit}>
      <Field label={uiTexts.focus.custom}>
        <TextInput
          type="number"
          min={MIN_MINUTES}
          max={MAX_MINUTES}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </Field>
      <Button type="submit" variant="secondary" disabled={!isValid}>
        {uiTexts.focus.apply}
      </Button>
    </form>
  );
}

/** Says what a break leads back into by itself. */
function FocusNextStageNote({ focus: { autoContinue, task } }: { focus: FocusState }) {
  if (!autoContinue || !task) return null;
  // A task without stages, or one whose currentStageId matches none, is named itself.
  const next = task.stages.find(({ id }) => id === task.currentStageId) ?? task;
  return (
    <p role="status" className="focus-next-stage">
      {uiTexts.focus.nextStage} <b>{next.title}</b>
    </p>
  );
}

/**
 * The segments appear in the key order of the text table. Object.entries types its keys as plain
 * strings, hence the cast back to the phase type.
 */
const PHASES = Object.entries(uiTexts.focus.phases) as [FocusState['phase'], string][];

export function FocusTimerCard({ focus, act }: { focus: FocusState; act: FocusAct }) {
  const { phase, status } = focus;
  // Gates the phase choice above the ring and the minutes form below it. The first sends a phase
  // without minutes; the second sends the present phase together with the chosen minutes.
  const isIdle = status === TimerStatus.IDLE;
  return (
    <Section className="focus-timer">
      {isIdle && (
        <SegmentedControl
          label={uiTexts.nav.focus}
          items={PHASES}
          value={phase}
          onChange={(chosen) => act('selectPhase', { phase: chosen })}
        />
      )}
      <FocusTimerRing focus={focus} />
      <FocusNextStageNote focus={focus} />
      <FocusControls focus={focus} act={act} />
      {isIdle && <FocusCustomMinutes onApply={(minutes) => act('selectPhase', { phase, minutes })} />}
      <p className="muted small">{uiTexts.focus.sleepNote}</p>
    </Section>
  );
}
