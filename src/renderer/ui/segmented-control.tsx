/*
 * Renders a row of toggle buttons of which the one with the current value is pressed; the caller
 * holds that value and passes it back in.
 */
import './controls.css';
import { classes } from './classes';

interface SegmentedControlProps<Value extends string> {
  label: string;
  /**
   * The values also serve as React keys, so they must differ from each other.
   */
  items: readonly (readonly [value: Value, label: string])[];
  value: Value;
  onChange(value: Value): void;
  className?: string;
}

export function SegmentedControl<Value extends string>({
  label,
  items,
  value,
  onChange,
  className,
}: SegmentedControlProps<Value>) {
  // A click on the pressed item calls onChange too, with the same value.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row of its parent
    <div role="group" aria-label={label} className={classes('segmented-control', className)}>
      {items.map(([itemValue, itemLabel]) => (
        <button
          key={itemValue}
          type="button"
          className="segmented-control__item"
          aria-pressed={itemValue === value}
          onClick={() => onChange(itemValue)}
        >
          {itemLabel}
        </button>
      ))}
    </div>
  );
}
