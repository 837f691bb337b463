import { MAX_PLACE_LENGTH } from '@qor/core/template-fields';
import type { ComponentProps } from 'react';
import { TextInput } from '../../ui/inputs';

interface PlaceInputProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  onChange(place: string): void;
}

/** For a place such as "H15". A letter that changed while an input method composes it would come twice. */
export function PlaceInput({ onChange, ...rest }: PlaceInputProps) {
  return (
    <TextInput
      maxLength={MAX_PLACE_LENGTH}
      spellCheck={false}
      {...rest}
      onChange={({ target, nativeEvent }) =>
        onChange((nativeEvent as InputEvent).isComposing ? target.value : target.value.toUpperCase())
      }
      onCompositionEnd={({ currentTarget }) => onChange(currentTarget.value.toUpperCase())}
    />
  );
}
