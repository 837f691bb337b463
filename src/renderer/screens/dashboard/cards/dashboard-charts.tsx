/*
 * Draws two daily bar charts, completed tasks and minutes of focus, from one series of days.
 * DashboardCharts turns each day into a date with a value, and DailyBarChart scales the bars to
 * the highest value of its own chart. The day under the pointer is local state, so the two charts
 * react separately. A table in each chart repeats the numbers as text.
 */
import { formatDay, formatShortWeekday, minutesOf } from '@qor/core/formats';
import { memo, useState } from 'react';
import type { DashboardDay } from '../../../../shared/records/dashboard';
import { uiTexts } from '../../../texts/ui-texts';
import { Section } from '../../../ui/section';
import './cards.css';

/**
 * In pixels. It sets the height of the area and also scales the bars, so the highest bar just
 * fills the area.
 */
const DAILY_CHART_HEIGHT = 112;
/** However small its share, a bar can be seen. */
const MIN_BAR_HEIGHT = 3;

/**
 * The date is the React key and identifies the hovered day, so it must be unique within one chart.
 */
interface DayValue {
  date: string;
  value: number;
}

interface DailyBarChartProps {
  title: string;
  data: readonly DayValue[];
  /** Follows each value: "việc". */
  unit: string;
}

/** One bar for each day. The day under the pointer tells its value beside the title. */
function DailyBarChart({ title, data, unit }: DailyBarChartProps) {
  // Keeps the date and not the value: after a change of data the caption shows the new value, or
  // the summary if that day is gone.
  const [hoveredDate, setHoveredDate] = useState<string | null>(null);
  const hovered = data.find(({ date }) => date === hoveredDate);
  // The data must hold at least one day, as the labels at the ends read the first and the last
  // entry without a check. When all values are 0, max is 0 too, but no bar divides by it because
  // days without a value get none.
  const max = Math.max(...data.map(({ value }) => value));
  const summary = max > 0 ? uiTexts.dashboard.peak(max) : uiTexts.dashboard.noData;

  // With a max of 8, a value of 2 gives a bar of 2 / 8 * 112 = 28 pixels. With a max of 100, a
  // value of 1 would give 1.12, so it is raised to 3.
  return (
    <figure className="daily-chart">
      <figcaption className="daily-chart__caption">
        <span className="daily-chart__title">{title}</span>
        <span className="daily-chart__value" aria-hidden="true">
          {hovered ? `${formatShortWeekday(hovered.date)}: ${hovered.value} ${unit}` : summary}
        </span>
      </figcaption>
      <div
        className="daily-chart__area"
        style={{ height: DAILY_CHART_HEIGHT }}
        onPointerLeave={() => setHoveredDate(null)}
      >
        {data.map((day) => (
          <div
            key={day.date}
            role="img"
            aria-label={`${formatDay(day.date)}: ${day.value} ${unit}`}
            className="daily-chart__day"
            onPointerEnter={() => setHoveredDate(day.date)}
          >
            {day.value > 0 && (
              <div
                className="daily-chart__bar"
                style={{ height: Math.max(MIN_BAR_HEIGHT, (day.value / max) * DAILY_CHART_HEIGHT) }}
              />
            )}
          </div>
        ))}
      </div>
      <div className="daily-chart__ends" aria-hidden="true">
        {[data[0]!, data.at(-1)!].map(({ date }) => (
          <span key={date}>{formatShortWeekday(date)}</span>
        ))}
      </div>
      <details className="daily-chart__details">
        <summary>{uiTexts.dashboard.showTable}</summary>
        <table>
          <thead>
            <tr>
              <th scope="col">{uiTexts.dashboard.date}</th>
              <th scope="col">{unit}</th>
            </tr>
          </thead>
          <tbody>
            {data.map(({ date, value }) => (
              <tr key={date}>
                <td>{formatDay(date)}</td>
                <td>{value}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </details>
    </figure>
  );
}

/**
 * The memo skips the drawing while series is the same array, so a dashboard render for another
 * reason, such as opening a dialog, need not redraw the charts.
 */
export const DashboardCharts = memo(function DashboardCharts({
  series,
}: {
  series: readonly DashboardDay[];
}) {
  return (
    <div className="dashboard-charts">
      <Section>
        <DailyBarChart
          title={uiTexts.dashboard.completedChart}
          data={series.map(({ date, completed }) => ({ date, value: completed }))}
          unit={uiTexts.dashboard.tasksUnit}
        />
      </Section>
      <Section>
        <DailyBarChart
          title={uiTexts.dashboard.focusChart}
          data={series.map(({ date, focusMs }) => ({ date, value: minutesOf(focusMs) }))}
          unit={uiTexts.dashboard.minutesUnit}
        />
      </Section>
    </div>
  );
});
