import { type ComponentProps, useState } from 'react';
import { useSentValue } from '../../../client/use-sent-value';
import { TextInput } from '../../../ui/text-input';

const MAX_INTERVAL = 365;

interface IntervalInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: number;
  onChange(value: number): unknown;
}

/** Sends every whole number from 1 to 365 at once; whatever else is typed on the way goes when the field is left. */
export function IntervalInput({ value: saved, onChange, ...rest }: IntervalInputProps) {
  const [value, keep] = useSentValue(saved);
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
        if (Number.isInteger(next) && next >= 1 && next <= MAX_INTERVAL) keep(next, onChange(next));
      }}
      onBlur={() => setTyped(null)}
      {...rest}
    />
  );
}
