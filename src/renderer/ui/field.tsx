import { cloneElement, type ReactElement, useId } from 'react';
import './controls.css';
import { classes } from './classes';

interface FieldProps {
  label: string;
  /** Read out after the control's name, not as a part of it. */
  hint?: string;
  className?: string;
  /** One control that passes its attributes on. */
  children: ReactElement<{ 'aria-describedby'?: string }>;
}

export function Field({ label, hint, className, children }: FieldProps) {
  const hintId = useId();
  return (
    <div className={classes('field', className)}>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the control is the child */}
      <label className="field__label">
        <span className="field__caption">{label}</span>
        {hint ? cloneElement(children, { 'aria-describedby': hintId }) : children}
      </label>
      {hint && (
        <p id={hintId} className="field__hint">
          {hint}
        </p>
      )}
    </div>
  );
}
