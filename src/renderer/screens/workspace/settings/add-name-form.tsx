/*
 * A one-line form that adds something by its name. useAddLine supplies the props of the form and
 * the input and calls onAdd.
 */
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import type { ReactNode } from 'react';
import './add-name-form.css';
import { Button } from '../../../ui/button';
import { TextInput } from '../../../ui/inputs';
import { useAddLine } from '../../shared/use-add-line';

interface AddNameFormProps {
  label: string;
  /** Gives nothing when it failed, as useAction does. */
  onAdd(name: string): Promise<unknown>;
  /** What the button shows. */
  children: ReactNode;
}

export function AddNameForm({ label, onAdd, children }: AddNameFormProps) {
  // The button stays disabled while the input holds only spaces. As it is the form's submit
  // button, Enter does not submit then either.
  const { form, input } = useAddLine(onAdd);
  return (
    <form className="add-name-form" {...form}>
      <TextInput aria-label={label} placeholder={label} maxLength={MAX_NAME_LENGTH} {...input} />
      <Button type="submit" variant="secondary" disabled={!input.value.trim()}>
        {children}
      </Button>
    </form>
  );
}
