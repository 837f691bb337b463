/*
 * Holds the building blocks that the settings sections share: a list with editable rows, a trash
 * button that asks first, two forms that add by name, and suggestions that add with one click.
 * None of them calls the backend; they report through callbacks, and the section decides what to
 * send. Adding relies on a promise that gives undefined on failure, so a callback has to pass that
 * result on.
 */
import type { Color } from '@qor/core/colors';
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { type ReactNode, useState } from 'react';
import { uiTexts } from '../../../texts/ui-texts';
import { Button, PlainButton } from '../../../ui/button';
import { ColorPicker } from '../../../ui/color-picker';
import { CommitInput } from '../../../ui/commit-input';
import { ConfirmDialog } from '../../../ui/confirm-dialog';
import { IconButton } from '../../../ui/icon-button';
import { TextInput } from '../../../ui/inputs';
import { dropRepeatedClick } from '../../shared/drop-repeated-click';
import { useAddLine } from '../../shared/use-add-line';
import { useWorkspace } from '../workspace-context';
import './workspace-settings.css';

interface NamedItemListProps {
  rows: ReactNode;
  /** The form that adds a row. */
  children: ReactNode;
}

/**
 * The handler sits on the list and in the capture phase, so one dropRepeatedClick covers the
 * buttons of the rows and runs before their own onClick. The add form lies outside it.
 */
export function NamedItemList({ rows, children }: NamedItemListProps) {
  return (
    <div className="named-items">
      <ul className="named-items__rows" onClickCapture={dropRepeatedClick}>
        {rows}
      </ul>
      {children}
    </div>
  );
}

export interface NamedItem {
  id: string;
  name: string;
  color: Color;
}

interface NamedItemRowProps {
  item: NamedItem;
  /**
   * Called with one field at a time, either { name } or { color }, so that the other one stays out
   * of the update.
   */
  onUpdate(patch: Partial<Pick<NamedItem, 'name' | 'color'>>): unknown;
  /** At the right end. */
  actions: ReactNode;
}

/** Something of the workspace that has a name and a colour. Both save by themselves. */
export function NamedItemRow({ item: { name, color }, onUpdate, actions }: NamedItemRowProps) {
  return (
    <li className="named-item">
      <CommitInput
        required
        aria-label={uiTexts.common.name}
        maxLength={MAX_NAME_LENGTH}
        value={name}
        onCommit={(text) => onUpdate({ name: text })}
      />
      <ColorPicker value={color} onChange={(next) => onUpdate({ color: next })} />
      <div className="named-item__actions">{actions}</div>
    </li>
  );
}

interface RemoveButtonProps {
  label: string;
  question: { title: string; body: string; confirmLabel: string };
  /**
   * Runs on confirmation, not on the click on the trash button.
   */
  onRemove(): void;
}

/**
 * The first click just opens the question. Each button has its own isAsking, so a list of rows
 * needs no shared record of which one is asking.
 */
export function RemoveButton({ label, question, onRemove }: RemoveButtonProps) {
  const [isAsking, setIsAsking] = useState(false);
  return (
    <>
      <IconButton icon="trash" label={label} onClick={() => setIsAsking(true)} />
      {isAsking && <ConfirmDialog {...question} onConfirm={onRemove} onClose={() => setIsAsking(false)} />}
    </>
  );
}

interface AddNamedItemFormProps {
  label: string;
  placeholder?: string;
  /** Gives nothing when it failed, as useAction does. */
  onAdd(item: { name: string; color: Color }): Promise<unknown>;
  /** A further choice that the new item needs. */
  children?: ReactNode;
}

/**
 * Without a placeholder the label serves as one, so the label should read well inside the field
 * too.
 */
export function AddNamedItemForm({ label, placeholder = label, onAdd, children }: AddNamedItemFormProps) {
  // Not reset here after an add: items added one after another keep the chosen colour until
  // another is picked.
  const [color, setColor] = useState<Color>('slate');
  const { id } = useWorkspace();
  // The hook supplies the name and the closure adds the current colour. The second argument joins
  // workspace id and label, so it differs between workspaces and between forms with different
  // labels.
  const { form, input } = useAddLine((name) => onAdd({ name, color }), `${id} ${label}`);
  // The button tests the trimmed text: three blanks become an empty text and leave it disabled.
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

interface AddNameFormProps {
  label: string;
  /** Gives nothing when it failed, as useAction does. */
  onAdd(name: string): Promise<unknown>;
  /** What the button shows. */
  children: ReactNode;
}

/**
 * The variant for things without a colour: onAdd gets the bare name, and the hook's second
 * argument is built as in AddNamedItemForm.
 */
export function AddNameForm({ label, onAdd, children }: AddNameFormProps) {
  const { id } = useWorkspace();
  const { form, input } = useAddLine(onAdd, `${id} ${label}`);
  return (
    <form className="add-name-form" {...form}>
      <TextInput aria-label={label} placeholder={label} maxLength={MAX_NAME_LENGTH} {...input} />
      <Button type="submit" variant="secondary" disabled={!input.value.trim()}>
        {children}
      </Button>
    </form>
  );
}

interface NameSuggestionsProps {
  names: readonly string[];
  /** What exists already isn't suggested. */
  existing: readonly { name: string }[];
  /** Gives nothing when it failed, as useAction does. */
  onCreate(name: string): Promise<unknown>;
}

export function NameSuggestions({ names, existing, onCreate }: NameSuggestionsProps) {
  // Lower case on both sides: an existing 'priority' also takes the suggestion 'Priority' away.
  const taken = new Set(existing.map(({ name }) => name.toLowerCase()));
  const left = names.filter((name) => !taken.has(name.toLowerCase()));
  // Leaves out the whole paragraph, so that the introducing text never stands without a name after
  // it.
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
    // Set before the await, so the button is disabled while the call is still running.
    setIsTaken(true);
    // Undefined means failure, and the name can be tried again. After a success the button stays
    // disabled until the parent gets the new record in existing and filters this name out.
    if ((await onCreate(name)) === undefined) setIsTaken(false);
  }

  return (
    <PlainButton className="name-suggestions__name" disabled={isTaken} onClick={create}>
      {name}
    </PlainButton>
  );
}
