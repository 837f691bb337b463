/*
 * Lays out the focus page: the timer and the linked task in one column, then the queue of open
 * work and the history of past sessions. The focus state comes from the app store, and one act
 * function is handed to the cards that can change the timer. A call made through act stores the
 * state it gets back, and that renders the cards again. The history takes no part in this and is
 * queried on its own.
 */
import { formatDateTime, minutesOf } from '@qor/core/formats';
import type { FocusSessionEntry } from '../../../shared/records/focus';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { QueryView } from '../../ui/query-view';
import { Section } from '../../ui/section';
import { dropRepeatedClick } from '../shared/drop-repeated-click';
import { FocusLinkedTaskCard } from './focus-linked-task-card';
import { FocusQueueCard } from './focus-queue-card';
import { FocusTimerCard } from './focus-timer-card';
import { useFocusAct } from './use-focus-act';
import './focus.css';

const DAYS = 14;

/**
 * Joins parent and task titles, so a stage reads 'Parent › Stage'. An absent or empty title is
 * dropped together with its separator, and when both are gone the text for no task is used.
 */
const workOf = ({ parentTitle, taskTitle }: FocusSessionEntry) =>
  [parentTitle, taskTitle].filter(Boolean).join(' › ') || uiTexts.focus.noTask;

/** `timerState` changes whenever a session may have ended. */
function FocusHistoryCard({ timerState }: { timerState: string }) {
  // The key is phase and status joined, for example 'focus/running' turning into
  // 'short_break/running'. Pausing changes it too, although no session has ended then.
  const query = useQuery(() => ipcClient.focus.history({ days: DAYS }), timerState);
  return (
    <Section title={uiTexts.focus.history} className="focus-history">
      <QueryView query={query}>
        {(sessions) =>
          sessions.length === 0 ? (
            <p className="muted">{uiTexts.focus.historyEmpty}</p>
          ) : (
            <ul>
              {sessions.map((session) => (
                <li key={session.id} className="focus-history__session">
                  <span className="muted">{formatDateTime(session.startedAt)}</span>
                  <span className="few-lines" title={workOf(session)}>
                    {workOf(session)}
                  </span>
                  <span className="muted">{uiTexts.focus.outcome[session.outcome]}</span>
                  <span className="focus-history__minutes">
                    {`${minutesOf(session.focusedMs)} ${uiTexts.dashboard.minutesUnit}`}
                  </span>
                </li>
              ))}
            </ul>
          )
        }
      </QueryView>
    </Section>
  );
}

/** The timer with the work that it is for. What it does next depends on its state, so buttons change at every click. */
export function FocusPage() {
  // The assertion means that the store must hold a focus state before this page is rendered; with
  // null the first property read would throw.
  const focus = useAppState((state) => state.focus)!;
  // The click filter on the outer div runs in the capture phase, so it sees a click before the
  // button that would call act. That matters because a new state can put another button under the
  // pointer between two clicks.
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
