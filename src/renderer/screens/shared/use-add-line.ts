import { type ChangeEvent, type FormEvent, useRef, useState } from 'react';

/**
 * A form of one input, where Enter adds what was typed and the next one can follow at once. `add` gives nothing when
 * it failed, as useAction does; the text stays then.
 */
export function useAddLine(add: (text: string) => Promise<unknown>) {
  const [text, setText] = useState('');
  const isAdding = useRef(false);

  async function onSubmit(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (!text.trim() || isAdding.current) return;
    isAdding.current = true;
    const added = await add(text);
    isAdding.current = false;
    // What was typed in the meantime begins the next one.
    if (added !== undefined) setText((now) => (now.startsWith(text) ? now.slice(text.length) : now));
  }

  const onChange = ({ target }: ChangeEvent<HTMLInputElement>) => setText(target.value);
  return { form: { onSubmit }, input: { value: text, onChange } };
}
