import { isValidDateKey } from '@qor/core/dates';
import { type ComponentProps, useRef, useState } from 'react';
import { TextInput } from './inputs';
import { useMeantValue } from './use-meant-value';

interface DateInputProps extends Omit<ComponentProps<'input'>, 'type' | 'value' | 'onChange' | 'onBlur'> {
  value: string | null;
  /**
   * Gets a whole day, or null when the field was really emptied. A promise gives nothing when that was refused, as
   * useAction does.
   */
  onChange(value: string | null): unknown;
}

/**
 * A day that saves by itself. While it is being typed the field reports an empty value, or years like 0202: those
 * are kept to the field until it is left.
 */
export function DateInput({ value: saved, onChange, ...rest }: DateInputProps) {
  const { value, choose, withdraw, listeners } = useMeantValue(saved, onChange);
  const [typed, setTyped] = useState<string | null>(null);
  const isHalfTyped = useRef(false);

  function read({ value: text, validity, form }: HTMLInputElement, isAtOnce?: boolean): void {
    isHalfTyped.current = validity.badInput || (text !== '' && !isValidDateKey(text));
    // An empty field stays so while it has the focus, also where that is not saved: the next day is typed into it.
    setTyped(isValidDateKey(text) ? null : text);
    if (isHalfTyped.current) withdraw();
    // A form saves nothing until it is sent, and what else it shows may depend on the day.
    else choose(text || null, form ? true : isAtOnce);
  }

  /** The browser tells of no change when the last piece of a date is deleted: the value was empty already. */
  function readClearing(field: HTMLInputElement): void {
    if (isHalfTyped.current && !field.value && !field.validity.badInput) read(field, false);
  }

  return (
    <TextInput
      type="date"
      // The browser lays the field out before it stands in the page, and so can't know the page's language yet.
      lang="vi"
      value={typed ?? value ?? ''}
      onChange={({ target }) => read(target)}
      {...listeners}
      onKeyUp={(event) => {
        readClearing(event.currentTarget);
        listeners.onKeyUp(event);
      }}
      onBlur={(event) => {
        readClearing(event.currentTarget);
        listeners.onBlur(event);
        // Pieces typed into an empty field would stay on screen: to React it is as empty as before.
        if (event.currentTarget.validity.badInput) event.currentTarget.value = value ?? '';
        isHalfTyped.current = false;
        setTyped(null);
      }}
      {...rest}
    />
  );
}
