import { type RefObject, useEffect, useRef, useState } from 'react';

const MARGIN = '200px';
/** Counted from the window's edge, and from the edge of any area that scrolls inside it. */
const NEAR = { rootMargin: MARGIN, scrollMargin: MARGIN };

/** Whether an element has ever come near the visible area: what it holds is worth loading from then on. */
export function useInView<Target extends Element = HTMLDivElement>(): [
  ref: RefObject<Target | null>,
  wasInView: boolean,
] {
  const ref = useRef<Target>(null);
  const [wasInView, setWasInView] = useState(false);

  useEffect(() => {
    if (wasInView) return;
    const observer = new IntersectionObserver((entries) => {
      if (entries.some(({ isIntersecting }) => isIntersecting)) setWasInView(true);
    }, NEAR);
    observer.observe(ref.current!);
    return () => observer.disconnect();
  }, [wasInView]);

  return [ref, wasInView];
}
