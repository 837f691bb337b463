/*
 * Shows the settings of the template designer as two forms, one for a single workbook sheet and
 * one for the template as a whole. Neither form keeps state: values are read from the
 * `TemplateSession` and the sheet given as props, and an edit goes back through the session's
 * `change`, whose callback returns just the fields to replace. Both forms share one select for the
 * document type, with a different wording for having none.
 */
import { type SheetSetting, sheetSetting } from '@qor/core/sheet-settings';
import { MAX_LABEL } from '@qor/core/template-fields';
import type { TemplateDesign, TemplateSheet } from '../../../shared/records/templates';
import { TemplateStateSelect } from '../../screens/templates/template-actions';
import { useWorkspace } from '../../screens/workspace/workspace-context';
import { uiTexts } from '../../texts/ui-texts';
import { Checkbox } from '../../ui/checkbox';
import { Field } from '../../ui/field';
import { Select, TextInput } from '../../ui/inputs';
import type { TemplateSession } from './field-drafts';

const texts = uiTexts.template;

interface TypeFieldProps {
  /** What having no type of its own is called. */
  none: string;
  value: string | null;
  onChange(typeId: string | null): void;
}

/**
 * An option's value is a string, so a `typeId` of null is shown as the empty option, and picking
 * that option hands null back to `onChange` instead of an empty string.
 */
function TypeField({ none, value, onChange }: TypeFieldProps) {
  const { documentTypes } = useWorkspace();
  return (
    <Field label={texts.type}>
      <Select value={value ?? ''} onChange={({ target }) => onChange(target.value || null)}>
        <option value="">{none}</option>
        {documentTypes.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Select>
    </Field>
  );
}

interface SheetSettingsProps {
  design: TemplateSession;
  sheet: TemplateSheet;
  hasFields: boolean;
}

/**
 * In a workbook of several sheets each one with fields makes documents of its own. Another one may go with them, but has
 * neither name nor type there.
 */
export function SheetSettingsCard({ design, sheet, hasFields }: SheetSettingsProps) {
  const { name, isUsed, title, typeId } = sheet;
  // Merges a patch into the entry kept under this sheet's name. The settings are taken from the
  // callback's argument, so the merge starts from what the session holds at that moment. Both
  // spreads matter: the outer one keeps the other sheets' entries, the inner one this sheet's
  // other settings. Unticking the box sends `{ isUsed: false }`, for example, and leaves the title
  // and type as they were.
  const change = (patch: Partial<SheetSetting>) =>
    design.change(({ sheetSettings }) => ({
      sheetSettings: { ...sheetSettings, [name]: { ...sheetSetting(sheetSettings, name), ...patch } },
    }));
  return (
    <div className="designer-settings designer-settings--sheet">
      <h3>{texts.sheets.settingsOf(name)}</h3>
      <Checkbox
        label={texts.sheets.isUsed}
        hint={hasFields ? texts.sheets.isUsedHint : texts.sheets.isAddedHint}
        checked={isUsed}
        onChange={({ target }) => change({ isUsed: target.checked })}
      />
      {isUsed && hasFields && (
        <div className="field-card__styles">
          <Field label={texts.sheets.title}>
            <TextInput
              value={title}
              maxLength={MAX_LABEL}
              placeholder={design.name}
              onChange={({ target }) => change({ title: target.value })}
            />
          </Field>
          <TypeField
            none={texts.sheets.sameType}
            value={typeId}
            onChange={(chosen) => change({ typeId: chosen })}
          />
        </div>
      )}
    </div>
  );
}

export function TemplatePropertiesForm({
  template,
  design,
}: {
  template: TemplateDesign;
  design: TemplateSession;
}) {
  // The edited values come from the session and not from `template`. That is why `isActive` is
  // laid over the template for the state select, which would otherwise go on showing the state in
  // the prop after a change.
  const { name, typeId, isActive, change } = design;
  return (
    <div className="designer-settings">
      <Field label={texts.name}>
        <TextInput
          required
          value={name}
          maxLength={MAX_LABEL}
          aria-invalid={!design.canSave}
          onChange={({ target }) => change(() => ({ name: target.value }))}
        />
      </Field>
      <TypeField
        none={texts.untyped}
        value={typeId}
        onChange={(chosen) => change(() => ({ typeId: chosen }))}
      />
      <Field label={texts.state} hint={isActive ? undefined : texts.stoppedHint}>
        <TemplateStateSelect
          template={{ ...template, isActive }}
          onChange={(chosen) => change(() => ({ isActive: chosen }))}
        />
      </Field>
    </div>
  );
}
