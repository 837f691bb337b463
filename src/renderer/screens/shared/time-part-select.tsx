/*
 * Provides the two-digit choices for the parts of a time and a select that offers them after "--",
 * whose value is "".
 */
import type { ComponentProps } from 'react';
import { Select } from '../../ui/select';

/**
 * Array.from passes the index second, and that index becomes the text: 7 gives "07".
 */
const twoDigits = (_: unknown, value: number) => String(value).padStart(2, '0');

export const HOUR_CHOICES: readonly string[] = Array.from({ length: 24 }, twoDigits);
/** Seconds have the same. */
export const MINUTE_CHOICES: readonly string[] = Array.from({ length: 60 }, twoDigits);

interface TimePartSelectProps extends Omit<ComponentProps<'select'>, 'onChange'> {
  label: string;
  values: readonly string[];
  /**
   * Reaches the select through `rest`; it has to be "" or written just as in `values`, so "07" and
   * not "7", to match an option.
   */
  value: string;
  onChange(value: string): void;
}

/** The hours, minutes or seconds of a time; "" while there is none. */
export function TimePartSelect({ label, values, onChange, ...rest }: TimePartSelectProps) {
  return (
    <Select aria-label={label} onChange={({ target }) => onChange(target.value)} {...rest}>
      <option value="">--</option>
      {values.map((value) => (
        <option key={value}>{value}</option>
      ))}
    </Select>
  );
}
