import { minutesOf } from '@qor/core/formats';
import { memo } from 'react';
import type { DashboardDay } from '../../../../shared/records/dashboard';
import './dashboard-charts.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Section } from '../../../ui/section';
import { DailyBarChart } from './daily-bar-chart';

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
