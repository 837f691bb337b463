import type { ComponentProps } from 'react';
import './display.css';
import { classes } from './classes';

/** Stands where content is on its way; the caller's style or class gives it another size. */
export function Skeleton({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={classes('skeleton', className)} aria-hidden="true" {...rest} />;
}
