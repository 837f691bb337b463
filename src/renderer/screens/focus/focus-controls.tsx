/*
 * Shows the buttons that steer the focus timer, chosen by its status. A click only passes an
 * action name to act; nothing is changed here, and the buttons follow the focus state that comes
 * in next. Starting and resuming send the same 'start' and differ only in their label.
 */
import { FocusPhase } from '@qor/core/focus-timer';
import type { FocusState } from '../../../shared/records/focus';
import './focus-controls.css';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import type { FocusAct } from './use-focus-act';

interface FocusControlsProps {
  focus: FocusState;
  act: FocusAct;
}

export function FocusControls({ focus, act }: FocusControlsProps) {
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
  // The parent already requires a running timer; this adds the phase, so a running break offers
  // pause, stop and skip but no further rest.
  if (focus.phase !== FocusPhase.FOCUS) return null;
  return (
    <Button variant="secondary" onClick={() => act('rest')}>
      {uiTexts.focus.rest}
    </Button>
  );
}
