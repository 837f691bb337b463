import { useState } from 'react';
import { useAction } from '../client/use-action';

/** Puts a text on the clipboard, and remembers that it did. */
export function useCopy(text: string) {
  const run = useAction();
  const [isCopied, setIsCopied] = useState(false);
  const copy = () =>
    run(async () => {
      await navigator.clipboard.writeText(text);
      setIsCopied(true);
    });
  return { isCopied, copy };
}
