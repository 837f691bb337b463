import { MAX_SECRET_LENGTH } from '@qor/core/limits';
import type { ComponentProps } from 'react';
import { Field } from './field';
import { TextInput } from './inputs';

interface PasswordFieldProps extends Omit<ComponentProps<'input'>, 'type'> {
  label: string;
}

export function PasswordField({ label, ...input }: PasswordFieldProps) {
  return (
    <Field label={label}>
      <TextInput type="password" maxLength={MAX_SECRET_LENGTH} {...input} />
    </Field>
  );
}
