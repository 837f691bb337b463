import './board-page.css';
import { uiTexts } from '../../texts/ui-texts';
import { PeriodPicker } from '../shared/period-picker';
import { BoardColumn } from './board/board-column';
import { useWorkspace, useWorkspacePeriod } from './workspace-context';

export function WorkspaceBoard() {
  const { id, statuses } = useWorkspace();
  const period = useWorkspacePeriod();
  return (
    <div className="board-page">
      <PeriodPicker period={period} allowAll />
      <p className="muted small">{uiTexts.board.moveHint}</p>
      <div className="board-page__columns">
        {statuses.map((status) => (
          <BoardColumn key={status.id} workspaceId={id} status={status} />
        ))}
      </div>
    </div>
  );
}
