/*
 * Renders a labelled checkbox with an optional hint; `className` goes to the wrapper, other props
 * to the input.
 */
import { type ComponentProps, useId } from 'react';
import './controls.css';
import { classes } from './classes';

interface CheckboxProps extends ComponentProps<'input'> {
  label: string;
  hint?: string;
}

export function Checkbox({ label, hint, className, ...rest }: CheckboxProps) {
  // Called even without a hint, as hooks must run on every render; the input refers to it only
  // when the hint exists.
  const hintId = useId();
  return (
    <div className={classes('checkbox', className)}>
      <label className="checkbox__label">
        <input
          type="checkbox"
          className="checkbox__box"
          aria-describedby={hint ? hintId : undefined}
          {...rest}
        />
        <span>{label}</span>
      </label>
      {hint && (
        <p id={hintId} className="checkbox__hint">
          {hint}
        </p>
      )}
    </div>
  );
}
