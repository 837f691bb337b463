import { TimerStatus } from '@qor/core/focus-timer';
import type { FocusState } from '../../../shared/records/focus';
import './focus-timer-card.css';
import { uiTexts } from '../../texts/ui-texts';
import { Section } from '../../ui/section';
import { SegmentedControl } from '../../ui/segmented-control';
import { FocusControls } from './focus-controls';
import { FocusCustomMinutes } from './focus-custom-minutes';
import { FocusNextStageNote } from './focus-next-stage-note';
import { FocusTimerRing } from './focus-timer-ring';
import type { FocusAct } from './use-focus-act';

const PHASES = Object.entries(uiTexts.focus.phases) as [FocusState['phase'], string][];

export function FocusTimerCard({ focus, act }: { focus: FocusState; act: FocusAct }) {
  const { phase, status } = focus;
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
