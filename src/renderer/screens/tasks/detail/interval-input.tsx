/*
 * Keeps the text being typed apart from the number meant to be saved. Each change stores the text,
 * then passes a valid number to `choose` or calls `withdraw`.
 */
import { type ComponentProps, useState } from 'react';
import { TextInput } from '../../../ui/text-input';
import { useMeantValue } from '../../../ui/use-meant-value';

const MAX_INTERVAL = 365;

interface IntervalInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: number;
  onChange(value: number): unknown;
}

/** Saves a whole number from 1 to 365; whatever else is typed goes when the field is left. */
export function IntervalInput({ value: saved, onChange, ...rest }: IntervalInputProps) {
  const { value, choose, withdraw, listeners } = useMeantValue(saved, onChange);
  // Null shows `value`; an emptied field stays empty while typing, as "" is not null.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <TextInput
      type="number"
      min={1}
      max={MAX_INTERVAL}
      value={typed ?? value}
      onChange={({ target }) => {
        setTyped(target.value);
        const next = target.valueAsNumber;
        if (Number.isInteger(next) && next >= 1 && next <= MAX_INTERVAL) choose(next);
        else withdraw();
      }}
      {...listeners}
      onBlur={(event) => {
        // This onBlur replaces the one spread from `listeners`, so it has to call that one itself.
        listeners.onBlur(event);
        setTyped(null);
      }}
      {...rest}
    />
  );
}
