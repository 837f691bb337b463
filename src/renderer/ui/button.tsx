import type { ComponentProps, MouseEvent } from 'react';
import './controls.css';
import { classes } from './classes';
import { Link } from './link';

export type ButtonVariant = 'primary' | 'secondary' | 'ghost' | 'danger';

interface ButtonProps extends ComponentProps<'button'> {
  variant?: ButtonVariant;
}

const UNAVAILABLE = {
  'aria-disabled': true,
  tabIndex: -1,
  // Also for Enter in a field of its form, which the browser turns into a click on the submit button.
  onClick: (event: MouseEvent) => event.preventDefault(),
};

/**
 * A button without a look. It is never disabled natively: the browser would take the focus from one that is at work
 * or has reached the end of a range, and no dialog could hand the focus back to it. Style sheets ask for
 * `[aria-disabled]`.
 */
export function PlainButton({ disabled, ...rest }: ComponentProps<'button'>) {
  return <button type="button" {...rest} {...(disabled && UNAVAILABLE)} />;
}

export function Button({ variant = 'primary', className, ...rest }: ButtonProps) {
  return <PlainButton className={classes('button', `button--${variant}`, className)} {...rest} />;
}

/** Leads to another screen, and looks like a button. */
export function ButtonLink({
  variant = 'primary',
  className,
  ...rest
}: ComponentProps<typeof Link> & { variant?: ButtonVariant }) {
  return <Link className={classes('button', `button--${variant}`, className)} {...rest} />;
}
