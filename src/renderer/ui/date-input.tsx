import { isValidDateKey } from '@qor/core/dates';
import { type ComponentProps, useState } from 'react';
import { useSentValue } from '../client/use-sent-value';
import { TextInput } from './text-input';

interface DateInputProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange' | 'onBlur'> {
  value: string | null;
  /**
   * Gets a whole day, or null when the field was really emptied. A promise gives nothing when that was refused, as
   * useAction does.
   */
  onChange(value: string | null): unknown;
}

/**
 * A day that is sent at once. While it is being typed the field reports an empty value, or years like 0202: those
 * are kept to the field until it is left.
 */
export function DateInput({ value: saved, onChange, ...rest }: DateInputProps) {
  const [value, keep] = useSentValue(saved);
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <TextInput
      type="date"
      // The browser lays the field out before it stands in the page, and so can't know the page's language yet.
      lang="vi"
      value={typed ?? value ?? ''}
      onChange={({ target }) => {
        setTyped(target.value);
        if (target.validity.badInput) return;
        const day = target.value || null;
        if (!day || isValidDateKey(day)) keep(day, onChange(day));
      }}
      onBlur={() => setTyped(null)}
      {...rest}
    />
  );
}
