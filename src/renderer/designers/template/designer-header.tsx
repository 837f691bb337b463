/*
 * Shows the name and the save state of the design, and offers the actions on the template as a
 * whole. The name and flags come from the session, while the menu and its dialogs work on the
 * template record. Saving, discarding and starting afresh are callbacks of the parent, so the one
 * state kept here is which dialog is open.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { TemplateDesign } from '../../../shared/records/templates';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useAction } from '../../client/use-action';
import { MoreMenu, type MoreMenuItem } from '../../screens/shared/more-menu';
import { useTemplateActions } from '../../screens/templates/template-actions';
import {
  ConvertToExcelDialog,
  SaveTemplateFileDialog,
  TemplateDocumentsDialog,
  VersionsDialog,
} from '../../screens/templates/template-dialogs';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { classes } from '../../ui/classes';
import type { IconName } from '../../ui/icons';
import { DiscardButton } from '../session/leave-guard';
import type { TemplateSession } from './field-drafts';
import { TemplateGuideDialog } from './guide';

const texts = uiTexts.template;

interface DesignerHeaderProps {
  template: TemplateDesign;
  /** The path of the library. */
  base: string;
  design: TemplateSession;
  /** An edit of the file is under way. */
  isBusy: boolean;
  /**
   * What it returns is ignored here: progress shows through `design.isSaving`.
   */
  onSave(): unknown;
  /** Drops the unsaved design, without showing the saved one. */
  onDiscard(): Promise<unknown>;
  /** Starts the designer afresh from what the main process has. */
  onReplaced(): void;
}

export function DesignerHeader(props: DesignerHeaderProps) {
  // This is the name as it is being edited, so the heading can differ from `template.name` until a
  // save.
  const { name, isDirty } = props.design;
  return (
    <header className="designer-header">
      <h2 className="designer-header__name" title={name}>
        <span className="one-line">{name || texts.unnamed}</span>
        {isDirty && ' *'}
      </h2>
      <DesignStatusBar {...props} />
      <TemplateGuideDialog isWord={props.template.format === 'docx'} />
      <TemplateMoreMenu {...props} />
    </header>
  );
}

function DesignStatusBar({ design, isBusy, onSave, onDiscard, onReplaced }: DesignerHeaderProps) {
  const { isDirty, isSaving, canSave } = design;
  // A running save takes precedence over both texts and also drops the unsaved styling, although
  // the design may still be dirty.
  const status = isDirty ? texts.unsaved : texts.saved;
  // Discarding has to finish before the designer starts afresh, and if it fails the restart does
  // not happen. Saving needs a dirty design that can be saved, with neither a save nor an edit of
  // the file under way.
  return (
    <>
      <p
        role="status"
        className={classes(
          'designer-header__status',
          isDirty && !isSaving && 'designer-header__status--unsaved',
        )}
      >
        {isSaving ? texts.saving : status}
      </p>
      {isDirty && <DiscardButton isSaving={isSaving} onDiscard={() => onDiscard().then(onReplaced)} />}
      <Button title="Ctrl+S" disabled={!isDirty || !canSave || isSaving || isBusy} onClick={() => onSave()}>
        {texts.save}
      </Button>
    </>
  );
}

function TemplateMoreMenu({ template, base, design, onDiscard, onReplaced }: DesignerHeaderProps) {
  const { id, isReady, isActive, documentCount, format } = template;
  // One value for the four dialogs, so two can't be open at once. Undefined means none, and a
  // dialog is mounted only while its name stands here.
  const [dialog, setDialog] = useState<'documents' | 'versions' | 'saveAs' | 'convert'>();
  const actions = useTemplateActions(base);
  const navigate = useNavigate();
  const run = useAction();
  const showToast = useUiStore((state) => state.showToast);

  /** What works on the saved template would leave the unsaved changes out, or throw them away. */
  const guarded = (label: string, icon: IconName, action: () => unknown): MoreMenuItem => ({
    label,
    icon,
    // The session is asked at the moment of the click, not when the menu is drawn. The entry stays
    // enabled, and the toast tells why nothing else happened.
    onSelect: () => (design.hasUnsaved() ? showToast({ text: texts.saveFirst, tone: 'danger' }) : action()),
  });

  async function replaceFile(): Promise<void> {
    const result = await run(() => ipcClient.templates.replaceFile({ id }));
    // Without a result, or after a cancelled choice, the design stays as it is and no toast claims
    // a replacement.
    if (!result || result.canceled) return;
    showToast({ text: texts.replaced });
    // The design in the window still describes the former file, so it has to be loaded again.
    onReplaced();
  }

  const opened = { template, onClose: () => setDialog(undefined) };
  // An entry whose condition fails stands in the list as `false`. The batch entry needs a template
  // that is both ready and active, and only a docx can be converted.
  return (
    <>
      <MoreMenu
        label={texts.more}
        items={[
          guarded(texts.duplicate, 'copy', () => actions.duplicate(template)),
          isReady && isActive && guarded(texts.batch.title, 'list', () => navigate(`${base}/${id}/batch`)),
          documentCount > 0 && {
            label: texts.made,
            icon: 'document',
            onSelect: () => setDialog('documents'),
          },
          guarded(texts.versions.open, 'history', () => setDialog('versions')),
          guarded(texts.replace, 'upload', replaceFile),
          guarded(texts.saveAs, 'download', () => setDialog('saveAs')),
          format === 'docx' && guarded(texts.convert, 'grid', () => setDialog('convert')),
          {
            label: texts.delete,
            icon: 'trash',
            isDanger: true,
            // Not guarded, as the unsaved changes would go with the template anyway. They are
            // dropped first, and removal starts only once that has succeeded.
            onSelect: () => onDiscard().then(() => actions.remove(template)),
          },
        ]}
      />
      {dialog === 'documents' && <TemplateDocumentsDialog {...opened} />}
      {dialog === 'versions' && <VersionsDialog {...opened} onChanged={onReplaced} />}
      {dialog === 'saveAs' && <SaveTemplateFileDialog {...opened} />}
      {dialog === 'convert' && <ConvertToExcelDialog {...opened} base={base} />}
    </>
  );
}
