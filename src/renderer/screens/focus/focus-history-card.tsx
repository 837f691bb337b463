/*
 * Lists the focus sessions that the backend returns for the given number of days, each with its
 * start, work, outcome and focused minutes. The list is loaded through a query that is tied to the
 * timer, so it keeps up with sessions that end while the card is on screen.
 */
import { formatDateTime, minutesOf } from '@qor/core/formats';
import type { FocusSessionEntry } from '../../../shared/records/focus';
import './focus-history-card.css';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { QueryView } from '../../ui/query-view';
import { Section } from '../../ui/section';

const DAYS = 14;

/**
 * Joins the titles that are present: both give 'parent › task', one alone stands without the
 * separator, and if neither is there the text for no task takes their place.
 */
const workOf = ({ parentTitle, taskTitle }: FocusSessionEntry) =>
  [parentTitle, taskTitle].filter(Boolean).join(' › ') || uiTexts.focus.noTask;

/** `timerState` changes whenever a session may have ended. */
export function FocusHistoryCard({ timerState }: { timerState: string }) {
  // The timer state is not sent with the request. It serves only as the query's key, so that a
  // change of it loads the history again.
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
                  <span className="one-line" title={workOf(session)}>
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
