/*
 * Turns the text typed into a field into a new option of a classification and reports the outcome
 * through onDone. Enter and leaving the field both end in the blur handler, which calls commit;
 * Escape calls onDone without an id. The isDone ref keeps these paths from ending the input twice.
 */
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { type KeyboardEvent, useRef } from 'react';
import type { ClassificationRecord } from '../../../shared/records/workspaces';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { TextInput } from '../../ui/text-input';
import { newOptionColor } from './new-option-color';

interface NewOptionInputProps {
  classification: ClassificationRecord;
  /** Without an id no option was made. */
  onDone(optionId?: string): void;
}

/** Makes an option of the text that it is left with; Escape makes none. */
export function NewOptionInput({ classification, onDone }: NewOptionInputProps) {
  const run = useAction();
  // A ref rather than state, so that a blur in the same event already sees the new value.
  const isDone = useRef(false);

  async function commit(text: string): Promise<void> {
    if (isDone.current) return;
    // Set before the request, or a second blur while it runs would create the option again.
    isDone.current = true;
    if (!text.trim()) return onDone();
    const option = await run(() =>
      ipcClient.classificationOptions.create({
        classificationId: classification.id,
        name: text,
        color: newOptionColor(classification.options),
      }),
    );
    // Without a returned option the input stays and is unlocked, so the next blur tries again.
    if (option) onDone(option.id);
    else isDone.current = false;
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    // Enter or Escape may belong to an input method that is still composing a character.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') {
      event.preventDefault();
      // Blurring is what commits; calling commit here too would be redundant.
      event.currentTarget.blur();
    } else if (event.key === 'Escape') {
      event.preventDefault();
      event.stopPropagation();
      // Must come before blur(), which runs commit at once and would otherwise save the abandoned
      // text.
      isDone.current = true;
      event.currentTarget.blur();
      onDone();
    }
  }

  return (
    <TextInput
      autoFocus
      maxLength={MAX_NAME_LENGTH}
      placeholder={uiTexts.classification.newOption}
      aria-label={uiTexts.classification.addOption(classification.name)}
      onKeyDown={onKeyDown}
      onBlur={({ target }) => commit(target.value)}
    />
  );
}
