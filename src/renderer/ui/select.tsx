/*
 * Renders a native select in the shared input style, keeping the caller's classes.
 */
import type { ComponentProps } from 'react';
import './input.css';
import { classes } from './classes';

export function Select({ className, ...rest }: ComponentProps<'select'>) {
  return <select className={classes('input', className)} {...rest} />;
}
