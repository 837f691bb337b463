import { useState } from 'react';
import type { ClassificationRecord } from '../../../shared/records/workspaces';
import { uiTexts } from '../../texts/ui-texts';
import { Field } from '../../ui/field';
import { SavedSelect } from '../../ui/saved-select';
import { NewOptionInput } from './new-option-input';

/** Never an id: those are longer. */
const NEW_OPTION_CHOICE = 'new';

interface ClassificationSelectProps {
  classification: ClassificationRecord;
  value: string | null;
  onChange(optionId: string | null): unknown;
}

/** One option of a classification, which can be made on the spot. */
export function ClassificationSelect({ classification, value, onChange }: ClassificationSelectProps) {
  const [isCreating, setIsCreating] = useState(false);
  const [takesFocus, setTakesFocus] = useState(false);

  function choose(choice: string): unknown {
    if (choice === NEW_OPTION_CHOICE) return setIsCreating(true);
    return onChange(choice || null);
  }

  function finish(optionId?: string): void {
    // Whoever left the input by a key goes on from here; whoever went to another control stays there.
    setTakesFocus(document.activeElement === document.body);
    setIsCreating(false);
    if (optionId) onChange(optionId);
  }

  return (
    <Field label={classification.name}>
      {isCreating ? (
        <NewOptionInput classification={classification} onDone={finish} />
      ) : (
        <SavedSelect value={value ?? ''} autoFocus={takesFocus} onChange={choose}>
          <option value="">{uiTexts.common.none}</option>
          {classification.options.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
          <option value={NEW_OPTION_CHOICE}>{uiTexts.classification.createOption}</option>
        </SavedSelect>
      )}
    </Field>
  );
}
