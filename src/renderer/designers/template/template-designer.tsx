/*
 * Joins the design session, the queue of sheet edits and the preview into one designer with a
 * canvas and a column of field cards. Picks on the canvas and changes in the cards both pass
 * through the field list, which writes to the session's drafts; the fields and the use of each
 * sheet are worked out from those drafts on each render. Saving, discarding and finishing first
 * wait for queued edits, because an edit may still change the drafts.
 */
import { isSheetAdded, sheetSetting } from '@qor/core/sheet-settings';
import { MAX_FIELDS, type TemplateField, withChoiceLists } from '@qor/core/template-fields';
import { useEffect, useMemo, useState } from 'react';
import { useNavigate } from 'react-router';
import type { TemplateDesign, TemplatePreview, TemplateSheet } from '../../../shared/records/templates';
import type { ChoiceListRecord } from '../../../shared/records/workspaces';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useLatest } from '../../client/use-latest';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';
import { IconButton } from '../../ui/icon-button';
import { useDesignSession } from '../session/design-session';
import { commitFocused, isSaveShortcut, useSheetEditSession } from '../session/edit-session';
import { LeaveGuard } from '../session/leave-guard';
import { DesignCanvas } from './design-canvas';
import { DesignerHeader } from './designer-header';
import { TemplateFieldCard } from './field-card';
import {
  type FieldDraft,
  type FieldsChange,
  fieldProblemOf,
  fieldsForBlanks,
  fromFieldDraft,
  newTemplateField,
  pickPlace,
  type TemplateSession,
  templateDesignAdapter,
  withLabel,
  withoutField,
  withPatch,
  withPlace,
  withSwapped,
} from './field-drafts';
import type { PlacedProposal } from './proposals';
import { SheetSettingsCard, TemplatePropertiesForm } from './template-settings';

const texts = uiTexts.template;

interface TemplateDesignerProps {
  template: TemplateDesign;
  lists: readonly ChoiceListRecord[];
  /** The path of the library. */
  base: string;
  /** The design was discarded, or the file is another one: the designer has to start afresh. */
  onReplaced(): void;
}

export function TemplateDesigner({ template, lists, base, onReplaced }: TemplateDesignerProps) {
  const design = useDesignSession(template, templateDesignAdapter);
  const edits = useSheetEditSession(template, design);
  const { id, workbookFileId } = template;
  // The revision is part of the key, so a change to the draft workbook fetches a new preview, as
  // does another file or sheet.
  const preview = useQuery(
    () => ipcClient.templates.preview({ id, sheet: edits.sheetName, isDraft: true }),
    `${workbookFileId}:${design.revision}:${edits.sheetName}`,
  );
  const list = useFieldList(design, preview.data);
  const [showsMore, setShowsMore] = useState(false);
  const navigate = useNavigate();

  const { sheetName, mode } = edits;
  // Keeps the order of the drafts. The field column pairs both lists by index, so nothing may be
  // filtered or sorted here.
  const fields = useMemo(
    () => withChoiceLists(design.drafts.map(fromFieldDraft), lists),
    [design.drafts, lists],
  );
  const sheets = template.sheets.map(({ name, forms }) => {
    const hasFields = (own: string) => fields.some(({ sheet }) => sheet === own);
    // A field of its own puts a sheet in use. Otherwise the stored settings decide, along with
    // whether one of the forms it shows has fields, as when a print sheet repeats an entry sheet.
    const isUsed = hasFields(name) || isSheetAdded(design.sheetSettings, name, forms.some(hasFields));
    return { name, forms, ...sheetSetting(design.sheetSettings, name, isUsed) };
  });

  // The answer to a queued edit can move fields to other cells. Saving before the queue is empty
  // would store the old cells.
  async function save(): Promise<boolean> {
    await edits.whenIdle();
    return design.save();
  }
  useSaveShortcut(save);

  /** An edit still in the queue would open the draft again. */
  async function discard(): Promise<true> {
    await edits.whenIdle();
    return design.discard();
  }

  async function finish(): Promise<void> {
    // A failed save keeps the user on the page. Without changes nothing is saved, and the page for
    // a new document opens directly.
    if (design.hasUnsaved() && !(await save())) return;
    // Only a template of several sheets has to say which one is meant. The name is encoded because
    // it may hold spaces or an `&`.
    const sheet = sheets.length > 1 ? `?sheet=${encodeURIComponent(sheetName)}` : '';
    await navigate(`${base}/${template.id}/new${sheet}`);
  }

  return (
    <div className="template-designer">
      <DesignerHeader
        {...{ template, base, design, onReplaced }}
        isBusy={edits.isBusy}
        onSave={save}
        onDiscard={discard}
      />
      <div
        className={classes('template-designer__body', mode === 'fields' && 'template-designer__body--fields')}
      >
        <DesignCanvas
          {...{ template, sheets, fields, edits, preview }}
          activeId={list.activeId}
          onPick={list.pick}
          onPickAll={list.pickAll}
        />
        {mode === 'fields' && (
          <FieldColumn
            {...{ template, sheets, design, fields, list, lists, sheetName, showsMore }}
            onShowMore={setShowsMore}
            onFinish={finish}
          />
        )}
      </div>
      <LeaveGuard hasUnsaved={design.hasUnsaved} canSave={design.canSave} onSave={save} onDiscard={discard} />
    </div>
  );
}

/** The one field that is open, and the changes of the list. */
function useFieldList({ drafts, changeFields }: TemplateSession, view: TemplatePreview | undefined) {
  /** The fields as they were when the active one was opened. */
  const [opened, setOpened] = useState<FieldsChange>();
  const activeId = opened?.activeId;
  const showToast = useUiStore((state) => state.showToast);
  const sayFull = () => showToast({ text: texts.tooManyFields(MAX_FIELDS), tone: 'danger' });

  /** A design of too many fields could be neither kept nor saved. */
  function take(change: FieldsChange): void {
    // Refuses the whole change, so a pick that goes over the limit neither adds a field nor
    // changes which one is open.
    if (change.drafts.length > MAX_FIELDS) {
      sayFull();
      return;
    }
    // The same array means that only another field is to be opened. Skipping the change keeps a
    // mere look at a field from counting as an edit.
    if (change.drafts !== drafts) changeFields(() => change.drafts);
    setOpened(change);
  }
  // Opens the first of the added fields. An empty list is answered with the message that the
  // design is full.
  const append = (added: FieldsChange['drafts']) =>
    added[0] ? take({ drafts: [...drafts, ...added], activeId: added[0].id }) : sayFull();

  return {
    activeId,
    // Takes the drafts as they are now, so the snapshot starts afresh for the field being opened.
    activate: (id: string) => setOpened({ drafts, activeId: id }),
    /** Changes the open field. */
    change: ({ label, cell, ...patch }: Partial<FieldDraft>) =>
      changeFields((current) => {
        // The plain properties go first, then the label, then the cell, each working on the result
        // of the step before. The updater gets the current drafts, so quick changes in a row build
        // on each other.
        let changed = withPatch(current, opened!.activeId, patch);
        if (label !== undefined) changed = withLabel(changed, label, opened!);
        return cell === undefined ? changed : withPlace(changed, cell, opened!, view);
      }),
    add: (sheet: string) => append([newTemplateField(sheet)]),
    // May fill the open field, open an existing one or add a new one. Therefore it goes through
    // `take`, which tells these apart by the returned drafts.
    pick: (proposal: PlacedProposal) => take(pickPlace(drafts, activeId, proposal)),
    pickAll: (proposals: PlacedProposal[]) => append(fieldsForBlanks(drafts, proposals)),
  };
}

/** Ctrl+S or Cmd+S wherever the focus is, unless a dialog has the user's attention. */
function useSaveShortcut(save: () => unknown): void {
  // The listener is attached once but has to call the newest `save`, which closes over the current
  // design.
  const latestSave = useLatest(save);
  useEffect(() => {
    function onKeyDown(event: KeyboardEvent): void {
      if (!isSaveShortcut(event) || document.querySelector('dialog:modal')) return;
      // Comes before the check for a held key, so that the browser's own save dialog stays away
      // for the repeats as well.
      event.preventDefault();
      if (event.repeat) return;
      // Text still being typed has to be handed over first. The save then waits for the edit that
      // this may queue.
      commitFocused();
      latestSave.current();
    }
    // Listening in the capture phase sees the key before the focused element does, so a handler
    // there can't stop it. The removal has to pass the same flag, or the listener would stay.
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, [latestSave]);
}

interface FieldColumnProps extends Pick<TemplateDesignerProps, 'template' | 'lists'> {
  sheets: readonly TemplateSheet[];
  design: TemplateSession;
  /** What would be saved of the design's drafts, in their order. */
  fields: readonly TemplateField[];
  list: ReturnType<typeof useFieldList>;
  sheetName: string;
  showsMore: boolean;
  onShowMore(showsMore: boolean): void;
  onFinish(): void;
}

function FieldColumn({
  template,
  sheets,
  design,
  fields,
  list,
  sheetName,
  onFinish,
  ...card
}: FieldColumnProps) {
  const { changeFields } = design;
  const hasSheets = sheets.length > 1;
  const sheet = sheets.find(({ name }) => name === sheetName);
  // Pairs each field with its draft before filtering, while the index still counts through the
  // whole list. Problems are likewise judged against all fields, not just those of this sheet.
  const shown = fields
    .map((field, index) => ({ field, draft: design.drafts[index]! }))
    .filter(({ field }) => !hasSheets || field.sheet === sheetName)
    .map((item) => ({ ...item, problem: fieldProblemOf(item.field, fields, design.problems) }));
  // Leaves out the open field, fields that are patterns themselves and those without a label.
  const labels = shown
    .filter(({ field }) => field.id !== list.activeId && field.source !== 'pattern' && field.label !== '')
    .map(({ field }) => field.label);
  const unfinished = shown.filter(({ problem }) => problem).length;
  const isUsable = design.isActive && sheet?.isUsed;
  // Is -1 when the open field is on another sheet. Then `open` is undefined and the move buttons
  // are not drawn.
  const openIndex = shown.findIndex(({ draft }) => draft.id === list.activeId);
  const open = shown[openIndex]?.draft;
  const openTitle = texts.fieldTitle(openIndex + 1, open?.label ?? '');
  // Swaps with the neighbour on this sheet, which may lie further away in the drafts. For Thu,
  // Chi, Thu, moving the last up swaps positions 2 and 0. The buttons are disabled at both ends,
  // where there is no neighbour to read.
  const move = (step: -1 | 1) =>
    changeFields((drafts) => withSwapped(drafts, open!, shown[openIndex + step]!.draft));
  // Judges the sheet in view only: an unfinished field on another sheet doesn't count here, though
  // it may still matter through `canSave`.
  const canFinish = shown.length > 0 && unfinished === 0 && isUsable && design.canSave && !design.isSaving;

  return (
    <div className="field-column">
      {/* Not in the open card: it would take the buttons away from under the pointer that moves it. */}
      <div className="field-column__head">
        <h2>{texts.fields}</h2>
        {open && (
          <>
            <IconButton
              icon="up"
              label={texts.moveUp(openTitle)}
              disabled={openIndex === 0}
              onClick={() => move(-1)}
            />
            <IconButton
              icon="down"
              label={texts.moveDown(openTitle)}
              disabled={openIndex === shown.length - 1}
              onClick={() => move(1)}
            />
          </>
        )}
      </div>
      {hasSheets && sheet && <SheetSettingsCard {...{ design, sheet }} hasFields={shown.length > 0} />}
      {shown.length === 0 ? (
        <p className="field-column__empty">
          {texts.noFields} {texts.pick}
        </p>
      ) : (
        <ol className="field-column__cards">
          {shown.map(({ draft, problem }, index) => (
            <TemplateFieldCard
              key={draft.id}
              {...{ index, problem, labels, ...card }}
              field={draft}
              isActive={draft.id === list.activeId}
              isWord={template.format === 'docx'}
              onActivate={() => list.activate(draft.id)}
              onChange={list.change}
              onRemove={() => changeFields((drafts) => withoutField(drafts, draft))}
            />
          ))}
        </ol>
      )}
      <div className="field-column__buttons">
        <Button variant="secondary" onClick={() => list.add(sheetName)}>
          <Icon name="plus" />
          {texts.addField}
        </Button>
        <Button disabled={!canFinish} onClick={onFinish}>
          {texts.finish}
        </Button>
      </div>
      {unfinished > 0 && <p className="field-card__problem">{texts.unfinished(unfinished)}</p>}
      <details className="field-column__properties">
        <summary>{texts.properties}</summary>
        <TemplatePropertiesForm template={template} design={design} />
      </details>
    </div>
  );
}
