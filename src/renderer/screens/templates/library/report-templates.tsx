/*
 * Shows the report templates of one workspace and lets the user add another or open one for
 * design. The list comes from a query on the workspace id, and the view waits on that query before
 * it picks the empty state or the rows. Adding goes through the main process, which answers with
 * the new template or with a cancellation. Both a new template and a listed one lead to the
 * reports screen, which finds its template by the ids in the address.
 */
import { formatDateTime } from '@qor/core/formats';
import { useNavigate } from 'react-router';
import type { AddedReportTemplate } from '../../../../shared/records/report-templates';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useBusy } from '../../../client/use-busy';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Chip } from '../../../ui/chip';
import { EmptyState } from '../../../ui/empty-state';
import { Icon } from '../../../ui/icon';
import { QueryView } from '../../../ui/query-view';
import { Skeleton } from '../../../ui/skeleton';
import { useReportTemplates } from '../../reports/use-report-templates';
import './library.css';

const texts = uiTexts.report.file;

/**
 * The second sentence is added when at least one sheet was turned; with an empty list the text
 * tells the field count alone.
 */
export function reportTemplateAddedText({ fieldCount, turnedSheets }: AddedReportTemplate): string {
  return turnedSheets.length > 0
    ? `${texts.added(fieldCount)} ${texts.page.turned}`
    : texts.added(fieldCount);
}

/** Report templates are listed here, and designed on the reports screen, beside the figures that they take. */
export function WorkspaceReportTemplates({ workspaceId }: { workspaceId: string }) {
  const navigate = useNavigate();
  const showToast = useUiStore((state) => state.showToast);
  const query = useReportTemplates(workspaceId);
  // While an add is running the button is disabled, so a second click can't start another one.
  const [isAdding, whileAdding] = useBusy();
  const design = (id: string) => navigate(`/reports?workspace=${workspaceId}&configure=${id}`);

  async function add(): Promise<void> {
    const added = await ipcClient.reportTemplates.add({ workspaceId });
    // A canceled add ends without a toast or a change of screen, and past this check the answer is
    // known to hold the new template.
    if (added.canceled) return;
    showToast({ text: reportTemplateAddedText(added) });
    await design(added.id);
  }

  // One element serves both the intro and the empty state, so the two buttons share the same busy
  // state.
  const addButton = (
    <Button disabled={isAdding} onClick={() => whileAdding(add)}>
      <Icon name="plus" />
      {texts.add}
    </Button>
  );
  return (
    <>
      <div className="report-templates-intro">
        <p className="muted">{texts.inWorkspace}</p>
        {addButton}
      </div>
      <QueryView query={query} skeleton={<Skeleton style={{ height: '8rem' }} />}>
        {(templates) =>
          templates.length === 0 ? (
            <EmptyState title={texts.none} hint={texts.noneHint}>
              {addButton}
            </EmptyState>
          ) : (
            <ul className="report-template-list" aria-label={texts.listLabel}>
              {templates.map(({ id, name, fileName, config, updatedAt }) => (
                <li key={id}>
                  <div className="template-name">
                    <Icon name="chart" size={20} />
                    <strong className="one-line">{name}</strong>
                    <span className="muted small one-line">
                      {fileName} · {texts.cellCount(config.fields.length)} ·{' '}
                      {texts.changedAt(formatDateTime(updatedAt))}
                    </span>
                  </div>
                  <Chip>{texts.kindReport}</Chip>
                  <Button variant="secondary" onClick={() => design(id)}>
                    <Icon name="settings" />
                    {texts.design}
                  </Button>
                </li>
              ))}
            </ul>
          )
        }
      </QueryView>
    </>
  );
}
