/*
 * Draws the inputs of one sheet of the form and moves the focus among them. Values come down from
 * `entries`: a single field writes back through `change.setValue`, and a list hands each line down
 * and writes back through `change.setLine`. Each input sits in an element whose `data-entry` holds
 * its field id and line index, and this key is both what `onActivate` reports and what the focus
 * functions look up. Nothing is stored here, so what is typed shows only once `entries` has come
 * round again.
 */
import { type FieldValues, isAsked, type TemplateField } from '@qor/core/template-fields';
import { spanStart } from '@qor/core/template-forms';
import type { FieldList } from '@qor/core/template-values';
import { type KeyboardEvent, memo, useId } from 'react';
import { flushSync } from 'react-dom';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import { IconButton } from '../../../ui/icon-button';
import { Section } from '../../../ui/section';
import { FieldInput } from '../field-input';
import { type EntryKey, entryKey, type TemplateEntries } from './entries';

const texts = uiTexts.template;

/** One and the same for all sound lines, which so are not drawn again while another is typed in. */
const NONE: readonly string[] = [];

type Activate = (key: EntryKey) => void;

interface FieldEntriesCardProps {
  title: string;
  /** Of one sheet. */
  fields: readonly TemplateField[];
  entries: TemplateEntries;
  /** The ids that are marked as missing or wrong, by the values of their line. */
  invalid: ReadonlyMap<FieldValues, readonly string[]>;
  /**
   * Called with the key of an entry when a control inside it takes the focus, since React lets
   * focus events bubble.
   */
  onActivate: Activate;
}

/** The entries of one sheet: the single fields, then a card for each list. */
export function FieldEntriesCard({ title, fields, entries, invalid, onActivate }: FieldEntriesCardProps) {
  const { values, change } = entries;
  const asked = fields.filter(isAsked);
  const notAsked = fields.length - asked.length;
  // Lists are matched by the field objects themselves, so `fields` must hold the same objects that
  // `entries` was made from. The headings below count only the lists of this sheet.
  const lists = entries.lists.filter((list) => list.fields.some((field) => fields.includes(field)));
  // Looks up by the identity of the values object, not by its content. An edit makes a new object,
  // so marks show only if the map was built with that one. The single fields and the first line of
  // every list share the form's own values, and so one entry of the map.
  const invalidOn = (line: FieldValues) => (invalid.get(line)?.length ? invalid.get(line)! : NONE);
  return (
    <>
      <Section title={title}>
        <div className="field-entries">
          {asked
            .filter((field) => !entries.isInList(field))
            .map((field) => (
              <FieldEntry
                key={field.id}
                field={field}
                line={0}
                value={values[field.id] ?? ''}
                since={spanStart(field, asked, values)}
                isInvalid={invalidOn(values).includes(field.id)}
                onChange={change.setValue}
                onActivate={onActivate}
              />
            ))}
          {asked.length === 0 && <p>{texts.allFixed}</p>}
          {notAsked > 0 && <p className="muted small">{texts.fixedNote(notAsked)}</p>}
        </div>
      </Section>
      {lists.map((list, listIndex) => (
        <Section key={list.key} title={texts.list.title(listIndex + 1, lists.length)}>
          <RepeatedLines list={list} entries={entries} invalidOn={invalidOn} onActivate={onActivate} />
        </Section>
      ))}
    </>
  );
}

interface RepeatedLinesProps extends Pick<FieldEntriesCardProps, 'entries' | 'onActivate'> {
  list: FieldList;
  invalidOn(line: FieldValues): readonly string[];
}

function RepeatedLines({ list, entries, invalidOn, onActivate }: RepeatedLinesProps) {
  const { change, isFull } = entries;
  // Never empty, since the form's own values are always the first line.
  const lines = entries.linesOf(list);

  function add(): void {
    change.addLine(list);
    focusEntry(entryKey(list.fields[0]!.id, lines.length));
  }

  return (
    <>
      <ol className="repeated-lines">
        {lines.map((line, index) => (
          <RepeatedLine
            key={line.key}
            list={list}
            index={index}
            values={line.values}
            invalid={invalidOn(line.values)}
            isRemovable={lines.length > 1}
            change={change}
            onActivate={onActivate}
          />
        ))}
      </ol>
      <Button variant="secondary" disabled={isFull} onClick={add}>
        <Icon name="plus" />
        {texts.list.addLine}
      </Button>
    </>
  );
}

interface RepeatedLineProps {
  list: FieldList;
  index: number;
  values: FieldValues;
  invalid: readonly string[];
  /**
   * False for a sole line, which lives in the form's own values and has no other to take its
   * place.
   */
  isRemovable: boolean;
  change: TemplateEntries['change'];
  onActivate: Activate;
}

/**
 * Further lines keep their values object while another line is edited, so memo can skip them. The
 * first line is drawn again whenever a single field changes, because it shares its object.
 */
const RepeatedLine = memo(function RepeatedLine(props: RepeatedLineProps) {
  const { list, index, values, invalid, isRemovable, change, onActivate } = props;
  const name = texts.list.line(index + 1);
  return (
    <li className="repeated-line" aria-label={name}>
      <header className="repeated-line__header">
        <h3>{name}</h3>
        {isRemovable && (
          <IconButton
            icon="trash"
            label={texts.list.removeLine(index + 1)}
            onClick={() => change.removeLine(list, index)}
          />
        )}
      </header>
      {list.fields.map((field) => (
        <FieldEntry
          key={field.id}
          field={field}
          line={index}
          value={values[field.id] ?? ''}
          since={spanStart(field, list.fields, values)}
          isInvalid={invalid.includes(field.id)}
          onChange={(id, text) => change.setLine(list, index, { ...values, [id]: text })}
          onActivate={onActivate}
        />
      ))}
    </li>
  );
});

interface FieldEntryProps {
  field: TemplateField;
  /**
   * 0 for a single field as well as for the first line of a list.
   */
  line: number;
  value: string;
  since: string | undefined;
  isInvalid: boolean;
  onChange(fieldId: string, text: string): void;
  onActivate: Activate;
}

/**
 * Memo spares the single fields, whose `onChange` is the memoized `setValue`. Within a list line
 * `onChange` is a new function at every drawing, so all entries of that line are drawn together.
 */
const FieldEntry = memo(function FieldEntry({
  field,
  line,
  value,
  since,
  isInvalid,
  onChange,
  onActivate,
}: FieldEntryProps) {
  // A field of a list is drawn once per line, so its own id would repeat in the page and tie
  // captions to the wrong control.
  const id = useId();
  const key = entryKey(field.id, line);
  const { type, label, isRequired } = field;
  const isWide = type === 'text' || type === 'multiline';
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only hears that a control inside has the focus
    <div
      className={classes('field-entry', isWide && 'field-entry--wide')}
      data-entry={key}
      onFocus={() => onActivate(key)}
    >
      {type !== 'checkbox' && (
        <label htmlFor={id} className="field__caption">
          {label}
          {isRequired && <span className="required-mark"> ({texts.required})</span>}
        </label>
      )}
      <FieldInput
        id={id}
        field={field}
        value={value}
        since={since}
        aria-required={isRequired || undefined}
        aria-invalid={isInvalid || undefined}
        aria-describedby={isInvalid ? `${id}-problem` : undefined}
        onChange={(text) => onChange(field.id, text)}
      />
      {isInvalid && (
        <p id={`${id}-problem`} className="field-entry__problem">
          {texts.invalid}
        </p>
      )}
    </div>
  );
});

function focusIn(entry: Element | null): void {
  entry?.querySelector<HTMLElement>('input, select, textarea')?.focus({ preventScroll: true });
  // Scrolls the whole entry rather than the control, so that its caption comes into view too.
  // Focusing would otherwise scroll by itself first.
  entry?.scrollIntoView({ block: 'nearest' });
}

/** Waits a frame, in which the sheet of the entry may still have to be drawn. */
export function focusEntry(key: string): void {
  // Escaped because a quote or backslash in the key would break the selector. If no entry has the
  // key, nothing happens.
  requestAnimationFrame(() => focusIn(document.querySelector(`[data-entry="${CSS.escape(key)}"]`)));
}

/** Enter leads to the next entry, as in a sheet, or to another line of a list: only the form's button files a document. */
export function goOnWithEnter(event: KeyboardEvent<HTMLFormElement>): void {
  const { key, target, currentTarget, nativeEvent } = event;
  // Enter keeps its usual effect in a text area, a select and on buttons, and while an input
  // method is still composing a word.
  if (key !== 'Enter' || nativeEvent.isComposing || !(target instanceof HTMLInputElement)) return;
  event.preventDefault();
  // The button that adds a line is a stop too: from the last input of a list Enter reaches it, and
  // a second Enter presses it, which adds a line and focuses its first field.
  const stops = currentTarget.querySelectorAll<HTMLElement>(
    'input, select, textarea, .repeated-lines + button',
  );
  // Takes the stop whose predecessor is the current input: from `stops[1]` that is index 2. After
  // the last stop none is found and the focus stays.
  [...stops].find((_, index) => stops[index - 1] === target)?.focus();
}

/** For the buttons below a sheet that `show` another one: its entries are filled from the top. */
export function beginSheet(show: () => void): void {
  // Forces the new sheet to be drawn at once. Without it the next line would still find the first
  // entry of the old sheet.
  flushSync(show);
  focusIn(document.querySelector('[data-entry]'));
}
