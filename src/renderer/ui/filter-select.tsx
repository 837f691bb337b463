import type { ComponentProps } from 'react';
import './controls.css';
import { classes } from './classes';
import { Select } from './inputs';

interface FilterSelectProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  /** Its accessible name, and the text of the first choice: no filter. */
  label: string;
  /** "" filters nothing. */
  value: string;
  onChange(value: string): void;
  options: readonly (readonly [value: string, text: string])[];
}

export function FilterSelect({ label, onChange, options, className, ...rest }: FilterSelectProps) {
  return (
    <Select
      aria-label={label}
      className={classes('filter-select', className)}
      onChange={(event) => onChange(event.target.value)}
      {...rest}
    >
      <option value="">{label}</option>
      {options.map(([value, text]) => (
        <option key={value} value={value}>
          {text}
        </option>
      ))}
    </Select>
  );
}
