import './pickers.css';
import { IconButton } from '../../ui/icon-button';
import type { IconName } from '../../ui/icons';

interface IconToggleGroupProps<Value extends IconName> {
  label: string;
  /** Each value is also the name of its icon. */
  items: readonly (readonly [value: Value, label: string])[];
  value: Value;
  onChange(value: Value): void;
}

/** Chooses one of a few values, as a rule how a list is drawn. */
export function IconToggleGroup<Value extends IconName>({
  label,
  items,
  value,
  onChange,
}: IconToggleGroupProps<Value>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row of its parent
    <div role="group" aria-label={label} className="icon-toggle-group">
      {items.map(([itemValue, itemLabel]) => (
        <IconButton
          key={itemValue}
          icon={itemValue}
          label={itemLabel}
          aria-pressed={itemValue === value}
          onClick={() => onChange(itemValue)}
        />
      ))}
    </div>
  );
}
