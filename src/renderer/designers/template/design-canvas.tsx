/*
 * Draws the template's file in one of two modes: one for picking the places of fields, one for
 * editing the contents. The mode and the chosen sheet belong to the edit session, and the bar's
 * controls only write to it. The pane is then chosen from the mode and from the kind of view that
 * the preview query hands over.
 */
import type { TemplateField } from '@qor/core/template-fields';
import { useEffect, useRef } from 'react';
import type { TemplateDesign, TemplatePreview, TemplateSheet } from '../../../shared/records/templates';
import type { Query } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { QueryView } from '../../ui/query-view';
import { SegmentedControl } from '../../ui/segmented-control';
import { Skeleton } from '../../ui/skeleton';
import type { EditSession } from '../session/edit-session';
import { SheetEditPane } from '../sheet/sheet-edit-pane';
import { WordEditPane } from '../word/word-edit-pane';
import { PlacePicker, type PlacePickerProps } from './place-picker';

interface DesignCanvasProps extends Omit<PlacePickerProps, 'view'> {
  template: TemplateDesign;
  sheets: readonly TemplateSheet[];
  preview: Query<TemplatePreview>;
  edits: EditSession;
}

/** The template's file as the design has it, to pick places in or to edit. */
export function DesignCanvas({ template, sheets, preview, edits, ...picker }: DesignCanvasProps) {
  // Neither value is copied into local state, so the bar and the pane below it cannot disagree.
  const { mode, sheetName: sheet } = edits;
  const modes = (template.format === 'docx' ? uiTexts.word : uiTexts.sheet).modes;

  // Below the page's headings and the ribbon, a low window would show nothing of the file.
  const canvas = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Runs on mounting too, when the session is already in edit mode. With `nearest`, a canvas
    // that is fully in view does not move.
    if (mode === 'edit') canvas.current!.scrollIntoView({ block: 'nearest' });
  }, [mode]);

  return (
    <div ref={canvas} className="design-canvas">
      <div className="design-canvas__bar">
        <SegmentedControl
          label={uiTexts.sheet.mode}
          items={[
            ['fields', modes.fields],
            ['edit', modes.edit],
          ]}
          value={mode}
          onChange={edits.setMode}
        />
        {sheets.length > 1 && (
          <DesignerSheetTabs
            sheets={sheets}
            fields={picker.fields}
            value={sheet}
            onChange={edits.setSheetName}
          />
        )}
      </div>
      <QueryView query={preview} skeleton={<Skeleton style={{ height: '60vh' }} />}>
        {(view) => {
          // Checked before the kind of view, so pages and sheets share the picker. The key mounts
          // a fresh one when the view's name changes, so state of one sheet does not carry over to
          // the next.
          if (mode === 'fields') return <PlacePicker key={view.name} view={view} {...picker} />;
          if (view.kind === 'pages') return <WordEditPane view={view} edits={edits} />;
          return <SheetEditPane key={view.name} view={view} edits={edits} />;
        }}
      </QueryView>
    </div>
  );
}

interface DesignerSheetTabsProps {
  sheets: readonly TemplateSheet[];
  fields: readonly TemplateField[];
  value: string;
  onChange(sheet: string): void;
}

function DesignerSheetTabs({ sheets, fields, value, onChange }: DesignerSheetTabsProps) {
  return (
    <fieldset className="sheet-tabs" aria-label={uiTexts.template.sheet}>
      {sheets.map(({ name, isUsed }) => {
        // Names are compared exactly. With fields on A, A and B, the tab of A shows 2, that of B
        // shows 1, and that of C has no number.
        const count = fields.filter(({ sheet }) => sheet === name).length;
        // Before the first field none has been chosen over the others.
        const isLeftOut = !isUsed && fields.length > 0;
        // A sheet left out is only marked and gets a hint: its tab still opens it.
        return (
          <button
            key={name}
            type="button"
            className="sheet-tabs__tab"
            aria-pressed={name === value}
            title={isLeftOut ? uiTexts.template.sheets.unused : undefined}
            onClick={() => onChange(name)}
          >
            <span className={classes(isLeftOut && 'sheet-tabs__unused')}>{name}</span>
            {count > 0 && <span className="small figures">{count}</span>}
          </button>
        );
      })}
    </fieldset>
  );
}
