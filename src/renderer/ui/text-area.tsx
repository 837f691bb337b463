/*
 * Renders a native textarea in the shared input style, along with the caller's classes.
 */
import type { ComponentProps } from 'react';
import './input.css';
import { classes } from './classes';

export function TextArea({ className, ...rest }: ComponentProps<'textarea'>) {
  return <textarea className={classes('input', className)} {...rest} />;
}
