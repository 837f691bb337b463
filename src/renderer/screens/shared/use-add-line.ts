import { type ChangeEvent, type FormEvent, useRef, useState } from 'react';

/**
 * A form of one input, where Enter adds what was typed and the next line can follow at once. `add` gives nothing when
 * it failed, as useAction does; the text comes back then.
 */
export function useAddLine(add: (text: string) => Promise<unknown>) {
  const [text, setText] = useState('');
  const lines = useRef<Promise<void>>(Promise.resolve());

  function onSubmit(event: FormEvent): void {
    event.preventDefault();
    if (!text.trim()) return;
    setText('');
    // One after the other, so that the lines keep their order.
    lines.current = lines.current.then(async () => {
      const added = await add(text);
      if (added === undefined) setText((typed) => [text, typed].filter(Boolean).join(' '));
    });
  }

  const onChange = ({ target }: ChangeEvent<HTMLInputElement>) => setText(target.value);
  return { form: { onSubmit }, input: { value: text, onChange } };
}
