import { MAX_SECRET_LENGTH } from '@qor/core/limits';
import { type ComponentProps, type RefObject, useEffect, useRef } from 'react';
import { Field } from './field';
import { TextInput } from './inputs';

/**
 * For the input that an error is about: nobody can correct dots, so whoever types again replaces them. What can be read
 * stays as it is.
 */
export function useRetyping(error: Error | null): RefObject<HTMLInputElement | null> {
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (error && input.current?.type === 'password') input.current.select();
  }, [error]);
  return input;
}

interface PasswordFieldProps extends Omit<ComponentProps<'input'>, 'type' | 'ref'> {
  label: string;
  /** Why this password was refused. */
  error?: Error | null;
}

export function PasswordField({ label, error = null, ...input }: PasswordFieldProps) {
  const ref = useRetyping(error);
  return (
    <Field label={label}>
      <TextInput ref={ref} type="password" maxLength={MAX_SECRET_LENGTH} {...input} />
    </Field>
  );
}
