/*
 * Shows a recovery key as plain text with a button that copies it, and lets Ctrl+P through to the
 * browser for as long as it is mounted.
 */
import { useEffect } from 'react';
import './gate.css';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { useCopy } from '../../ui/use-copy';

/** The window refuses the browser's shortcuts, and so its print, once an event has come up to it. */
function allowPrint(event: KeyboardEvent): void {
  if (event.ctrlKey && event.key.toLowerCase() === 'p') event.stopPropagation();
}

export function RecoveryKeyBox({ value }: { value: string }) {
  const { isCopied, copy } = useCopy(value);
  useEffect(() => {
    // A bubbling key reaches document just before window, so stopping it here keeps it from the
    // window's refuseKey, which would otherwise cancel the print.
    document.addEventListener('keydown', allowPrint);
    return () => document.removeEventListener('keydown', allowPrint);
  }, []);
  return (
    <div className="recovery-key-box">
      <p className="recovery-key-box__key">{value}</p>
      <Button variant="secondary" onClick={copy}>
        <Icon name={isCopied ? 'check' : 'copy'} />
        {isCopied ? uiTexts.common.copied : uiTexts.common.copy}
      </Button>
    </div>
  );
}
