import { COLORS, type Color } from '@qor/core/colors';
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { ClassificationRecord } from '../../../shared/records/workspaces';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { useLatest } from '../../client/use-latest';
import { uiTexts } from '../../texts/ui-texts';
import { Field } from '../../ui/field';
import { TextInput } from '../../ui/inputs';
import { SavedSelect } from '../../ui/saved-select';
import './classification-fields.css';

const [, ...OPTION_COLORS] = COLORS;

/** Options take the colours in turn; the grey one is left to what has no meaning of its own. */
function newOptionColor(options: readonly unknown[]): Color {
  return OPTION_COLORS[options.length % OPTION_COLORS.length]!;
}

/**
 * What makes the options that are typed by now; false when one was refused. A form calls all of them before it is sent:
 * the press on its button may be what leaves the input.
 */
export type UnmadeOptions = Set<() => Promise<boolean>>;

interface NewOptionInputProps {
  classification: ClassificationRecord;
  unmade?: UnmadeOptions;
  /** Without an id no option was made. */
  onDone(optionId?: string): void;
}

/** Makes an option of the text that it is left with; Escape makes none. */
function NewOptionInput({ classification, unmade, onDone }: NewOptionInputProps) {
  const run = useAction();
  const input = useRef<HTMLInputElement>(null);
  const making = useRef<Promise<boolean> | null>(null);

  async function make(text: string): Promise<boolean> {
    if (!text.trim()) {
      onDone();
      return true;
    }
    const option = await run(() =>
      ipcClient.classificationOptions.create({
        classificationId: classification.id,
        name: text,
        color: newOptionColor(classification.options),
      }),
    );
    if (option) onDone(option.id);
    else making.current = null;
    return option !== undefined;
  }

  function commit(): Promise<boolean> {
    making.current ??= make(input.current!.value);
    return making.current;
  }
  const latestCommit = useLatest(commit);

  useEffect(() => {
    const finish = () => latestCommit.current();
    unmade?.add(finish);
    return () => void unmade?.delete(finish);
  }, [unmade, latestCommit]);

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') {
      event.preventDefault();
      event.currentTarget.blur();
    } else if (event.key === 'Escape') {
      event.preventDefault();
      event.stopPropagation();
      making.current = Promise.resolve(true);
      event.currentTarget.blur();
      onDone();
    }
  }

  return (
    <TextInput
      ref={input}
      autoFocus
      maxLength={MAX_NAME_LENGTH}
      placeholder={uiTexts.classification.newOption}
      aria-label={uiTexts.classification.addOption(classification.name)}
      onKeyDown={onKeyDown}
      onBlur={commit}
    />
  );
}

/** Never an id: those are longer. */
const NEW_OPTION_CHOICE = 'new';

interface ClassificationSelectProps {
  classification: ClassificationRecord;
  value: string | null;
  unmade?: UnmadeOptions;
  onChange(optionId: string | null): unknown;
}

/** One option of a classification, which can be made on the spot. */
function ClassificationSelect({ classification, value, unmade, onChange }: ClassificationSelectProps) {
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
        <NewOptionInput classification={classification} unmade={unmade} onDone={finish} />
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

interface ClassificationFieldsProps {
  classifications: readonly ClassificationRecord[];
  /** The chosen option of each classification, by the classification's id. */
  values: Readonly<Record<string, string | null | undefined>>;
  /** For a form that is sent as a whole. */
  unmade?: UnmadeOptions;
  onChange(classificationId: string, optionId: string | null): unknown;
}

export function ClassificationFields({
  classifications,
  values,
  unmade,
  onChange,
}: ClassificationFieldsProps) {
  if (classifications.length === 0) return null;
  return (
    <div className="classification-fields">
      {classifications.map((classification) => (
        <ClassificationSelect
          key={classification.id}
          classification={classification}
          value={values[classification.id] ?? null}
          unmade={unmade}
          onChange={(optionId) => onChange(classification.id, optionId)}
        />
      ))}
    </div>
  );
}
