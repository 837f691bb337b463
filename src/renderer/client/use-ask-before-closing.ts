import { useEffect } from 'react';

/** The page ends with its window. While a screen holds work that is stored nowhere, the program asks first. */
export function useAskBeforeClosing(hasUnsentWork: boolean): void {
  useEffect(() => {
    if (!hasUnsentWork) return;
    const ask = (event: Event) => event.preventDefault();
    window.addEventListener('beforeunload', ask);
    return () => window.removeEventListener('beforeunload', ask);
  }, [hasUnsentWork]);
}
