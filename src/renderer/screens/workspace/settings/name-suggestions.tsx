import { useState } from 'react';
import './name-suggestions.css';
import { uiTexts } from '../../../texts/ui-texts';

interface NameSuggestionsProps {
  names: readonly string[];
  /** What exists already isn't suggested. */
  existing: readonly { name: string }[];
  /** Gives nothing when it failed, as useAction does. */
  onCreate(name: string): Promise<unknown>;
}

export function NameSuggestions({ names, existing, onCreate }: NameSuggestionsProps) {
  const taken = new Set(existing.map(({ name }) => name.toLowerCase()));
  const left = names.filter((name) => !taken.has(name.toLowerCase()));
  if (left.length === 0) return null;
  return (
    <p className="name-suggestions">
      {uiTexts.classification.suggested}
      {left.map((name) => (
        <NameSuggestion key={name} name={name} onCreate={onCreate} />
      ))}
    </p>
  );
}

/** Stays until what it has created is loaded; a second click must not create it again. */
function NameSuggestion({ name, onCreate }: Pick<NameSuggestionsProps, 'onCreate'> & { name: string }) {
  const [isTaken, setIsTaken] = useState(false);

  async function create(): Promise<void> {
    setIsTaken(true);
    if ((await onCreate(name)) === undefined) setIsTaken(false);
  }

  return (
    <button type="button" className="name-suggestions__name" disabled={isTaken} onClick={create}>
      {name}
    </button>
  );
}
