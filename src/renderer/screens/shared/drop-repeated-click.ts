import type { MouseEvent } from 'react';

/**
 * For what is gone or moves away after a click, as `onClickCapture`: the second click of a double click would do
 * something else to whatever has taken its place.
 */
export function dropRepeatedClick(event: MouseEvent): void {
  if (event.detail < 2) return;
  event.preventDefault();
  event.stopPropagation();
}
