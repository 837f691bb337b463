/*
 * Puts a visible caption before a time input, hidden from assistive technology since the input
 * gets the same label; `className` goes to the wrapper.
 */
import { classes } from '../../ui/classes';
import '../../ui/field.css';
import { TimeInput, type TimeInputProps } from './time-input';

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
