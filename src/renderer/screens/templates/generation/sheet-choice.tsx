/*
 * Lets the user choose which sheets of a template to fill, move between the chosen ones and tick
 * further sheets that show what is typed into them. The choice stays local to the chooser until
 * its button hands it to the caller, whereas ticking a following sheet is saved to the template
 * itself. What is offered, how far a step is filled and which sheets follow is worked out in
 * `sheets.ts`; the components here only show it and report clicks.
 */
import { type FieldValues, isAsked, type TemplateField } from '@qor/core/template-fields';
import type { RenderedPages } from '@qor/office/page-model';
import { useState } from 'react';
import type { TemplateDetails, TemplateSheet } from '../../../../shared/records/templates';
import { ipcClient } from '../../../client/ipc-client';
import { useSave } from '../../../client/use-action';
import { useQuery } from '../../../client/use-query';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Checkbox } from '../../../ui/checkbox';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import { PageSvg } from '../../../ui/pages/page-svg';
import { followingSheets, type OfferedSheet, type SheetStep } from './sheets';

const texts = uiTexts.template.sheets;

interface SheetChooserProps {
  template: TemplateDetails;
  offered: readonly OfferedSheet[];
  start: readonly string[];
  documentDate: string;
  onDone(chosen: string[]): void;
}

/** Each place shows the name of its field. */
function placeholderValues(fields: readonly TemplateField[]): FieldValues {
  // Checkboxes and fields that are not asked for get no placeholder. A field labelled City is sent
  // as `[City]`.
  const named = fields.filter((field) => isAsked(field) && field.type !== 'checkbox');
  return Object.fromEntries(named.map((field) => [field.id, `[${field.label}]`]));
}

export function SheetChooser({ template, offered, start, documentDate, onDone }: SheetChooserProps) {
  const { id, name: title, fields } = template;
  // All offered sheets, not just the ticked ones, go into the rendering and its key, so ticking a
  // card does not cause another rendering.
  const sheets = offered.map(({ name }) => name);
  // A copy taken once, on mounting: a later change of `start` does not reach an open chooser.
  const [chosen, setChosen] = useState([...start]);
  // Filters the offered sheets instead of adding to the choice, so the result keeps their order
  // whatever order they are clicked in. The inequality flips the clicked sheet and leaves the
  // others: with A, B, C offered and C chosen, clicking A gives A, C. A name in `start` that is
  // not offered drops out at the first click.
  const toggleSheet = (name: string) =>
    setChosen(sheets.filter((sheet) => (sheet === name) !== chosen.includes(sheet)));

  // One rendering of all sheets serves every card.
  const { data: rendered } = useQuery(
    () => ipcClient.templates.render({ id, title, documentDate, values: placeholderValues(fields), sheets }),
    sheets.join('/'),
  );

  return (
    <div className="sheet-chooser">
      <header>
        <h2>{texts.choose}</h2>
        <p className="muted">{texts.chooseHint}</p>
      </header>
      <div className="sheet-chooser__cards">
        {offered.map((sheet) => (
          <SheetChoiceCard
            key={sheet.name}
            sheet={sheet}
            rendered={rendered}
            isChosen={chosen.includes(sheet.name)}
            onToggle={() => toggleSheet(sheet.name)}
          />
        ))}
      </div>
      <footer className="generation-bar">
        <p className="muted">{texts.chosen(chosen.length)}</p>
        <Button disabled={chosen.length === 0} onClick={() => onDone(chosen)}>
          {texts.start}
        </Button>
      </footer>
    </div>
  );
}

interface SheetChoiceCardProps {
  sheet: OfferedSheet;
  rendered: RenderedPages | undefined;
  isChosen: boolean;
  onToggle(): void;
}

function SheetChoiceCard({
  sheet: { name, title, fieldCount },
  rendered,
  isChosen,
  onToggle,
}: SheetChoiceCardProps) {
  // Finds the first page of the sheet, however many it has. Until the rendering arrives there is
  // none, and the card can be ticked without its picture.
  const page = rendered?.pages.find(({ sheet }) => sheet === name);
  return (
    // biome-ignore lint/a11y/useSemanticElements: the whole card with its picture is the box
    <button
      type="button"
      role="checkbox"
      className="sheet-card"
      aria-checked={isChosen}
      aria-label={title ? `${name} (${title})` : name}
      onClick={onToggle}
    >
      <span className="sheet-card__page">
        {rendered && page && <PageSvg page={page} images={rendered.images} aria-hidden="true" />}
      </span>
      <span className={classes('sheet-badge', isChosen && 'sheet-badge--done')}>
        {isChosen && <Icon name="check" size={14} />}
      </span>
      <span className="sheet-name one-line">{title || name}</span>
      <span className="muted small one-line">
        {name} · {uiTexts.template.fieldCount(fieldCount)}
      </span>
    </button>
  );
}

interface SheetStepsNavProps {
  steps: readonly SheetStep[];
  value: string | undefined;
  onChange(sheet: string): void;
  /** Absent when there is no other sheet to choose. */
  onChoose?(): void;
}

export function SheetStepsNav({ steps, value, onChange, onChoose }: SheetStepsNavProps) {
  return (
    <nav className="sheet-steps" aria-label={texts.steps}>
      {steps.map((step, index) => {
        // Both conditions are needed. With 4 of 5 values filled and the fifth optional, nothing is
        // missing, yet the badge keeps its number. A wrong value counts as filled but also as
        // missing, so it prevents the tick too.
        const isComplete = step.missing === 0 && step.filled === step.total;
        return (
          <button
            key={step.name}
            type="button"
            className="sheet-step"
            aria-current={step.name === value ? 'step' : undefined}
            onClick={() => onChange(step.name)}
          >
            <span className={classes('sheet-badge', isComplete && 'sheet-badge--done')}>
              {isComplete ? <Icon name="check" size={14} /> : index + 1}
            </span>
            <span className="sheet-name one-line">{step.title || step.name}</span>
            <span className="muted small one-line">{stepStatusText(step)}</span>
          </button>
        );
      })}
      {onChoose && (
        <Button variant="ghost" onClick={onChoose}>
          {texts.change}
        </Button>
      )}
    </nav>
  );
}

interface FollowingSheetsProps {
  template: TemplateDetails;
  chosen: readonly string[];
  disabled?: boolean;
}

/**
 * Often one sheet is only typed into, and another shows that as the paper itself. Whoever ticks it here has it in the next
 * documents too.
 */
export function FollowingSheets({ template, chosen, disabled = false }: FollowingSheetsProps) {
  const save = useSave();
  // Takes a function of the settings rather than finished ones, so a tick builds on what the hook
  // passes in, not on what this render happened to see.
  const change = useQuickChanges(template.sheetSettings, (sheetSettings) =>
    save(() => ipcClient.templates.update({ id: template.id, sheetSettings })),
  );
  const sheets = followingSheets(template, chosen);
  // Has to stay below the hooks, which React needs to run in the same order on every render, even
  // when there is nothing to show.
  if (sheets.length === 0) return null;
  // The entry under the name is replaced, not merged. `title` and `typeId` are therefore written
  // back with it; without them, ticking a box would drop them from the settings.
  const use = ({ name, title, typeId }: TemplateSheet, isUsed: boolean) =>
    change((settings) => ({ ...settings, [name]: { isUsed, title, typeId } }));
  return (
    <fieldset className="following-sheets" aria-label={texts.following} disabled={disabled}>
      <span>{texts.following}:</span>
      {sheets.map((sheet) => (
        <Checkbox
          key={sheet.name}
          label={sheet.name}
          checked={sheet.isUsed}
          onChange={({ target }) => use(sheet, target.checked)}
        />
      ))}
      <p className="muted small">{texts.followingHint}</p>
    </fieldset>
  );
}

/**
 * What is missing is told first, since a wrong value also counts as filled: 3 of 3 filled with one
 * of them wrong would otherwise read as complete.
 */
function stepStatusText({ missing, filled, total }: SheetStep): string {
  if (missing > 0) return texts.missing(missing);
  return filled < total ? texts.filled(filled, total) : texts.complete;
}
