import type { ComponentProps } from 'react';
import './time-input.css';
import { uiTexts } from '../../texts/ui-texts';
import { useMeantValue } from '../../ui/use-meant-value';
import { HOUR_CHOICES, MINUTE_CHOICES, TimePartSelect } from './time-part-select';

export interface TimeInputProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  label: string;
  /** "14:30", with `hasSeconds` "14:30:00", or "". */
  value: string;
  /** A promise gives nothing when the time was refused, as useAction does. */
  onChange(value: string): unknown;
  hasSeconds?: boolean;
}

/** A time without an hour is none; a part that isn't chosen yet counts as zero. */
function joinTime([hour, ...parts]: string[]): string {
  return hour ? [hour, ...parts.map((part) => part || '00')].join(':') : '';
}

/** A time of day on the 24-hour clock, whatever clock the system uses. */
export function TimeInput({
  label,
  value,
  onChange,
  hasSeconds = false,
  disabled = false,
  ...rest
}: TimeInputProps) {
  const time = useMeantValue(value, onChange);
  const [hour = '', minute = '', second = ''] = time.value.split(':');

  function choose(...parts: string[]): void {
    time.choose(joinTime(hasSeconds ? parts : parts.slice(0, 2)));
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row of its parent
    <div role="group" aria-label={label} className="time-input" {...time.listeners}>
      <TimePartSelect
        label={uiTexts.clock.hour(label)}
        values={HOUR_CHOICES}
        value={hour}
        disabled={disabled}
        onChange={(next) => choose(next, minute, second)}
        {...rest}
      />
      :
      <TimePartSelect
        label={uiTexts.clock.minute(label)}
        values={MINUTE_CHOICES}
        value={minute}
        disabled={disabled || !hour}
        onChange={(next) => choose(hour, next, second)}
      />
      {hasSeconds && (
        <>
          :
          <TimePartSelect
            label={uiTexts.clock.second(label)}
            values={MINUTE_CHOICES}
            value={second}
            disabled={disabled || !hour}
            onChange={(next) => choose(hour, minute, next)}
          />
        </>
      )}
    </div>
  );
}
