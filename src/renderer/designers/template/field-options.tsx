/*
 * Renders the settings of one template field as controls that keep no value of their own: each
 * reads the draft it is given and reports a change as a partial draft through onChange.
 * FieldTypeOptions shows what depends on the type and on a fixed value, while FieldMoreOptions
 * shows source, pattern, placement, alignment and repetition. Settings that depend on each other
 * travel in one patch, so the owner of the draft never holds a half-made change. The chosen source
 * is split between the two: time sources are ticked among the date and time options, the others
 * are picked from a list.
 */
import {
  CLOCK_STYLES,
  DATE_STYLES,
  momentText,
  TIME_ORDERS,
  TIME_PARTS,
  TIME_SEPARATORS,
  type TimePart,
  type TimeSetting,
  usesClock,
  usesDate,
} from '@qor/core/moments';
import {
  FIELD_PLACEMENTS,
  FIELD_SOURCES,
  type FieldSource,
  HORIZONTAL_ALIGNMENTS,
  MAX_PATTERN_LENGTH,
  VERTICAL_ALIGNMENTS,
} from '@qor/core/template-fields';
import { PATTERN_TOKENS } from '@qor/core/template-patterns';
import { useId } from 'react';
import type { ChoiceListRecord } from '../../../shared/records/workspaces';
import { FieldInput } from '../../screens/templates/field-input';
import { FieldChoiceOptions } from '../../screens/workspace/choice-lists/field-choice-options';
import { entryOf } from '../../texts/entry-of';
import { uiTexts } from '../../texts/ui-texts';
import { Checkbox } from '../../ui/checkbox';
import { Field } from '../../ui/field';
import { Icon } from '../../ui/icon';
import type { IconName } from '../../ui/icons';
import { Select, TextInput } from '../../ui/inputs';
import { type FieldDraft, freeLabel } from './field-drafts';

const texts = uiTexts.template;

/** As `rowLabel` writes it. */
const ROW_IN_LABEL = / \(dòng .*\)(?= \d+$|$)/;

/** In a list the label stands for every line. `others` are the labels of the other fields. */
function labelInList(label: string, others: readonly string[]): string {
  // Only the row part goes, and a number behind it stays: "Họ tên (dòng 1) 2" becomes "Họ tên 2".
  const column = label.replace(ROW_IN_LABEL, '');
  // A label without a row part is returned untouched and gets no new number. Otherwise the shorter
  // name may clash with another field, so it goes through freeLabel against the lower-cased names,
  // where spellings that differ only in case count as one.
  return column === label ? label : freeLabel(column, new Set(others.map((other) => other.toLowerCase())));
}

/** The moment that the names of the styles show too. */
const EXAMPLE_MOMENT = '2026-11-30T14:05:09';

export interface FieldOptionsProps {
  field: FieldDraft;
  onChange(patch: Partial<FieldDraft>): void;
}

/**
 * Sources set by the checkboxes of FieldTimeOptions. offeredSources leaves them out, so that no
 * source can be chosen in two places.
 */
export const isTimeSource = (source: FieldSource) => source === 'documentDate' || source === 'now';

interface ChoiceProps<Value extends string> {
  label: string;
  values: readonly Value[];
  value: Value;
  onChange(value: Value): void;
}

/**
 * The cast of target.value holds because the options are made from values alone. names is looked
 * up by the value itself, so each value needs an entry there or its option has no text.
 */
export function ChoiceField<Value extends string>({
  label,
  hint,
  values,
  names,
  value,
  onChange,
}: ChoiceProps<Value> & { hint?: string; names: Readonly<Record<string, string>> }) {
  return (
    <Field label={label} hint={hint}>
      <Select value={value} onChange={({ target }) => onChange(target.value as Value)}>
        {values.map((item) => (
          <option key={item} value={item}>
            {names[item]}
          </option>
        ))}
      </Select>
    </Field>
  );
}

/**
 * The blocks are independent: a fixed date shows its time options and the input for the fixed
 * value, whereas a fixed choice shows only the input. FieldInput gets a copy of the field whose
 * label is the text for a fixed value. A checkbox gets no separate caption.
 */
export function FieldTypeOptions({
  field,
  lists,
  onChange,
}: FieldOptionsProps & { lists: readonly ChoiceListRecord[] }) {
  // One id ties the caption to the input, the other the hint. Generated ids stay unique when
  // several cards are on the page.
  const [inputId, hintId] = [useId(), useId()];
  return (
    <>
      {field.type === 'choice' && !field.isFixed && (
        <FieldChoiceOptions field={field} lists={lists} onChange={onChange} />
      )}
      {field.type === 'dateTime' && <FieldTimeOptions field={field} onChange={onChange} />}
      {field.isFixed && (
        <div>
          {field.type !== 'checkbox' && (
            <label htmlFor={inputId} className="field__caption">
              {texts.fixedValue}
            </label>
          )}
          <FieldInput
            id={inputId}
            aria-describedby={hintId}
            field={{ ...field, label: texts.fixedValue }}
            value={field.fixedValue}
            onChange={(fixedValue) => onChange({ fixedValue })}
          />
          <p id={hintId} className="field__hint">
            {texts.isFixedHint}
          </p>
        </div>
      )}
    </>
  );
}

function FieldTimeOptions({ field: { time, isFixed, source }, onChange }: FieldOptionsProps) {
  const names = texts.time;
  const [hasDate, hasClock] = [usesDate(time), usesClock(time)];
  // time is a single value within the draft's patch, so the whole setting is spread first; a bare
  // patch would lose the other time settings.
  const change = (patch: Partial<TimeSetting>) => onChange({ time: { ...time, ...patch } });
  // A part stays when exactly one of "was chosen" and "is the toggled one" holds. With the first
  // and third parts chosen, toggling the third gives true !== true and drops it, while toggling
  // the second gives false !== true and adds it. Filtering TIME_PARTS keeps its order, whatever
  // the order of the clicks.
  const togglePart = (toggled: TimePart) =>
    change({ parts: TIME_PARTS.filter((part) => time.parts.includes(part) !== (part === toggled)) });
  // Both boxes write the same source, so ticking one clears the other, and unticking goes back to
  // "none".
  const sourceBox = (own: FieldSource, label: string, hint?: string) => (
    <Checkbox
      label={label}
      hint={hint}
      checked={source === own}
      onChange={({ target }) => onChange({ source: target.checked ? own : 'none' })}
    />
  );
  // Order and separator matter only between a day and a clock time, hence they need both. The
  // separator may be unset and then shows as "space". Without parts there is nothing to write, so
  // styles and example disappear.
  return (
    <>
      <fieldset className="field-card__parts">
        <legend className="field__caption">{names.parts}</legend>
        {TIME_PARTS.map((part) => (
          <Checkbox
            key={part}
            label={names.partNames[part]}
            checked={time.parts.includes(part)}
            onChange={() => togglePart(part)}
          />
        ))}
      </fieldset>
      {(hasDate || hasClock) && (
        <div className="field-card__styles">
          {hasDate && (
            <ChoiceField
              label={names.dateStyle}
              values={DATE_STYLES}
              names={names.dateStyles}
              value={time.dateStyle}
              onChange={(dateStyle) => change({ dateStyle })}
            />
          )}
          {hasClock && (
            <ChoiceField
              label={names.clockStyle}
              values={CLOCK_STYLES}
              names={names.clockStyles}
              value={time.clockStyle}
              onChange={(clockStyle) => change({ clockStyle })}
            />
          )}
          {hasDate && hasClock && (
            <>
              <ChoiceField
                label={names.order}
                values={TIME_ORDERS}
                names={names.orders}
                value={time.order}
                onChange={(order) => change({ order })}
              />
              <ChoiceField
                label={names.separator}
                values={TIME_SEPARATORS}
                names={names.separators}
                value={time.separator ?? 'space'}
                onChange={(separator) => change({ separator })}
              />
            </>
          )}
        </div>
      )}
      {!isFixed && sourceBox('now', names.automatic, names.automaticHint)}
      {!isFixed && hasDate && sourceBox('documentDate', names.documentDate)}
      {time.parts.length > 0 && (
        <p className="field-card__example">
          <span className="muted">{names.example}</span> {momentText(EXAMPLE_MOMENT, time)}
        </p>
      )}
    </>
  );
}

/**
 * Sources that one document has once; turning a field into a list clears them.
 */
const OF_DOCUMENT: readonly FieldSource[] = ['documentNumber', 'documentDate'];
/**
 * Sources that have a meaning only per line; ending the repetition clears them.
 */
const OF_LINE: readonly FieldSource[] = ['rowNumber'];

function offeredSources({ isRepeated }: FieldDraft): FieldSource[] {
  // A repeated field is not offered the document's number, and a single field is not offered the
  // row's number.
  const absent: FieldSource = isRepeated ? 'documentNumber' : 'rowNumber';
  return FIELD_SOURCES.filter((source) => !isTimeSource(source) && source !== absent);
}

/**
 * labels are the names of the other fields, used to avoid clashes and to offer marks in a pattern.
 * isWord hides repetition, vertical alignment and wrapping.
 */
interface FieldMoreOptionsProps extends FieldOptionsProps {
  labels: readonly string[];
  isWord: boolean;
}

export function FieldMoreOptions({ field, labels, isWord, onChange }: FieldMoreOptionsProps) {
  const { isFixed, type, source, token } = field;
  // The placement "placeholder" is offered only for a token that is not empty and does not end in
  // a colon: "Công ty" passes the test, while "" and "Tên:" fail it. Ticking the repetition may
  // rewrite the label, but unticking leaves it as it is.
  return (
    <div className="field-card__more">
      {!isFixed && type !== 'dateTime' && (
        <ChoiceField
          label={texts.source}
          hint={entryOf(texts.sourceHints, source)}
          values={offeredSources(field)}
          names={texts.sources}
          value={source}
          onChange={(chosen) => onChange({ source: chosen })}
        />
      )}
      {!isFixed && source === 'pattern' && (
        <FieldPatternEditor field={field} labels={labels} onChange={onChange} />
      )}
      <ChoiceField
        label={texts.placement}
        values={FIELD_PLACEMENTS.filter((placement) => placement !== 'placeholder' || /[^:]$/.test(token))}
        names={texts.placements}
        value={field.placement}
        onChange={(placement) => onChange({ placement })}
      />
      <FieldAlignOptions field={field} isWord={isWord} onChange={onChange} />
      {!isWord && (
        <Checkbox
          label={texts.isRepeated}
          hint={texts.isRepeatedHint}
          checked={field.isRepeated}
          // A source that is no longer offered would go on filling the field unseen, and each line has a day of its own.
          onChange={({ target }) =>
            onChange({
              isRepeated: target.checked,
              label: target.checked ? labelInList(field.label, labels) : field.label,
              source: (target.checked ? OF_DOCUMENT : OF_LINE).includes(source) ? 'none' : source,
            })
          }
        />
      )}
    </div>
  );
}

function FieldPatternEditor({ field: { pattern }, labels, onChange }: Omit<FieldMoreOptionsProps, 'isWord'>) {
  // The Set keeps a label that equals a built-in token from appearing twice, which would also give
  // two buttons the same React key. Built-in tokens come first.
  const marks = [...new Set([...Object.keys(PATTERN_TOKENS), ...labels])].map((name) => `{${name}}`);
  // maxLength limits only what is typed, so the buttons check the length themselves. A mark that
  // fills the pattern exactly is still allowed. Marks are added at the end, not at the caret.
  return (
    <>
      <Field label={texts.pattern} hint={texts.patternHint}>
        <TextInput
          value={pattern}
          maxLength={MAX_PATTERN_LENGTH}
          placeholder={texts.patternPlaceholder}
          onChange={({ target }) => onChange({ pattern: target.value })}
        />
      </Field>
      <fieldset className="field-card__tokens">
        <legend className="field__caption">{texts.patternTokens}</legend>
        {marks.map((mark) => (
          <button
            key={mark}
            type="button"
            className="field-card__token one-line"
            disabled={pattern.length + mark.length > MAX_PATTERN_LENGTH}
            onClick={() => onChange({ pattern: pattern + mark })}
          >
            {mark}
          </button>
        ))}
      </fieldset>
    </>
  );
}

function FieldAlignOptions({ field, isWord, onChange }: Omit<FieldMoreOptionsProps, 'labels'>) {
  const names = texts.align;
  // In Word only the horizontal choice is shown, with a note as soon as it differs from "keep".
  return (
    <fieldset className="field-card__align">
      <legend className="field__caption">{names.title}</legend>
      <SegmentedIconChoice
        label={names.horizontal}
        values={HORIZONTAL_ALIGNMENTS}
        names={names.horizontals}
        prefix="align"
        value={field.align}
        onChange={(align) => onChange({ align })}
      />
      {isWord && field.align !== 'keep' && <p className="muted small">{names.wordNote}</p>}
      {!isWord && (
        <>
          <SegmentedIconChoice
            label={names.vertical}
            values={VERTICAL_ALIGNMENTS}
            names={names.verticals}
            prefix="valign"
            value={field.verticalAlign}
            onChange={(verticalAlign) => onChange({ verticalAlign })}
          />
          <Checkbox
            label={names.wraps}
            checked={field.wraps}
            onChange={({ target }) => onChange({ wraps: target.checked })}
          />
        </>
      )}
    </fieldset>
  );
}

interface SegmentedIconChoiceProps<Value extends string> extends ChoiceProps<Value> {
  /**
   * keepShort is the visible text of the value "keep", which has no icon; its full name remains in
   * the tooltip and the accessible name.
   */
  names: Readonly<Record<Value | 'keepShort', string>>;
  /** Of the icons' names. */
  prefix: 'align' | 'valign';
}

function SegmentedIconChoice<Value extends string>({
  label,
  values,
  names,
  prefix,
  value,
  onChange,
}: SegmentedIconChoiceProps<Value>) {
  // Browsers group radio buttons by name, so without a name of its own the horizontal choice and
  // the vertical one would clear each other.
  const group = useId();
  // The icon's name is joined from prefix and value, and the cast hides it from the type checker:
  // a new alignment value needs an icon named that way. The input carries an aria-label because an
  // icon gives it no text.
  return (
    <div role="radiogroup" aria-label={label} className="icon-choice">
      <span className="icon-choice__caption">{label}</span>
      {values.map((item) => (
        <label key={item} className="icon-choice__item" title={names[item]}>
          <input
            type="radio"
            name={group}
            aria-label={names[item]}
            checked={item === value}
            onChange={() => onChange(item)}
          />
          {item === 'keep' ? names.keepShort : <Icon name={`${prefix}-${item}` as IconName} />}
        </label>
      ))}
    </div>
  );
}
