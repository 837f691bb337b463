/*
 * A form that adds an item with a name and a colour. The name lives in useAddLine and the colour
 * here, and both meet in the callback that calls onAdd.
 */
import type { Color } from '@qor/core/colors';
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { type ReactNode, useState } from 'react';
import './add-named-item-form.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { ColorPicker } from '../../../ui/color-picker';
import { TextInput } from '../../../ui/inputs';
import { useAddLine } from '../../shared/use-add-line';

interface AddNamedItemFormProps {
  label: string;
  placeholder?: string;
  /** Gives nothing when it failed, as useAction does. */
  onAdd(item: { name: string; color: Color }): Promise<unknown>;
  /** A further choice that the new item needs. */
  children?: ReactNode;
}

/**
 * The form does not read what the children hold: a caller that passes a further field keeps its
 * value and adds it in onAdd.
 */
export function AddNamedItemForm({ label, placeholder = label, onAdd, children }: AddNamedItemFormProps) {
  // Nothing here resets the colour after adding, so the next item starts with the one chosen last.
  const [color, setColor] = useState<Color>('slate');
  const { form, input } = useAddLine((name) => onAdd({ name, color }));
  return (
    <form className="add-named-item" {...form}>
      <div className="add-named-item__fields">
        <TextInput aria-label={label} placeholder={placeholder} maxLength={MAX_NAME_LENGTH} {...input} />
        {children}
      </div>
      <ColorPicker value={color} onChange={setColor} />
      <Button type="submit" variant="secondary" disabled={!input.value.trim()}>
        {uiTexts.common.add}
      </Button>
    </form>
  );
}
