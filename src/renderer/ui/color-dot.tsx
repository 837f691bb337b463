/*
 * Fills an empty span with the given colour and hides it from screen readers, so text beside it
 * must carry the meaning.
 */
import { type Color, colorVar } from '@qor/core/colors';
import './display.css';
import { classes } from './classes';

export function ColorDot({ color, className }: { color?: Color | null; className?: string }) {
  return (
    <span
      className={classes('color-dot', className)}
      style={{ backgroundColor: colorVar(color) }}
      aria-hidden="true"
    />
  );
}
