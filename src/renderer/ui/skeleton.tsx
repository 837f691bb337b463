import type { ComponentProps } from 'react';
import './display.css';
import { classes } from './classes';

interface SkeletonProps extends ComponentProps<'div'> {
  /** For content that is asked for only once it is scrolled to: a pulse out of sight would cost power all day. */
  isStill?: boolean;
}

/** Stands where content is on its way; the caller's style or class gives it another size. */
export function Skeleton({ isStill = false, className, ...rest }: SkeletonProps) {
  return (
    <div
      className={classes('skeleton', isStill && 'skeleton--still', className)}
      aria-hidden="true"
      {...rest}
    />
  );
}
