import { MAX_SEARCH_LENGTH } from '@qor/core/limits';
import type { ComponentProps } from 'react';
import { Icon } from './icon';
import { TextInput } from './inputs';

/** How long a list waits for the next key before it asks for the text. */
export const SEARCH_DELAY_MS = 200;

interface SearchInputProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  /** Its accessible name and its placeholder. */
  label: string;
  value: string;
  onChange(text: string): void;
}

export function SearchInput({ label, onChange, ...rest }: SearchInputProps) {
  return (
    <div className="search-input">
      <Icon name="search" />
      <TextInput
        type="search"
        aria-label={label}
        placeholder={label}
        maxLength={MAX_SEARCH_LENGTH}
        onChange={({ target }) => onChange(target.value)}
        {...rest}
      />
    </div>
  );
}
