/*
 * Draws a select with a caption that is tied to it by a generated id. A hidden caption stays in
 * the markup, so the select keeps its label for screen readers. The parent holds the value and
 * hears of a new one through onChange.
 */
import { useId } from 'react';
import './captioned-select.css';
import { classes } from '../../../ui/classes';
import { Select } from '../../../ui/inputs';

interface CaptionedSelectProps<Value extends string> {
  caption: string;
  /** Without it the caption is heard, not seen. */
  showCaption?: boolean;
  /**
   * The change handler casts the chosen string to Value, which holds because the options come from
   * here.
   */
  options: readonly (readonly [value: Value, text: string])[];
  value: Value;
  onChange(value: Value): void;
}

/** A choice in a tool bar, as wide as what is chosen. */
export function CaptionedSelect<Value extends string>({
  caption,
  showCaption = false,
  options,
  value,
  onChange,
}: CaptionedSelectProps<Value>) {
  // Differs between instances, so each label points at its own select.
  const selectId = useId();
  return (
    <div className="captioned-select">
      <label
        htmlFor={selectId}
        className={classes('captioned-select__caption', !showCaption && 'visually-hidden')}
      >
        {caption}
      </label>
      <Select
        id={selectId}
        title={caption}
        value={value}
        onChange={({ target }) => onChange(target.value as Value)}
      >
        {options.map(([optionValue, text]) => (
          <option key={optionValue} value={optionValue}>
            {text}
          </option>
        ))}
      </Select>
    </div>
  );
}
