/*
 * Shows the agenda of a given day in a modal. The date comes from the caller instead of the
 * planner's selection, so it can differ from the selected day; closing is left to onClose.
 */
import { formatWeekdayDate } from '@qor/core/formats';
import { Modal } from '../../../ui/modal';
import type { DashboardPlanner } from '../use-dashboard-planner';
import { DayAgenda } from './day-agenda';

interface DayAgendaDialogProps {
  date: string;
  planner: DashboardPlanner;
  showWorkspace: boolean;
  onClose(): void;
}

export function DayAgendaDialog({ date, planner, showWorkspace, onClose }: DayAgendaDialogProps) {
  return (
    <Modal title={formatWeekdayDate(date)} placement="top" width={520} onClose={onClose}>
      <DayAgenda planner={planner} date={date} showWorkspace={showWorkspace} />
    </Modal>
  );
}
