/*
 * Shows sentences on how one task stands, with a button that opens the export dialog for that
 * task. The report is queried by the id of the task and turned into lines by taskAssessment, while
 * the dialog loads nothing from here and receives just the task.
 */
import { useState } from 'react';
import './reports.css';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { DetailSection } from '../tasks/detail/detail-section';
import { ExportReportDialog } from './export-report-dialog';
import { taskAssessment } from './report-sentences';
import type { ChosenTask } from './report-task-chooser';

/** The section of the task drawer that says how the work stands against its deadline. */
export function TaskAssessment({ task }: { task: ChosenTask }) {
  const [isExporting, setIsExporting] = useState(false);
  const { data: report } = useQuery(() => ipcClient.reports.task({ id: task.id }), task.id);
  // Query data can still belong to the task shown before. Comparing the ids leaves the list empty
  // until the right report has arrived, instead of showing another task's sentences.
  const lines = report?.task.id === task.id ? taskAssessment(report) : [];
  return (
    <DetailSection
      title={uiTexts.taskReport.title}
      aside={
        <Button variant="secondary" onClick={() => setIsExporting(true)}>
          <Icon name="download" />
          {uiTexts.taskReport.export}
        </Button>
      }
    >
      <ul className="report-sentences">
        {lines.map(([text, tone]) => (
          <li key={text} data-tone={tone}>
            {text}
          </li>
        ))}
      </ul>
      {isExporting && <ExportReportDialog task={task} onClose={() => setIsExporting(false)} />}
    </DetailSection>
  );
}
