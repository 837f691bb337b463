import { type ChangeEvent, type FormEvent, type KeyboardEvent, useEffect, useRef } from 'react';
import { useDraft } from '../../client/use-draft';
import { isLocked } from '../../client/use-kept-state';
import { useLatest } from '../../client/use-latest';

/**
 * A form of one input, where Enter adds what was typed and the next line can follow at once. What is left in it is
 * added when its screen is left, as fields save themselves then; a locked screen only covers it, and Escape, which closes
 * the dialog around it, gives it up. `name` tells it from every other such form. `add` gives nothing when it failed, as
 * useAction does; the text comes back then.
 */
export function useAddLine(add: (text: string) => Promise<unknown>, name: string) {
  const { fields, change, latest, drop } = useDraft(`line ${name}`, ['text'], () => ({ text: '' }));
  const lines = useRef<Promise<void>>(Promise.resolve());

  function send(): Promise<void> {
    const { text } = latest();
    if (!text.trim()) return lines.current;
    drop();
    // One after the other, so that the lines keep their order.
    lines.current = lines.current.then(async () => {
      const added = await add(text);
      if (added === undefined) change({ text: [text, latest().text].filter(Boolean).join(' ') });
    });
    return lines.current;
  }

  const latestSend = useLatest(send);
  useEffect(
    () => () => {
      if (!isLocked()) latestSend.current();
    },
    [latestSend],
  );

  const onSubmit = (event: FormEvent) => {
    event.preventDefault();
    send();
  };
  const onChange = ({ target }: ChangeEvent<HTMLInputElement>) => change({ text: target.value });
  const onKeyDown = ({ key, nativeEvent, currentTarget }: KeyboardEvent<HTMLInputElement>) => {
    if (key === 'Escape' && !nativeEvent.isComposing && currentTarget.closest('dialog')) drop();
  };
  return { form: { onSubmit }, input: { value: fields.text, onChange, onKeyDown }, send };
}
