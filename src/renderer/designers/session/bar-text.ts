import {
  type ChangeEvent,
  type FocusEvent,
  type FormEvent,
  type KeyboardEvent,
  useEffect,
  useRef,
  useState,
} from 'react';
import { useLatest } from '../../client/use-latest';
import { useSettling } from '../../client/use-settling';
import type { DesignControls } from './design-session';
import { useUnsentText } from './edit-session';

export interface BarTextProps {
  /** Which cell or paragraph the bar is for. */
  place: string | number;
  content: string;
  holdUnsaved: DesignControls['holdUnsaved'];
  /** `isCorrection`: something of `content` was kept. */
  onWrite(text: string, isCorrection: boolean): void;
}

/** Whether an input left nothing of the text that was there before. */
export function isRetyped({ target, nativeEvent }: ChangeEvent<HTMLTextAreaElement>): boolean {
  return target.value === ((nativeEvent as InputEvent).data ?? '');
}

/**
 * Whether Ctrl+Z has taken back all that was typed over a cell or paragraph, which then has its content again. Pressed on
 * a button that has just taken the focus, it also changes an editor that is closed, and may give that the focus back.
 */
export const isTypingUndone = (
  { currentTarget, nativeEvent }: FormEvent<HTMLTextAreaElement>,
  isOpen: boolean,
) => /^history/.test((nativeEvent as InputEvent).inputType) && (!isOpen || currentTarget.value === '');

/**
 * The text in a bar above the file. What was changed in it is written once: on request, else when the focus leaves the
 * bar, and at the latest when the bar or the page goes. `barProps` go on the element around all that belongs to the bar.
 */
export function useBarText({ place, content, holdUnsaved, onWrite }: BarTextProps) {
  const unchanged = { place, content, text: content, sent: content, isCorrection: true };
  const [typed, setTyped] = useState(unchanged);
  const isUnsent = typed.text !== typed.sent;
  if (typed.place !== place || typed.content !== content) {
    // The answer to an edit brings new content, which must not replace what was typed since.
    setTyped(isUnsent && typed.place === place ? { ...typed, content, sent: content } : unchanged);
  }

  // Writing moves the focus away before the new state is rendered, and "blur" must not write the same text again.
  const written = useRef<typeof typed>(undefined);
  function write(): void {
    written.current = typed;
    setTyped({ ...typed, sent: typed.text });
    onWrite(typed.text, typed.isCorrection);
  }
  function writeUnsent(): void {
    if (isUnsent && written.current !== typed) write();
  }
  const latestWriteUnsent = useLatest(writeUnsent);
  useEffect(() => () => latestWriteUnsent.current(), [latestWriteUnsent]);
  useSettling(writeUnsent);
  useUnsentText(holdUnsaved, isUnsent);

  const barProps = {
    onBlur({ currentTarget, relatedTarget }: FocusEvent): void {
      // When the user turns to another window, the focus stays where it is.
      const isInside = [relatedTarget, document.activeElement].some((element) =>
        currentTarget.contains(element),
      );
      if (!isInside) writeUnsent();
    },
    onKeyDown(event: KeyboardEvent): void {
      if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
      // Escape also closes the dialog around the designer.
      event.preventDefault();
      setTyped(unchanged);
    },
  };
  return {
    text: typed.text,
    setText: (text: string) => setTyped({ ...typed, text }),
    onChange(event: ChangeEvent<HTMLTextAreaElement>): void {
      // Ctrl+Z on a button that has just taken the focus also changes the text, which then no blur would write.
      if (event.target !== document.activeElement) return;
      const isCorrection = typed.isCorrection && !isRetyped(event);
      setTyped({ ...typed, text: event.target.value, isCorrection });
    },
    write,
    barProps,
  };
}
