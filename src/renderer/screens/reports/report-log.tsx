import type { DateRange } from '@qor/core/dates';
import { formatWeekdayDate } from '@qor/core/formats';
import { useState } from 'react';
import type { WorkLog, WorkLogEntry } from '../../../shared/records/reports';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { QueryView } from '../../ui/query-view';
import { Section } from '../../ui/section';
import { Skeleton } from '../../ui/skeleton';
import { LoadMoreButton } from '../shared/load-more';
import { useInView } from '../shared/use-in-view';
import { groupByDay } from './report-format';
import { activityLine } from './report-sentences';

const texts = uiTexts.report;

const LOG_PAGE_SIZE = 40;
const LOG_SHOWN_LIMIT = 400;

type LogRange = DateRange & { workspaceId: string | undefined };

/** What happened in a period, newest first. It is asked for only when the user scrolls near it. Key it by its range. */
export function ReportLogCard({ range }: { range: LogRange }) {
  const [card, wasInView] = useInView<HTMLElement>();
  return (
    <Section ref={card} title={texts.sheets.log}>
      {wasInView ? <ReportLog range={range} /> : <Skeleton isStill style={{ height: '10rem' }} />}
    </Section>
  );
}

function ReportLog({ range }: { range: LogRange }) {
  const [limit, setLimit] = useState(LOG_PAGE_SIZE);
  const query = useQuery(
    () => ipcClient.reports.log({ ...range, limit }),
    `${JSON.stringify(range)}:${limit}`,
  );

  function end({ items, hasMore }: WorkLog) {
    // The button asks by itself while it is in view: it stays away until the page that it asked for has come.
    if (!hasMore || items.length < limit) return null;
    if (limit >= LOG_SHOWN_LIMIT)
      return <p className="report-log__end small muted">{texts.logNarrow(limit)}</p>;
    return <LoadMoreButton onMore={() => setLimit(limit + LOG_PAGE_SIZE)} />;
  }

  return (
    <QueryView query={query}>
      {(log) =>
        log.items.length === 0 ? (
          <p className="muted">{texts.noLog}</p>
        ) : (
          <>
            <p className="report-note small muted">{texts.logCount(log.items.length, log.hasMore)}</p>
            {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and holds nothing that keys could reach */}
            <div className="report-log" tabIndex={0}>
              {groupByDay(log.items).map(([day, events]) => (
                <section key={day} aria-label={formatWeekdayDate(day)}>
                  <h3>{formatWeekdayDate(day)}</h3>
                  <ReportLogRows events={events} />
                </section>
              ))}
              {end(log)}
            </div>
          </>
        )
      }
    </QueryView>
  );
}

function ReportLogRows({ events }: { events: readonly WorkLogEntry[] }) {
  return (
    <ul>
      {events.map(activityLine).map(({ time, kind, text, duration }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: entries have no id, and their rows no state
        <li key={index} className="report-log__row">
          <span className="muted figures">{time}</span>
          <span>{kind}</span>
          <span className="report-log__text" title={text}>
            {text}
          </span>
          <span className="report-log__duration muted figures">{duration}</span>
        </li>
      ))}
    </ul>
  );
}
