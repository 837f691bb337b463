import type { Settings } from '@qor/core/settings';
import { useLayoutEffect } from 'react';
import './use-theme.css';

/** Colours the window. Without a choice of the user's it follows the system, also while it is open. */
export function useTheme(theme: Settings['theme'] = 'system'): void {
  useLayoutEffect(() => {
    const darkSystem = matchMedia('(prefers-color-scheme: dark)');
    function apply(): void {
      const isDark = theme === 'system' ? darkSystem.matches : theme === 'dark';
      document.documentElement.dataset.theme = isDark ? 'dark' : 'light';
    }
    apply();
    darkSystem.addEventListener('change', apply);
    return () => darkSystem.removeEventListener('change', apply);
  }, [theme]);
}
