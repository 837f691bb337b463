import { isValidDateKey } from '@qor/core/dates';
import { type ComponentProps, useState } from 'react';
import { TextInput } from './text-input';

interface DateInputProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange' | 'onBlur'> {
  value: string | null;
  /** A whole day, or null when the field was really emptied. */
  onChange(value: string | null): void;
}

/**
 * A day that is sent at once. While it is being typed the field reports an empty value, or years like 0202: those
 * are kept to the field until it is left.
 */
export function DateInput({ value, onChange, ...rest }: DateInputProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <TextInput
      type="date"
      value={typed ?? value ?? ''}
      onChange={({ target }) => {
        setTyped(target.value);
        if (target.validity.badInput) return;
        if (!target.value) onChange(null);
        else if (isValidDateKey(target.value)) onChange(target.value);
      }}
      onBlur={() => setTyped(null)}
      {...rest}
    />
  );
}
