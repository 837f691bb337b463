import type { ComponentProps } from 'react';
import { useSentValue } from '../client/use-sent-value';
import { Select } from './select';

interface SavedSelectProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  /** The saved choice. */
  value: string;
  /** Saves a choice. A promise gives nothing when it was refused, as useAction does. */
  onChange(value: string): unknown;
}

/** A select that saves at once and shows the choice meanwhile, so that the arrow keys can go on from it. */
export function SavedSelect({ value: saved, onChange, ...rest }: SavedSelectProps) {
  const [value, keep] = useSentValue(saved);
  return (
    <Select value={value} onChange={({ target }) => keep(target.value, onChange(target.value))} {...rest} />
  );
}
