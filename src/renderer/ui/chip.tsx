/*
 * Wraps its children in a span, led by a colour dot when a colour is given; other span props go
 * straight onto the element.
 */
import type { Color } from '@qor/core/colors';
import type { ComponentProps } from 'react';
import './display.css';
import { classes } from './classes';
import { ColorDot } from './color-dot';

interface ChipProps extends Omit<ComponentProps<'span'>, 'color'> {
  color?: Color | null;
}

export function Chip({ color, className, children, ...rest }: ChipProps) {
  return (
    <span className={classes('chip', className)} {...rest}>
      {color && <ColorDot color={color} />}
      {children}
    </span>
  );
}
