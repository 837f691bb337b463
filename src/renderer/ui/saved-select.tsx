import type { ComponentProps } from 'react';
import { Select } from './inputs';
import { useMeantValue } from './use-meant-value';

interface SavedSelectProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  /** The saved choice. */
  value: string;
  /** Saves a choice. A promise gives nothing when it was refused, as useAction does. */
  onChange(value: string): unknown;
}

/** A select that saves the choice that the user stops at. */
export function SavedSelect({ value: saved, onChange, ...rest }: SavedSelectProps) {
  const { value, choose, listeners } = useMeantValue(saved, onChange);
  return <Select value={value} onChange={({ target }) => choose(target.value)} {...listeners} {...rest} />;
}
