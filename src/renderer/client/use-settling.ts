import { useEffect } from 'react';
import { SETTLE_EVENT } from '../../shared/settling';
import { useLatest } from './use-latest';

/**
 * For work that the main process doesn't have yet and that no blur would send: `send` runs before the screen locks or
 * the program ends, both of which wait for it, and when the window closes, which waits for nobody.
 */
export function useSettling(send: () => unknown): void {
  const latestSend = useLatest(send);
  useEffect(() => {
    const onSettle = (event: Event) => (event as CustomEvent<unknown[]>).detail.push(latestSend.current());
    const onPageHide = () => latestSend.current();
    window.addEventListener(SETTLE_EVENT, onSettle);
    window.addEventListener('pagehide', onPageHide);
    return () => {
      window.removeEventListener(SETTLE_EVENT, onSettle);
      window.removeEventListener('pagehide', onPageHide);
    };
  }, [latestSend]);
}
