/*
 * Turns one period report into the view a reader sees first: a doughnut of work states, the
 * summary sentences with a progress bar per workspace, and a line chart of the trend. All figures
 * come from the `report` prop, and the wording and chart colours come from shared tables, so this
 * view adds layout and little else. The one piece of state is the tab chosen in the trend card,
 * which picks the lines to draw over points that are the same for both tabs.
 */
import { progressColorVar } from '@qor/core/colors';
import { minutesOf } from '@qor/core/formats';
import { useState } from 'react';
import type { PeriodReport, ReportWorkspace } from '../../../shared/records/reports';
import { uiTexts } from '../../texts/ui-texts';
import { ColorDot } from '../../ui/color-dot';
import { Section } from '../../ui/section';
import { SegmentedControl } from '../../ui/segmented-control';
import { formatDuration } from '../shared/amounts';
import { DoughnutChart } from '../shared/doughnut-chart';
import { trendAxisLabel, trendPointLabel } from '../shared/trend-labels';
import { type ChartLine, LineChart } from './line-chart';
import { STATE_CHART_COLORS, TREND_MEASURES } from './period-sheets';
import { percentOrDash } from './report-format';
import { summaryLines } from './report-sentences';

const texts = uiTexts.report;

type TrendTab = keyof typeof texts.lineTabs;

/**
 * `Object.entries` widens the keys to `string`, hence the cast. The order of the tabs is the order
 * of the entries in the texts.
 */
const TREND_TABS = Object.entries(texts.lineTabs) as [TrendTab, string][];
/**
 * Each `key` here must name a field of the `values` that `TrendCard` builds for a point, since
 * that is how a line finds its numbers.
 */
const TREND_SERIES: Readonly<Record<TrendTab, readonly ChartLine[]>> = Object.freeze({
  tasks: TREND_MEASURES.map(([key]) => ({ key, label: texts.measures[key], color: `var(--line-${key})` })),
  focus: [{ key: 'focus', label: texts.measures.focus, color: 'var(--accent)' }],
});

/** A period at a glance: the states of its work, a few sentences, and how it went day by day. */
export function ReportOverview({ report }: { report: PeriodReport }) {
  // Each pair joins a state, which gives the label and the colour, to the name of the field in
  // `current.tasks` that holds its count.
  const segments = STATE_CHART_COLORS.map(([state, count]) => ({
    key: state,
    label: uiTexts.task.states[state],
    value: report.current.tasks[count],
    color: progressColorVar(state),
  }));
  // A workspace with focus time but no counted work stays in the list, because its time would
  // otherwise go unmentioned.
  const workspaces = report.workspaces.filter(({ counted, focusMs }) => counted > 0 || focusMs > 0);
  return (
    <>
      <div className="report-overview">
        <Section title={texts.sections.states} className="report-overview__states">
          <DoughnutChart segments={segments} totalLabel={uiTexts.dashboard.monthTotal} />
        </Section>
        <Section title={texts.sections.summary}>
          <ul className="report-sentences">
            {summaryLines(report).map((line) => (
              <li key={line}>{line}</li>
            ))}
          </ul>
          {workspaces.length > 0 && <WorkspaceProgressList items={workspaces} />}
        </Section>
      </div>
      {report.series.points.length > 1 && <TrendCard series={report.series} />}
    </>
  );
}

/**
 * A null `completionRate` shows as a dash beside an empty track, while a rate of 0.5 fills half of
 * it.
 */
function WorkspaceProgressList({ items }: { items: readonly ReportWorkspace[] }) {
  return (
    <div className="report-workspaces">
      <h3>{texts.sections.workspaces}</h3>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and holds nothing that keys could reach */}
      <ul aria-label={texts.sections.workspaces} tabIndex={0}>
        {items.map(({ id, name, color, overdue, focusMs, done, counted, completionRate }) => (
          <li key={id}>
            <div className="report-workspaces__line">
              <ColorDot color={color} />
              <span className="one-line" title={name}>
                {name}
              </span>
              {overdue > 0 && <span className="small" data-tone="bad">{`${overdue} ${texts.overdue}`}</span>}
              {focusMs > 0 && <span className="small muted">{formatDuration(focusMs)}</span>}
              <b>{`${done}/${counted}`}</b>
              <span className="report-workspaces__rate muted">{percentOrDash(completionRate)}</span>
            </div>
            <div className="report-workspaces__track">
              <div style={{ width: `${(completionRate ?? 0) * 100}%` }} />
            </div>
          </li>
        ))}
      </ul>
    </div>
  );
}

function TrendCard({ series }: Pick<PeriodReport, 'series'>) {
  const [tab, setTab] = useState<TrendTab>('tasks');
  // `focus` is added in minutes next to the raw `focusMs`, under the key that the focus line looks
  // up.
  const points = series.points.map(({ key, ...numbers }) => ({
    key,
    label: trendPointLabel(series.step, key),
    shortLabel: trendAxisLabel(series.step, key),
    values: { ...numbers, focus: minutesOf(numbers.focusMs) },
  }));
  // The `key` on the chart mounts a new one when the tab, the first point or the number of points
  // changes, so nothing it remembers of the old lines is carried over to the new ones.
  return (
    <Section
      title={texts.sections.lines}
      actions={
        <SegmentedControl<TrendTab>
          label={texts.sections.lines}
          items={TREND_TABS}
          value={tab}
          onChange={setTab}
        />
      }
    >
      <LineChart
        key={`${tab} ${points[0]?.key} ${points.length}`}
        title={texts.lineTabs[tab]}
        series={TREND_SERIES[tab]}
        points={points}
      />
    </Section>
  );
}
