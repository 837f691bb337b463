import { type ChangeEvent, type ComponentProps, useLayoutEffect, useRef, useState } from 'react';
import './controls.css';
import { useLatest } from '../client/use-latest';
import { useSentValue } from '../client/use-sent-value';
import { classes } from './classes';

export const COMMIT_DELAY_MS = 700;

type OwnProps = 'as' | 'value' | 'required' | 'onChange' | 'onFocus' | 'onBlur' | 'onCompositionEnd';

interface Shared {
  /** The saved text. */
  value: string;
  /** Saves a text as it was typed. A promise gives nothing when the text was refused, as useAction does. */
  onCommit(text: string): unknown;
  /** Never commits an empty text. */
  required?: boolean;
}

type CommitInputProps = Shared &
  (
    | ({ as?: 'input' } & Omit<ComponentProps<'input'>, OwnProps>)
    | ({ as: 'textarea' } & Omit<ComponentProps<'textarea'>, OwnProps>)
  );

interface Editing {
  draft: string;
  saved: string;
}

/**
 * An input that saves by itself: after a pause, when it is left and when it disappears. While it has the focus it
 * shows what the user types, whatever a reload brings.
 */
export function CommitInput({
  as = 'input',
  value: saved,
  onCommit,
  required = false,
  className,
  ...rest
}: CommitInputProps) {
  const [value, keep] = useSentValue(saved);
  const [draft, setDraft] = useState<string | null>(null);
  const editing = useRef<Editing | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  function commit(): void {
    clearTimeout(timer.current);
    const edit = editing.current;
    if (!edit || edit.draft === edit.saved) return;
    if (required && !edit.draft.trim()) return;
    edit.saved = edit.draft;
    void keep(edit.draft, onCommit(edit.draft));
  }
  const latestCommit = useLatest(commit);

  // The text of an input that disappears under the user's hands is saved too.
  useLayoutEffect(() => () => latestCommit.current(), [latestCommit]);

  function commitSoon(): void {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => latestCommit.current(), COMMIT_DELAY_MS);
  }

  const Element = as as 'input';
  return (
    <Element
      className={classes('input', className)}
      {...(rest as ComponentProps<'input'>)}
      value={draft ?? value}
      onFocus={() => {
        editing.current = { draft: value, saved: value };
        setDraft(value);
      }}
      onChange={(event: ChangeEvent<HTMLInputElement>) => {
        const text = event.target.value;
        editing.current = { draft: text, saved: editing.current?.saved ?? value };
        setDraft(text);
        clearTimeout(timer.current);
        // A letter that an input method is still composing is not final: its end starts the pause.
        if (!(event.nativeEvent as InputEvent).isComposing) commitSoon();
      }}
      onCompositionEnd={commitSoon}
      onBlur={() => {
        commit();
        editing.current = null;
        setDraft(null);
      }}
    />
  );
}
