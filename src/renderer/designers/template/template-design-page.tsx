/*
 * Loads a template's design together with the workspace's choice lists and hands both to the
 * designer, below a link back to the library and a notice on what a Word source lost. React keys
 * decide when the designer starts over: another template remounts the loader, and a restart count
 * or changed sheet names remount the designer. The designer asks for a restart through
 * `onReplaced`, which raises the count and so loads the design again.
 */
import { useState } from 'react';
import { useNavigate, useParams } from 'react-router';
import type { TemplateDesign } from '../../../shared/records/templates';
import './template.css';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useBusy } from '../../client/use-busy';
import { useQuery } from '../../client/use-query';
import { BackLink, templatesPath } from '../../screens/templates/template-actions';
import { useWorkspace } from '../../screens/workspace/workspace-context';
import { entryOf } from '../../texts/entry-of';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { TemplateDesigner } from './template-designer';

const texts = uiTexts.template;

export function TemplateDesignPage() {
  const templateId = useParams().templateId!;
  // Without the key, going from one template to another would keep the loader's restart count and
  // the designer's state.
  return <DesignLoader key={templateId} id={templateId} />;
}

function DesignLoader({ id }: { id: string }) {
  const { id: workspaceId } = useWorkspace();
  const base = templatesPath(workspaceId);
  // The count travels with what was loaded for it, so that a fresh designer never starts from an older design.
  const [restarts, setRestarts] = useState(0);
  const query = useQuery(async () => {
    const [template, lists] = await Promise.all([
      ipcClient.templates.design({ id }),
      ipcClient.choiceLists.list({ workspaceId }),
    ]);
    // After one restart with the sheets Thu and Chi the key is `1,Thu,Chi`, so renaming, adding or
    // reordering sheets replaces the designer too.
    return { template, lists, key: [restarts, ...template.sheets.map(({ name }) => name)].join() };
  }, String(restarts));

  return (
    <div className="template-design-page">
      <BackLink to={base} />
      <QueryView isOfRecord query={query} skeleton={<Skeleton style={{ height: '70vh' }} />}>
        {({ template, lists, key }) => (
          <>
            <TemplateSourceNotice template={template} base={base} />
            <TemplateDesigner
              key={key}
              {...{ template, lists, base }}
              onReplaced={() => setRestarts((count) => count + 1)}
            />
          </>
        )}
      </QueryView>
    </div>
  );
}

/** What of a Word file can't be shown, or was lost when it became a workbook. */
function TemplateSourceNotice({ template, base }: { template: TemplateDesign; base: string }) {
  const { id, sourceKind, format, warnings, hasOriginal } = template;
  const [isBusy, whileBusy] = useBusy();
  const navigate = useNavigate();
  // A code without a text is shown as it is. With no warnings this is just a full stop, so it is
  // used only after a check of the length.
  const listed = `${warnings.map((code) => entryOf(texts.warnings, code) ?? code).join('; ')}.`;

  // Creates another template and opens that one. The button is disabled while this runs, so a
  // second press can't create two.
  async function openOriginal(): Promise<void> {
    // biome-ignore lint/correctness/useHookAtTopLevel: a call to the main process, not a hook
    const created = await ipcClient.templates.useOriginal({ id });
    useUiStore.getState().showToast({ text: texts.originalCreated });
    await navigate(`${base}/${created.id}`);
  }

  // Three cases: a workbook from the start gets no notice, a Word file that stayed one only has
  // limits of its preview to tell, and a converted one gets the full notice below.
  if (sourceKind === 'excel') return null;
  if (format === 'docx') {
    return warnings.length > 0 && <p className="designer-notice">{`${texts.previewLimits} ${listed}`}</p>;
  }
  return (
    <div className="designer-notice">
      <div>
        <strong>{texts.converted}</strong>
        <p>{texts.conversionNote}</p>
        {warnings.length > 0 && <p>{`${texts.warningsTitle} ${listed}`}</p>}
      </div>
      {hasOriginal && (
        <Button variant="secondary" disabled={isBusy} onClick={() => whileBusy(openOriginal)}>
          {texts.useOriginal}
        </Button>
      )}
    </div>
  );
}
