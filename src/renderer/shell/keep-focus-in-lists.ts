/**
 * A row that is deleted takes the keyboard's focus with it, and whoever works by keys or by ear loses their place.
 * Its neighbour gets the focus instead: the row itself and none of its buttons, so that a key that is still held down
 * deletes nothing more.
 */

/** The row next to one that went, alone or as the last of its group; for the last of all, what held it. */
function neighbourOf(row: Element, removal: MutationRecord): HTMLElement | null {
  const gone = [...removal.removedNodes].find((node) => node.contains(row));
  if (!(gone instanceof Element)) return null;
  const alike = [removal.nextSibling, removal.previousSibling].filter(
    (node): node is HTMLElement => node?.nodeName === gone.nodeName && node.isConnected,
  );
  if (gone === row) return alike[0] ?? (removal.target as HTMLElement);
  if (gone === row.parentElement) return removal.target as HTMLElement;
  return alike.find(({ className }) => className === gone.className)?.querySelector(row.nodeName) ?? null;
}

function focusRow(row: HTMLElement): void {
  if (!row.hasAttribute('tabindex')) row.tabIndex = -1;
  row.focus({ preventScroll: true });
}

export function keepFocusInLists(signal?: AbortSignal): void {
  let row: Element | null = null;

  const observer = new MutationObserver((removals) => {
    const lost = row;
    if (!lost || lost.isConnected) return;
    watch(null);
    if (document.activeElement !== document.body) return;
    const neighbour = removals.map((removal) => neighbourOf(lost, removal)).find(Boolean);
    if (neighbour) focusRow(neighbour);
  });

  /** Only the boxes around the row are watched, so that drawing anything else costs nothing. */
  function watch(next: Element | null): void {
    row = next;
    observer.disconnect();
    for (let box = row?.parentElement; box; box = box.parentElement)
      observer.observe(box, { childList: true });
  }

  document.addEventListener('focusin', ({ target }) => watch((target as Element).closest('tr, li')), {
    signal,
  });
}
