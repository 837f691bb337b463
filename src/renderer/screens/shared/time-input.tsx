import type { ComponentProps } from 'react';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { Select } from '../../ui/inputs';
import { useMeantValue } from '../../ui/use-meant-value';
import './pickers.css';
import '../../ui/controls.css';

const twoDigits = (_: unknown, value: number) => String(value).padStart(2, '0');

const HOUR_CHOICES: readonly string[] = Array.from({ length: 24 }, twoDigits);
/** Seconds have the same. */
const MINUTE_CHOICES: readonly string[] = Array.from({ length: 60 }, twoDigits);

interface TimePartSelectProps extends Omit<ComponentProps<'select'>, 'onChange'> {
  label: string;
  values: readonly string[];
  value: string;
  onChange(value: string): void;
}

/** The hours, minutes or seconds of a time; "" while there is none. */
function TimePartSelect({ label, values, onChange, ...rest }: TimePartSelectProps) {
  return (
    <Select aria-label={label} onChange={({ target }) => onChange(target.value)} {...rest}>
      <option value="">--</option>
      {values.map((value) => (
        <option key={value}>{value}</option>
      ))}
    </Select>
  );
}

interface TimeInputProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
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

export function TimeField({ className, ...input }: TimeInputProps) {
  return (
    <div className={classes('field', className)}>
      <span className="field__caption" aria-hidden="true">
        {input.label}
      </span>
      <TimeInput {...input} />
    </div>
  );
}
