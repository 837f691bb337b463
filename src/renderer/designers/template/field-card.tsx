/*
 * Renders one field of a template as a list item, closed as a summary button or open as a form.
 * The form keeps no values of its own: each input sends a patch through `onChange` and shows what
 * comes back in the props. Which card is open and whether the further options show are flags of
 * the parent too. Opening a card mounts its form, which then takes the focus and scrolls itself
 * into view.
 */
import {
  FIELD_TYPES,
  type FieldSource,
  type FieldType,
  MAX_LABEL,
  normalizeAddress,
} from '@qor/core/template-fields';
import { useEffect, useRef } from 'react';
import type { ChoiceListRecord } from '../../../shared/records/workspaces';
import { entryOf } from '../../texts/entry-of';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Checkbox } from '../../ui/checkbox';
import { classes } from '../../ui/classes';
import { Field } from '../../ui/field';
import { Icon } from '../../ui/icon';
import { IconButton } from '../../ui/icon-button';
import { TextInput } from '../../ui/inputs';
import { PlaceInput } from '../session/place-input';
import {
  ChoiceField,
  FieldMoreOptions,
  type FieldOptionsProps,
  FieldTypeOptions,
  isTimeSource,
} from './field-options';

const texts = uiTexts.template;

interface TemplateFieldCardProps extends FieldOptionsProps {
  /** Among the shown fields, from 0. */
  index: number;
  problem: string | undefined;
  isActive: boolean;
  /** One flag for all cards, so that it stays as it is from field to field. */
  showsMore: boolean;
  /** Of the other fields that a pattern may name. */
  labels: readonly string[];
  lists: readonly ChoiceListRecord[];
  /** Rows repeat, and places are cells, only in a workbook. */
  isWord: boolean;
  /**
   * Gets the state that is wanted next, not a request to toggle.
   */
  onShowMore(showsMore: boolean): void;
  onActivate(): void;
  onRemove(): void;
}

/** A field as a line that sums it up or, while it is the active one, as a form. */
export function TemplateFieldCard(props: TemplateFieldCardProps) {
  const { field, index, problem, isActive } = props;
  // Indexes start at 0 and titles at 1, so the first card is number 1. The title also names the
  // field in the label of the remove button.
  const title = texts.fieldTitle(index + 1, field.label);
  return (
    <li
      className={classes('field-card', isActive && 'field-card--open', problem && 'field-card--problem')}
      aria-label={title}
    >
      {isActive ? <FieldForm title={title} {...props} /> : <FieldSummary {...props} />}
    </li>
  );
}

function Problem({ problem }: { problem: string | undefined }) {
  // A problem is either a key of the known texts or a message ready to show, which then appears as
  // it is.
  return (
    problem && <span className="field-card__problem">{entryOf(texts.problems, problem) ?? problem}</span>
  );
}

function FieldSummary({ field, index, problem, onActivate }: TemplateFieldCardProps) {
  const { label, type, isFixed, isRequired, isRepeated, cell } = field;
  // A fixed field does not say that it is required, even if that flag is still set. Traits that
  // don't apply are `false` and are filtered out before joining, so no separator is left over.
  const traits = [
    texts.types[type],
    isFixed && texts.isFixed,
    isRequired && !isFixed && texts.required,
    isRepeated && texts.isRepeatedNote,
  ];
  return (
    <button type="button" className="field-card__summary" onClick={onActivate}>
      <span className="field-card__number">{index + 1}</span>
      <span className="field-card__lines">
        <span className="field-card__label one-line" title={label}>
          {label || texts.unnamed}
        </span>
        <span className="muted small">{traits.filter(Boolean).join(' · ')}</span>
        <Problem problem={problem} />
      </span>
      <span className="muted small figures">{cell}</span>
    </button>
  );
}

/** A moment is filled only from a source of moments, and nothing else is. */
function sourceForType(source: FieldSource, type: FieldType): FieldSource {
  // Both sides are booleans, and the source stays when they agree. A `dateTime` field with a time
  // source keeps it, and so does another type with another source. A mixed pair, such as a time
  // source after a change to `choice`, falls back to `none`.
  return (type === 'dateTime') === isTimeSource(source) ? source : 'none';
}

function FieldForm({ title, ...props }: TemplateFieldCardProps & { title: string }) {
  const { field, index, problem, showsMore, labels, lists, isWord, onChange } = props;
  const form = useRef<HTMLDivElement>(null);
  // Only on mounting, so later patches don't pull the focus back to the first input, that of the
  // label. Scrolling is prevented because the next effect decides it.
  useEffect(() => form.current!.querySelector('input')!.focus({ preventScroll: true }), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a card that moves in the list is followed
  useEffect(() => {
    // Read anew on each run: the pointer may rest on the canvas, where a click opens a field, or
    // on the head of the column.
    const isPointed = document.querySelector('.design-canvas:hover, .field-column__head:hover') !== null;
    const page = form.current!.closest('main');
    // Taken before the scroll, since `scrollIntoView` moves every scrollable ancestor, the page
    // included. A page at 120 is put back to 120 afterwards, while the column keeps its new
    // position.
    const top = page?.scrollTop ?? 0;
    // With the pointer elsewhere, the card moves no further than it must to be seen.
    form.current!.scrollIntoView({ block: isPointed ? 'start' : 'nearest' });
    // The page may not take the places or the arrows away from under the pointer: only the column scrolls.
    if (page && isPointed) page.scrollTop = top;
  }, [index]);

  // Changes the type together with what depends on it. Other answers are only ever switched on
  // here: a choice with no options gets them, one with three options keeps its setting, and
  // leaving `choice` does not switch them off.
  function changeType(type: FieldType): void {
    // A choice without options would be unfinished until some are typed.
    const allowsOther = field.allowsOther || (type === 'choice' && field.options.length === 0);
    // One patch for all three, so the field is never seen with the new type and a source that
    // doesn't suit it.
    onChange({ type, source: sourceForType(field.source, type), allowsOther });
  }

  // An empty place is not marked as invalid, only one that is typed and can't be normalized.
  // Fixing a field hides the checkbox for required, but the patch leaves that flag alone.
  return (
    <div ref={form} className="field-card__form">
      <Field label={texts.label}>
        <TextInput
          value={field.label}
          maxLength={MAX_LABEL}
          placeholder={texts.labelPlaceholder}
          onChange={({ target }) => onChange({ label: target.value })}
        />
      </Field>
      <div className="field-card__kind">
        <ChoiceField
          label={texts.fieldType}
          hint={texts.typeHints[field.type]}
          values={FIELD_TYPES}
          names={texts.types}
          value={field.type}
          onChange={changeType}
        />
        <Field label={texts.cell}>
          <PlaceInput
            value={field.cell}
            placeholder={isWord ? texts.placePlaceholder : texts.cellPlaceholder}
            aria-invalid={field.cell !== '' && normalizeAddress(field.cell) === null}
            onChange={(cell) => onChange({ cell })}
          />
        </Field>
      </div>
      <FieldTypeOptions field={field} lists={lists} onChange={onChange} />
      <div className="field-card__row">
        {!field.isFixed && (
          <Checkbox
            label={texts.isRequired}
            checked={field.isRequired}
            onChange={({ target }) => onChange({ isRequired: target.checked })}
          />
        )}
        <Checkbox
          label={texts.isFixed}
          checked={field.isFixed}
          onChange={({ target }) => onChange({ isFixed: target.checked })}
        />
      </div>
      {showsMore && <FieldMoreOptions field={field} labels={labels} isWord={isWord} onChange={onChange} />}
      <Problem problem={problem} />
      <div className="field-card__footer">
        <Button variant="ghost" aria-expanded={showsMore} onClick={() => props.onShowMore(!showsMore)}>
          <Icon name={showsMore ? 'up' : 'settings'} />
          {showsMore ? texts.fewerOptions : texts.moreOptions}
        </Button>
        <IconButton icon="trash" label={texts.removeField(title)} onClick={props.onRemove} />
      </div>
    </div>
  );
}
