import { type FormEvent, useState } from 'react';

/**
 * Sends a form's named fields as texts. Once the action has succeeded the form stays busy: what it opens takes its
 * place.
 */
export function useFormSubmit<Name extends string>(
  action: (fields: Readonly<Record<Name, string>>) => Promise<unknown>,
) {
  const [error, setError] = useState<Error | null>(null);
  const [isBusy, setIsBusy] = useState(false);

  async function submit(event: FormEvent<HTMLFormElement>): Promise<void> {
    event.preventDefault();
    const fields = Object.fromEntries(new FormData(event.currentTarget)) as Record<Name, string>;
    setIsBusy(true);
    setError(null);
    try {
      await action(fields);
    } catch (failure) {
      setError(failure as Error);
      setIsBusy(false);
    }
  }

  return { error, isBusy, submit };
}
