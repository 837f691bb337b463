import { toDateKey, toTimeKey } from '@qor/core/dates';
import { isYearAlone, usesClock, usesDate } from '@qor/core/moments';
import { MAX_OPTION_LENGTH, MAX_VALUE_LENGTH, type TemplateField } from '@qor/core/template-fields';
import { joinMoment } from '@qor/core/template-forms';
import { dayKindOf } from '@qor/core/typed-moments';
import { type AriaAttributes, useState } from 'react';
import '../../ui/controls.css';
import './templates.css';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { Checkbox } from '../../ui/checkbox';
import { DateInput } from '../../ui/date-input';
import { IconButton } from '../../ui/icon-button';
import { Select, TextArea, TextInput } from '../../ui/inputs';
import { TimeInput } from '../shared/time-input';

/** Options are trimmed, so none can be this one. */
const OTHER = ' other';
/** In place of the day may stand a text that is none. */
const MOMENT = /^(.*?)(?:(?:^|T)(\d{2}:\d{2}(?::\d{2})?))?$/s;

type InputField = Pick<
  TemplateField,
  'type' | 'label' | 'isFixed' | 'options' | 'listId' | 'allowsOther' | 'time'
>;

/** Whatever else is given goes to the control that takes the value. */
interface ValueInputProps extends AriaAttributes {
  field: InputField;
  value: string;
  onChange(value: string): void;
  /** The first day of the span that a day ends. */
  since?: string | undefined;
  id?: string;
  disabled?: boolean;
}

/** The control in which a value of a field is entered. Every value is a text. */
export function FieldInput({ rows = 4, since, ...props }: ValueInputProps & { rows?: number }) {
  const { field, value, onChange, ...control } = props;
  const { type, label, isFixed, options, allowsOther } = field;
  if (type === 'checkbox') {
    return (
      <Checkbox
        label={label}
        checked={value === 'true'}
        onChange={({ target }) => onChange(target.checked ? 'true' : '')}
        {...control}
      />
    );
  }
  if (type === 'dateTime') return <DateTimeInput since={since} {...props} />;
  if (type === 'choice' && !isFixed && (options.length > 0 || allowsOther)) return <ChoiceInput {...props} />;
  const typed = { value, maxLength: MAX_VALUE_LENGTH, ...control };
  if (type === 'multiline')
    return <TextArea rows={rows} onChange={({ target }) => onChange(target.value)} {...typed} />;
  const inputMode = type === 'number' || type === 'money' ? 'decimal' : undefined;
  return <TextInput inputMode={inputMode} onChange={({ target }) => onChange(target.value)} {...typed} />;
}

function ChoiceInput({ field, value, onChange, ...control }: ValueInputProps) {
  const texts = uiTexts.template.choice;
  const { options, allowsOther, listId } = field;
  const run = useAction();
  // The control that the user has switched to takes the focus of the one it replaces.
  const [switchedTo, setSwitchedTo] = useState<'typing' | 'list' | null>(null);
  const isListed = value === '' || options.includes(value);

  function choose(option: string): void {
    if (option === OTHER) setSwitchedTo('typing');
    onChange(option === OTHER ? '' : option);
  }

  function backToList(): void {
    setSwitchedTo('list');
    if (!isListed) onChange('');
  }

  async function keep(id: string, item: string): Promise<void> {
    await run(async () => {
      await ipcClient.choiceLists.addItem({ id, item });
      onChange(item);
      setSwitchedTo('list');
    });
  }

  if (options.length > 0 && !(allowsOther && (switchedTo === 'typing' || !isListed))) {
    return (
      <Select
        value={value}
        autoFocus={switchedTo === 'list'}
        onChange={({ target }) => choose(target.value)}
        {...control}
      >
        <option value="">{texts.choose}</option>
        {(isListed ? options : [value, ...options]).map((option, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the own options of a field may repeat
          <option key={index} value={option}>
            {option}
          </option>
        ))}
        {allowsOther && <option value={OTHER}>{texts.other}</option>}
      </Select>
    );
  }
  const item = value.trim();
  const isNew = item !== '' && item.length <= MAX_OPTION_LENGTH && !options.includes(item);
  return (
    <div className="field-input">
      <TextInput
        value={value}
        maxLength={MAX_VALUE_LENGTH}
        placeholder={texts.typeHere}
        autoFocus={switchedTo === 'typing'}
        onChange={({ target }) => {
          // A text that passes through an option on its way must not turn into the list under the user's hands.
          setSwitchedTo('typing');
          onChange(target.value);
        }}
        {...control}
      />
      {listId && isNew && (
        <IconButton
          icon="plus"
          label={texts.keep(item)}
          disabled={control.disabled}
          onClick={() => keep(listId, item)}
        />
      )}
      {options.length > 0 && (
        <IconButton icon="list" label={texts.backToList} disabled={control.disabled} onClick={backToList} />
      )}
    </div>
  );
}

function DateTimeInput({ field: { time, label }, value, onChange, since, ...control }: ValueInputProps) {
  const hasDate = usesDate(time);
  const hasClock = usesClock(time);
  const hasSeconds = time.parts.includes('second');
  const [, date = '', clock = ''] = MOMENT.exec(value) ?? [];
  const change = (day: string | null, at: string) =>
    onChange(joinMoment(hasDate ? day : null, hasClock ? at : null));

  function setNow(): void {
    const now = new Date();
    const seconds = hasSeconds ? `:${String(now.getSeconds()).padStart(2, '0')}` : '';
    change(toDateKey(now), toTimeKey(now) + seconds);
  }

  return (
    <div className="field-input field-input--moment">
      {hasDate && (
        <DateInput
          kind={dayKindOf(label)}
          earliest={since}
          value={date || null}
          onChange={(day) => change(day, clock)}
          onUnread={(text) => change(text, clock)}
          accepts={(text) => isYearAlone(text, time)}
          {...control}
        />
      )}
      {hasClock && (
        <TimeInput
          label={label}
          value={clock}
          hasSeconds={hasSeconds}
          onChange={(at) => change(date, at)}
          {...(hasDate ? { disabled: control.disabled, 'aria-invalid': control['aria-invalid'] } : control)}
        />
      )}
      <button type="button" className="link-button" disabled={control.disabled} onClick={setNow}>
        {hasClock ? uiTexts.clock.now : uiTexts.clock.today}
      </button>
    </div>
  );
}

/** Leads to the first input that is marked as wrong, once the marks are drawn: in a long form it may be far away. */
export function focusFirstInvalid(): void {
  requestAnimationFrame(() => document.querySelector<HTMLElement>('[aria-invalid="true"]:enabled')?.focus());
}
