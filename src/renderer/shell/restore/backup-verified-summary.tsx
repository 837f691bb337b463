/*
 * Shows what a verified backup holds and offers the button that applies it. A workspace name in
 * the summary switches the notes, the button text and the condition under which the button works;
 * the work itself is left to onApply.
 */
import type { RestoreSummary } from '../../../shared/records/backups';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';

interface BackupVerifiedSummaryProps {
  summary: RestoreSummary;
  /**
   * Also stands for data that a workspace can join: false disables the button for a workspace
   * backup, but not for a whole one.
   */
  replacesData: boolean;
  isBusy: boolean;
  onApply(): void;
}

export function BackupVerifiedSummary({
  summary,
  replacesData,
  isBusy,
  onApply,
}: BackupVerifiedSummaryProps) {
  const { workspaceName, damagedAttachments } = summary;
  // Null, not an empty name, marks a backup of the whole data.
  const isWorkspace = workspaceName !== null;
  return (
    <>
      <div role="status">
        <p className="restore-step__verified">{uiTexts.backup.verified}</p>
        <p>{uiTexts.backup.summary(summary)}</p>
      </div>
      {damagedAttachments > 0 && (
        <p className="restore-step__note restore-step__note--warning">
          {uiTexts.backup.damaged(damagedAttachments)}
        </p>
      )}
      {isWorkspace && (
        <p className="restore-step__note">
          {replacesData ? uiTexts.backup.workspaceNote(workspaceName) : uiTexts.backup.workspaceNeedsVault}
        </p>
      )}
      {!isWorkspace && replacesData && (
        <p className="restore-step__note restore-step__note--warning">{uiTexts.backup.replaceWarning}</p>
      )}
      {/* A workspace can only join data that is already there. */}
      <Button disabled={isBusy || (isWorkspace && !replacesData)} onClick={onApply}>
        {isWorkspace ? uiTexts.backup.addWorkspace : uiTexts.backup.apply}
      </Button>
    </>
  );
}
