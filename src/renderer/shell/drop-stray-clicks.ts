/** A click on a label is followed by one on the control in it. */
const controlOf = (target: Element) =>
  target.closest('label') ?? target.closest('a, button, summary') ?? target;

/**
 * Many people double-click everything. The second click of a double click does nothing where the first one has
 * brought something else under the pointer: a drawer that opened, or the next row of a list.
 */
export function dropStrayClicks(): void {
  let meant: Element | null = null;

  function onPress(event: MouseEvent): void {
    if (event.detail < 2) meant = controlOf(event.target as Element);
    else drop(event);
  }
  function drop(event: MouseEvent): void {
    if (event.detail < 2 || controlOf(event.target as Element) === meant) return;
    event.preventDefault();
    event.stopPropagation();
  }
  window.addEventListener('mousedown', onPress, true);
  window.addEventListener('click', drop, true);
}
