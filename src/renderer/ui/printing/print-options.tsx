/*
 * The settings part of the print form, split into paper and calibration. The options themselves
 * belong to the parent: each field shows its value from them and reports a change as a partial
 * object, which the parent merges. Only the number fields keep state of their own, the text being
 * typed, so the parent must mount them again when it replaces the options as a whole.
 */
import { type PrintOptions, printOptionsSchema } from '@qor/core/print-options';
import { DUPLEX_MODES, ORIENTATIONS, PAPER_CHOICES, SCALINGS } from '@qor/core/printing';
import { useState } from 'react';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../button';
import { Field } from '../field';
import { Select, TextInput } from '../inputs';

const texts = uiTexts.pages.dialog;

interface OptionsProps {
  options: PrintOptions;
  /**
   * Gets only what changed, such as `{ margin: 5 }`; the receiver must keep the other options.
   */
  onChange(change: Partial<PrintOptions>): void;
}

interface PrintChoiceFieldProps<Value extends string> {
  label: string;
  value: Value;
  values: readonly Value[];
  /**
   * A record over all values, so a choice without a text does not compile.
   */
  texts: Readonly<Record<Value, string>>;
  onChange(value: Value): void;
}

/**
 * The cast in the handler holds because the select offers nothing but the entries of `values`.
 */
function PrintChoiceField<Value extends string>(props: PrintChoiceFieldProps<Value>) {
  return (
    <Field label={props.label}>
      <Select value={props.value} onChange={({ target }) => props.onChange(target.value as Value)}>
        {props.values.map((value) => (
          <option key={value} value={value}>
            {props.texts[value]}
          </option>
        ))}
      </Select>
    </Field>
  );
}

interface PrintNumberFieldProps extends OptionsProps {
  label: string;
  /**
   * Each name is used twice, to read the option and to find its bounds in the schema, so it must
   * exist in both.
   */
  name: 'customWidth' | 'customHeight' | 'scalePercent' | 'offsetX' | 'offsetY' | 'margin';
  step?: number;
}

/** Keeps the text as typed and passes on only numbers within the option's bounds. */
function PrintNumberField({ label, name, options, onChange, step = 1 }: PrintNumberFieldProps) {
  // Read from the options only on mount; later changes to the option do not reach the text.
  const [text, setText] = useState(String(options[name]));
  // The empty text is ruled out first because `Number('')` is 0, which would pass wherever the
  // bounds include 0.
  const isValid = (typed: string) =>
    typed !== '' && printOptionsSchema.shape[name].safeParse(Number(typed)).success;
  return (
    <Field label={label}>
      <TextInput
        type="number"
        step={step}
        value={text}
        aria-invalid={!isValid(text)}
        onChange={({ target: { value } }) => {
          setText(value);
          // Text that is not valid stays in the field, marked as such, while the option keeps its
          // last valid number. Clearing a margin of 5 leaves 5 in the preview and in the print.
          if (isValid(value)) onChange({ [name]: Number(value) });
        }}
      />
    </Field>
  );
}

/**
 * The fields for a custom size or scale exist only while that choice is made. When they return
 * they start from the options, so an invalid text left in them is gone.
 */
export function PaperSettings(props: OptionsProps) {
  const { options, onChange } = props;
  return (
    <>
      <div className="print-form__row print-form__row--paper">
        <PrintChoiceField
          label={texts.paper}
          value={options.paper}
          values={PAPER_CHOICES}
          texts={texts.papers}
          onChange={(paper) => onChange({ paper })}
        />
        <PrintChoiceField
          label={texts.orientation}
          value={options.orientation}
          values={ORIENTATIONS}
          texts={texts.orientations}
          onChange={(orientation) => onChange({ orientation })}
        />
      </div>
      {options.paper === 'custom' && (
        <div className="print-form__row">
          <PrintNumberField label={texts.width} name="customWidth" {...props} />
          <PrintNumberField label={texts.height} name="customHeight" {...props} />
        </div>
      )}
      <PrintChoiceField
        label={texts.scaling}
        value={options.scaling}
        values={SCALINGS}
        texts={texts.scalings}
        onChange={(scaling) => onChange({ scaling })}
      />
      {options.scaling === 'custom' && (
        <PrintNumberField label={texts.scalePercent} name="scalePercent" step={0.1} {...props} />
      )}
      <PrintChoiceField
        label={texts.duplex}
        value={options.duplex}
        values={DUPLEX_MODES}
        texts={texts.duplexes}
        onChange={(duplex) => onChange({ duplex })}
      />
    </>
  );
}

interface CalibrationSettingsProps extends OptionsProps {
  onTest(): void;
  /** No test page can be printed now. */
  isBusy: boolean;
}

/**
 * These fields change the same options as the paper settings, so the preview follows them too.
 * `isBusy` blocks only the test button; the numbers can still be edited.
 */
export function CalibrationSettings({ onTest, isBusy, ...props }: CalibrationSettingsProps) {
  return (
    <details className="print-calibration">
      <summary>{texts.calibration}</summary>
      <div className="print-calibration__body">
        <p className="muted small">{texts.calibrationHint}</p>
        <div className="print-form__row">
          <PrintNumberField label={texts.offsetX} name="offsetX" step={0.5} {...props} />
          <PrintNumberField label={texts.offsetY} name="offsetY" step={0.5} {...props} />
          <PrintNumberField label={texts.margin} name="margin" step={0.5} {...props} />
        </div>
        <Button variant="secondary" disabled={isBusy} onClick={onTest}>
          {texts.testPage}
        </Button>
      </div>
    </details>
  );
}
