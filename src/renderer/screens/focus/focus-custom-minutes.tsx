/*
 * Takes a length in whole minutes as text and hands it to the parent as a number when the form is
 * submitted.
 */
import { type FormEvent, useState } from 'react';
import './focus-custom-minutes.css';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Field } from '../../ui/field';
import { TextInput } from '../../ui/text-input';

const MIN_MINUTES = 1;
const MAX_MINUTES = 180;

/** Another length for the next phase only. */
export function FocusCustomMinutes({ onApply }: { onApply(minutes: number): void }) {
  const [text, setText] = useState('');
  const minutes = Number(text);
  // An empty field counts as 0 and so fails the minimum; 1.5 fails the integer check, and 181 is
  // above the maximum.
  const isValid = Number.isInteger(minutes) && minutes >= MIN_MINUTES && minutes <= MAX_MINUTES;

  function submit(event: FormEvent): void {
    event.preventDefault();
    // Not checked again, because a form whose submit button is disabled is not submitted by the
    // Enter key either.
    onApply(minutes);
  }

  return (
    <form className="focus-minutes" onSubmit={submit}>
      <Field label={uiTexts.focus.custom}>
        <TextInput
          type="number"
          min={MIN_MINUTES}
          max={MAX_MINUTES}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </Field>
      <Button type="submit" variant="secondary" disabled={!isValid}>
        {uiTexts.focus.apply}
      </Button>
    </form>
  );
}
