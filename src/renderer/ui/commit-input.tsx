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
  field: HTMLInputElement;
  draft: string;
  saved: string;
}

/** What is stored of a text may have lost spaces, which the user is perhaps about to go on from. */
const isSameText = (one: string, other: string) => one.replace(/\s/g, '') === other.replace(/\s/g, '');

/** Where the caret goes when another text takes the place of the one it stands in: it keeps its neighbours. */
function movedCaret(caret: number, before: string, after: string): number {
  const isPushed = !after.startsWith(before.slice(0, caret)) && after.endsWith(before.slice(caret));
  return isPushed ? after.length - before.length + caret : caret;
}

/**
 * An input that saves by itself: after a pause, when it is left and when it disappears. What a reload brings is shown
 * also while it has the focus, but never in place of typing that isn't saved yet.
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
    const { draft: text, saved: before } = edit;
    edit.saved = text;
    const answer = onCommit(text);
    void keep(text, answer);
    if (as === 'textarea' && answer instanceof Promise) {
      void answer.then((result) => result === undefined && holdRefused(edit, text, before));
    }
  }

  /** Only a failure refuses a long text, such as a full disk: it stays, and is sent again when the field is left. */
  function holdRefused(edit: Editing, text: string, before: string): void {
    const { current } = editing;
    if (!current) setDraft(text);
    editing.current = current ?? edit;
    if (editing.current.saved === text) editing.current.saved = before;
  }
  const latestCommit = useLatest(commit);

  // The text of an input that disappears under the user's hands is saved too.
  useLayoutEffect(() => () => latestCommit.current(), [latestCommit]);

  function showArrived(): void {
    const edit = editing.current;
    if (!edit || edit.draft !== edit.saved || isSameText(value, edit.draft)) return;
    const { field, draft: before } = edit;
    const { selectionStart: caret } = field;
    editing.current = { field, draft: value, saved: value };
    setDraft(value);
    // A field for numbers has no caret to ask for. The others have the new text by then.
    if (caret !== null) {
      const moved = movedCaret(caret, before, value);
      queueMicrotask(() => field.setSelectionRange(moved, moved));
    }
  }
  const latestArrived = useLatest(showArrived);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a record that changed brings another text
  useLayoutEffect(() => latestArrived.current(), [saved, latestArrived]);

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
      onFocus={({ currentTarget: field }) => {
        if (editing.current) return;
        editing.current = { field, draft: value, saved: value };
        setDraft(value);
      }}
      onChange={(event: ChangeEvent<HTMLInputElement>) => {
        const { target: field } = event;
        const text = field.value;
        editing.current = { field, draft: text, saved: editing.current?.saved ?? value };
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
