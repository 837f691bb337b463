import type { MouseEvent } from 'react';

/** For controls that do something else once they were clicked, as `onClickCapture`: a double click means one. */
export function dropRepeatedClick(event: MouseEvent): void {
  if (event.detail < 2) return;
  event.preventDefault();
  event.stopPropagation();
}
