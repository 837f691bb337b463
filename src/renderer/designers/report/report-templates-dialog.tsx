/*
 * Shows a modal in which the user picks a report template, works on it in the embedded designer,
 * and adds, replaces, downloads or removes templates over IPC. The dialog holds the chosen id and
 * passes each choice on to its parent, while the list itself comes in through the props.
 * Switching, adding and closing run through `leave`, which reads the designer's handle and holds
 * the action back while a design is unsaved. The file menu reads the same handle, but refuses
 * instead of asking. After the stored file has changed, a restart counter is raised and handed to
 * the loader.
 */
import { PERSONAL_KIND } from '@qor/core/workspaces';
import { useRef, useState } from 'react';
import type { ReportTemplateRecord } from '../../../shared/records/report-templates';
import type { WorkspaceRecord } from '../../../shared/records/workspaces';
import './report.css';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useBusy } from '../../client/use-busy';
import { MoreMenu, type MoreMenuItem } from '../../screens/shared/more-menu';
import { reportTemplateAddedText } from '../../screens/templates/library/report-templates';
import { VersionsDialog } from '../../screens/templates/template-dialogs';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Chip } from '../../ui/chip';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { EmptyState } from '../../ui/empty-state';
import { Icon } from '../../ui/icon';
import type { IconName } from '../../ui/icons';
import { Select } from '../../ui/inputs';
import { Modal } from '../../ui/modal';
import { LeaveUnsavedDialog } from '../session/leave-guard';
import { type DesignerHandle, ReportTemplateLoader, type TrialReport } from './report-designer';

const texts = uiTexts.report.file;

interface ReportTemplatesDialogProps extends TrialReport {
  /**
   * The order matters: the first template is shown when the chosen id is not in the list.
   */
  templates: readonly ReportTemplateRecord[];
  /** Absent when the screen is about all workspaces. */
  workspaceId: string | undefined;
  workspaces: readonly WorkspaceRecord[];
  /** The template to show first. */
  value: string | null;
  /**
   * Gets null after the shown template has been removed.
   */
  onSelect(id: string | null): void;
  onClose(): void;
}

/** The user's report templates, one of them in its designer. */
export function ReportTemplatesDialog(props: ReportTemplatesDialogProps) {
  const { templates, workspaceId, workspaces, value, report, context, onSelect, onClose } = props;
  // `value` only seeds this state. Later choices go through `choose`, which keeps the state and
  // the parent in step.
  const [chosen, setChosen] = useState(value);
  // Goes up when the stored file was replaced while the id stayed the same. The loader's `key`
  // holds the id alone, so it would not notice such a change.
  const [restarts, setRestarts] = useState(0);
  const { handleRef, leave, question } = useGuardedLeave();
  // Null and an id that is not in the list both fall back to the first template: with a and b
  // listed and null chosen after a removal, a is shown. Only an empty list gives undefined, which
  // leads to the empty state.
  const template = templates.find(({ id }) => id === chosen) ?? templates[0];
  const restart = () => setRestarts((count) => count + 1);

  function choose(id: string | null): void {
    setChosen(id);
    onSelect(id);
  }

  // Used in the toolbar or in the empty state, never in both at once. `choose` is passed without a
  // guard, because the button has already gone through `leave` before anything is added.
  const addControl = (
    <AddControl {...{ workspaceId, workspaces, leave }} isFirst={!template} onAdded={choose} />
  );
  return (
    <Modal title={texts.title} placement="full" style={{ width: '95vw' }} onClose={() => leave(onClose)}>
      <div className="report-templates">
        <p className="muted small">{texts.intro}</p>
        {template ? (
          <>
            <div className="report-row">
              <Select
                aria-label={texts.choose}
                value={template.id}
                onChange={({ target: { value: id } }) => leave(() => choose(id))}
              >
                {templates.map(({ id, name, workspaceId: owner, workspaceName }) => (
                  <option key={id} value={id}>
                    {owner === workspaceId ? name : `${name} — ${workspaceName}`}
                  </option>
                ))}
              </Select>
              {addControl}
              <FileMenu
                template={template}
                hasUnsaved={() => handleRef.current?.hasUnsaved() ?? false}
                onReplaced={restart}
                onRemoved={() => choose(null)}
              />
              <div className="report-row report-row--end">
                <Chip>{texts.ofWorkspace(template.workspaceName)}</Chip>
                <span className="muted small">{texts.previewScope(context.scope)}</span>
              </div>
            </div>
            <ReportTemplateLoader
              key={template.id}
              id={template.id}
              {...{ restarts, handleRef, report, context }}
              onReplaced={restart}
            />
          </>
        ) : (
          <EmptyState title={texts.none} hint={texts.noneHint}>
            {addControl}
          </EmptyState>
        )}
      </div>
      {question}
    </Modal>
  );
}

/** `leave` runs an action at once, or after the user has saved or discarded the design. */
function useGuardedLeave() {
  // Null as long as no designer has filled it. `leave` then finds nothing unsaved and runs its
  // action at once.
  const handleRef = useRef<DesignerHandle>(null);
  // The action held back while the question is open; undefined means that nothing is being asked.
  // `canSave` is read at the moment of asking and does not follow the designer afterwards.
  const [waiting, setWaiting] = useState<{ action(): unknown; canSave: boolean }>();

  function leave(action: () => unknown): void {
    // The action is stored inside an object, since React would call a bare function given to a
    // state setter.
    if (handleRef.current?.hasUnsaved()) setWaiting({ action, canSave: handleRef.current.canSave });
    else action();
  }

  // `choice` is also the name of the handle's method, so both buttons share one path: save or
  // discard, close the question, then run the waiting action.
  const leaveAfter = (choice: 'save' | 'discard') => async () => {
    // Only a result of exactly `false` stops here, with the question still open and the action
    // still waiting. Any other result, also undefined, goes on.
    if ((await handleRef.current?.[choice]()) === false) return;
    setWaiting(undefined);
    // `waiting` is the value this render captured, so the action is still there after the state
    // was cleared above.
    waiting?.action();
  };
  const question = waiting && (
    <LeaveUnsavedDialog
      canSave={waiting.canSave}
      onStay={() => setWaiting(undefined)}
      onSave={leaveAfter('save')}
      onDiscard={leaveAfter('discard')}
    />
  );
  return { handleRef, leave, question };
}

interface AddControlProps extends Pick<ReportTemplatesDialogProps, 'workspaceId' | 'workspaces'> {
  /**
   * True while there is no template at all; it makes the add button the primary one.
   */
  isFirst: boolean;
  leave(action: () => unknown): void;
  onAdded(id: string): void;
}

function AddControl({ workspaceId, workspaces, isFirst, leave, onAdded }: AddControlProps) {
  const open = workspaces.filter(({ isArchived }) => !isArchived);
  // The preselected target is the first open workspace of the personal kind, or else the first
  // open one. With none open it is undefined.
  const usual = open.find(({ kind }) => kind === PERSONAL_KIND) ?? open[0];
  // With a `workspaceId` the select below is not rendered, so the target stays that workspace.
  // Without any target the add button is disabled, which is what the `!` in `add` relies on.
  const [target, setTarget] = useState(workspaceId ?? usual?.id);
  const [isAdding, whileAdding] = useBusy();

  async function add(): Promise<void> {
    const added = await ipcClient.reportTemplates.add({ workspaceId: target! });
    // A canceled add changes neither the choice nor shows a toast.
    if (added.canceled) return;
    onAdded(added.id);
    useUiStore.getState().showToast({ text: reportTemplateAddedText(added) });
  }

  // `leave` stands outside `whileAdding`, so the question about unsaved changes is settled before
  // the add call starts.
  return (
    <div className="report-row">
      {!workspaceId && (
        <Select
          aria-label={texts.addTo}
          title={texts.addTo}
          value={target}
          onChange={(event) => setTarget(event.target.value)}
        >
          {open.map(({ id, name }) => (
            <option key={id} value={id}>
              {texts.addToWorkspace(name)}
            </option>
          ))}
        </Select>
      )}
      <Button
        variant={isFirst ? 'primary' : 'secondary'}
        disabled={!target || isAdding}
        onClick={() => leave(() => whileAdding(add))}
      >
        <Icon name="plus" />
        {texts.add}
      </Button>
    </div>
  );
}

interface FileMenuProps {
  template: ReportTemplateRecord;
  /**
   * A function and not a flag, because a change in the designer's ref does not render this menu
   * again. It is asked when an item is selected.
   */
  hasUnsaved(): boolean;
  onReplaced(): void;
  onRemoved(): void;
}

function FileMenu({ template, hasUnsaved, onReplaced, onRemoved }: FileMenuProps) {
  const { id, name } = template;
  const [dialog, setDialog] = useState<'versions' | 'remove'>();
  const [, whileBusy] = useBusy();
  const showToast = useUiStore((state) => state.showToast);
  // The same object serves the menu's own calls and is the source of the versions dialog.
  const calls = ipcClient.reportTemplates;
  const onClose = () => setDialog(undefined);

  /** What works on the saved file would leave the unsaved changes out, or throw them away. */
  const guarded = (label: string, icon: IconName, action: () => unknown): MoreMenuItem => ({
    label,
    icon,
    onSelect: () =>
      hasUnsaved() ? showToast({ text: uiTexts.template.saveFirst, tone: 'danger' }) : action(),
  });

  async function replaceFile(): Promise<void> {
    // Canceling leaves the designer as it is; only a real replacement goes on to the restart and
    // the toast.
    if ((await calls.replaceFile({ id })).canceled) return;
    onReplaced();
    showToast({ text: texts.replaced });
  }

  // Removal is the one item without the guard: it drops the unsaved changes along with the
  // template and has a confirmation of its own. `onRemoved` runs only after the call has
  // succeeded, so a failed removal keeps the template chosen.
  return (
    <>
      <MoreMenu
        label={texts.more}
        text={texts.more}
        items={[
          guarded(uiTexts.template.versions.open, 'undo', () => setDialog('versions')),
          guarded(texts.replace, 'upload', () => whileBusy(replaceFile)),
          guarded(texts.saveFile, 'download', () => whileBusy(() => calls.saveFile({ id }))),
          { label: texts.remove, icon: 'trash', isDanger: true, onSelect: () => setDialog('remove') },
        ]}
      />
      {dialog === 'versions' && (
        <VersionsDialog {...{ template, onClose }} source={calls} onChanged={onReplaced} />
      )}
      {dialog === 'remove' && (
        <ConfirmDialog
          title={texts.remove}
          body={texts.removeBody(name)}
          confirmLabel={texts.remove}
          onConfirm={() => whileBusy(() => calls.remove({ id }).then(onRemoved))}
          onClose={onClose}
        />
      )}
    </>
  );
}
