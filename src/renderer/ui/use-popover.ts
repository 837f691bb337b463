import { type KeyboardEvent, useCallback, useEffect, useRef, useState } from 'react';

/**
 * A menu that closes as soon as the user turns to something else. `ref` and `onKeyDown` go on the element that holds
 * the menu and the button that opens it; the button says with `aria-expanded` whether the menu is open.
 */
export function usePopover<Holder extends HTMLElement = HTMLDivElement>() {
  const [isOpen, setIsOpen] = useState(false);
  const ref = useRef<Holder>(null);
  const close = useCallback(() => setIsOpen(false), []);

  useEffect(() => {
    if (!isOpen) return;
    function closeFromOutside({ target }: Event): void {
      if (!ref.current?.contains(target as Node)) setIsOpen(false);
    }
    document.addEventListener('mousedown', closeFromOutside, true);
    document.addEventListener('focusin', closeFromOutside, true);
    return () => {
      document.removeEventListener('mousedown', closeFromOutside, true);
      document.removeEventListener('focusin', closeFromOutside, true);
    };
  }, [isOpen]);

  /** Escape closes the menu only, not the dialog around it. */
  function onKeyDown(event: KeyboardEvent): void {
    if (!isOpen || event.key !== 'Escape' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    event.stopPropagation();
    setIsOpen(false);
    ref.current?.querySelector<HTMLElement>('button[aria-expanded]')?.focus();
  }

  return { isOpen, setIsOpen, close, ref, onKeyDown };
}
