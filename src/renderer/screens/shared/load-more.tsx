import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import './lists.css';

/** A long list, shown a page at a time. The pages stay open when the list changes. */
export function useShowMore<Item>(items: readonly Item[], pageSize: number) {
  const [count, setCount] = useState(pageSize);
  return {
    shown: items.slice(0, count),
    hasMore: items.length > count,
    more: () => setCount((before) => before + pageSize),
  };
}

const MARGIN = '120px';
/** Counted from the window's edge, and from the edge of any area that scrolls inside it. */
const NEAR = { rootMargin: MARGIN, scrollMargin: MARGIN };

const rowsOf = (screen: HTMLElement) => screen.querySelectorAll<HTMLElement>('li, tr');

/**
 * Ends a list that loads more only when asked. It goes when the last rows come, and would take the focus to the top of
 * the page: the first of these rows gets it.
 */
export function MoreRowsButton({ onMore }: { onMore(): void }) {
  const button = useRef<HTMLButtonElement>(null);
  const known = useRef(0);

  useLayoutEffect(() => {
    const own = button.current!;
    const screen = own.parentElement!;
    function focusFirstNewRow(): void {
      const row = rowsOf(screen)[known.current];
      if (!row) return;
      row.tabIndex = -1;
      row.focus();
    }
    return () => {
      if (document.activeElement === own) queueMicrotask(focusFirstNewRow);
    };
  }, []);

  function ask(): void {
    known.current = rowsOf(button.current!.parentElement!).length;
    onMore();
  }
  return (
    <Button ref={button} variant="secondary" className="list-screen__more" onClick={ask}>
      {uiTexts.common.loadMore}
    </Button>
  );
}

/** Ends a list that shows a page at a time. It asks for more by itself for as long as it is in view. */
export function LoadMoreButton({ onMore }: { onMore(): void }) {
  const button = useRef<HTMLButtonElement>(null);

  // A new observer reports at once whether the button is in view: so each drawing asks again.
  useEffect(() => {
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) onMore();
    }, NEAR);
    observer.observe(button.current!);
    return () => observer.disconnect();
  });

  return (
    <button ref={button} type="button" className="load-more-button" onClick={() => onMore()}>
      {uiTexts.common.loadMore}
    </button>
  );
}
