import type { ComponentProps } from 'react';
import './controls.css';
import { classes } from './classes';
import { Link } from './link';

export type ButtonVariant = 'primary' | 'secondary' | 'ghost' | 'danger';

interface ButtonProps extends ComponentProps<'button'> {
  variant?: ButtonVariant;
}

export function Button({ variant = 'primary', type = 'button', className, ...rest }: ButtonProps) {
  return <button type={type} className={classes('button', `button--${variant}`, className)} {...rest} />;
}

/** Leads to another screen, and looks like a button. */
export function ButtonLink({
  variant = 'primary',
  className,
  ...rest
}: ComponentProps<typeof Link> & { variant?: ButtonVariant }) {
  return <Link className={classes('button', `button--${variant}`, className)} {...rest} />;
}
