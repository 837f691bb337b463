/*
 * Renders a native input in the shared style, keeping the caller's classes.
 */
import type { ComponentProps } from 'react';
import './input.css';
import { classes } from './classes';

export function TextInput({ className, ...rest }: ComponentProps<'input'>) {
  return <input className={classes('input', className)} {...rest} />;
}
