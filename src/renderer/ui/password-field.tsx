import type { ComponentProps } from 'react';
import { Field } from './field';
import { TextInput } from './text-input';

const MAX_PASSWORD_LENGTH = 256;

interface PasswordFieldProps extends Omit<ComponentProps<'input'>, 'type'> {
  label: string;
}

export function PasswordField({ label, ...input }: PasswordFieldProps) {
  return (
    <Field label={label}>
      <TextInput type="password" maxLength={MAX_PASSWORD_LENGTH} {...input} />
    </Field>
  );
}
