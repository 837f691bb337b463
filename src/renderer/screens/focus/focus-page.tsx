import './focus-page.css';
import { useAppState } from '../../client/app-state';
import { uiTexts } from '../../texts/ui-texts';
import { dropRepeatedClick } from '../shared/drop-repeated-click';
import { FocusHistoryCard } from './focus-history-card';
import { FocusLinkedTaskCard } from './focus-linked-task-card';
import { FocusQueueCard } from './focus-queue-card';
import { FocusTimerCard } from './focus-timer-card';
import { useFocusAct } from './use-focus-act';

/** The timer with the work that it is for. What it does next depends on its state, so buttons change at every click. */
export function FocusPage() {
  const focus = useAppState((state) => state.focus)!;
  const act = useFocusAct();
  return (
    <div className="focus-page" onClickCapture={dropRepeatedClick}>
      <h1 className="focus-page__title">{uiTexts.nav.focus}</h1>
      <div className="focus-page__column">
        <FocusTimerCard focus={focus} act={act} />
        <FocusLinkedTaskCard focus={focus} act={act} />
      </div>
      <FocusQueueCard linkedId={focus.task?.id ?? null} act={act} />
      <FocusHistoryCard timerState={`${focus.phase}/${focus.status}`} />
    </div>
  );
}
