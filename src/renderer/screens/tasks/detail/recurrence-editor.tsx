/*
 * Edits how a task repeats: the frequency, then the interval, the end and, for a weekly rule, the
 * weekdays. Each edit is a function from the current rule to the next, handed to useQuickChanges,
 * whose callback gives the result to `update`. The fields after the frequency appear once there is
 * a rule, even one that is chosen but not saved yet.
 */
import { addDays } from '@qor/core/dates';
import { toggled } from '@qor/core/item-lists';
import { RecurrenceFrequency, type RecurrenceRule } from '@qor/core/recurrence';
import { type ComponentProps, useState } from 'react';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { uiTexts } from '../../../texts/ui-texts';
import { DateInput } from '../../../ui/date-input';
import { Field } from '../../../ui/field';
import { Select, TextInput } from '../../../ui/inputs';
import { useMeantValue } from '../../../ui/use-meant-value';
import { ToggleChip } from '../../shared/toggle-chip';
import type { UpdateTask } from './task-detail';
import '../tasks.css';

const MAX_INTERVAL = 365;

interface IntervalInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: number;
  onChange(value: number): unknown;
}

/** Saves a whole number from 1 to 365; whatever else is typed goes when the field is left. */
function IntervalInput({ value: saved, onChange, ...rest }: IntervalInputProps) {
  const { value, choose, withdraw, listeners } = useMeantValue(saved, onChange);
  // The text as typed, or null when the field shows `value`. Without it, a half-typed or emptied
  // number would be replaced at once.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <TextInput
      type="number"
      min={1}
      max={MAX_INTERVAL}
      value={typed ?? value}
      onChange={({ target }) => {
        setTyped(target.value);
        // NaN for an emptied field, which is no integer. So "", 2.5, 0 and 366 all withdraw, while
        // 14 is chosen.
        const next = target.valueAsNumber;
        if (Number.isInteger(next) && next >= 1 && next <= MAX_INTERVAL) choose(next);
        else withdraw();
      }}
      {...listeners}
      onBlur={(event) => {
        // Standing after the spread, this handler takes the place of the one in `listeners` and
        // must pass the event on. Clearing the text then brings `value` back into view.
        listeners.onBlur(event);
        setTyped(null);
      }}
      {...rest}
    />
  );
}

/** From Monday on; 0 is Sunday. */
const WEEKDAYS = [1, 2, 3, 4, 5, 6, 0];

interface RecurrenceEditorProps {
  /**
   * Null when the task doesn't repeat.
   */
  rule: RecurrenceRule | null;
  dueDate: string;
  update: UpdateTask;
}

/**
 * Takes the old end out first, so that null gives a rule without the key `endDate` rather than one
 * with an empty end.
 */
function withEnd({ endDate: _, ...rule }: RecurrenceRule, endDate: string | null): RecurrenceRule {
  return endDate ? { ...rule, endDate } : rule;
}

/**
 * Never leaves an empty list in the rule: when 3 is switched off in [3], the key `weekdays` goes
 * altogether.
 */
function withWeekday({ weekdays = [], ...rule }: RecurrenceRule, weekday: number): RecurrenceRule {
  const next = toggled(weekdays, weekday);
  return next.length > 0 ? { ...rule, weekdays: next } : rule;
}

export function RecurrenceEditor({ rule: saved, dueDate, update }: RecurrenceEditorProps) {
  // Sends the whole rule at each change, or null for none, not just the part that was edited.
  const change = useQuickChanges(saved, (recurrence) => update({ recurrence }));
  // Null passes through unedited, so an edit can't bring back a rule that is gone by then.
  const changeRule = (edit: (rule: RecurrenceRule) => RecurrenceRule) =>
    change((current) => current && edit(current));

  // The empty choice means no repetition. Any other starts afresh with interval 1, so changing the
  // frequency also drops the end date and the weekdays.
  const newRule = (choice: string): RecurrenceRule | null =>
    choice ? { frequency: choice as RecurrenceFrequency, interval: 1 } : null;
  const {
    value: frequency,
    choose,
    listeners,
  } = useMeantValue(saved?.frequency ?? '', (choice) => change(() => newRule(choice)));
  // What belongs to a rule is there once it is chosen, before it is saved: Tab leads on to it.
  const rule = frequency === (saved?.frequency ?? '') ? saved : newRule(frequency);

  // The fields show `rule` but edit the current rule through `changeRule`. The earliest end is the
  // day after the due date, so 2026-03-09 for a task due on 2026-03-08. A weekly rule without
  // `weekdays` shows all its chips off.
  return (
    <>
      <div className="task-schedule__row">
        <Field label={uiTexts.task.recurrence}>
          <Select value={frequency} onChange={({ target }) => choose(target.value)} {...listeners}>
            <option value="">{uiTexts.recurrence.none}</option>
            {Object.values(RecurrenceFrequency).map((frequency) => (
              <option key={frequency} value={frequency}>
                {uiTexts.recurrence[frequency]}
              </option>
            ))}
          </Select>
        </Field>
        {rule && (
          <>
            <Field label={`${uiTexts.recurrence.every} … ${uiTexts.recurrence.units[rule.frequency]}`}>
              <IntervalInput
                value={rule.interval}
                onChange={(interval) => changeRule((current) => ({ ...current, interval }))}
              />
            </Field>
            <Field label={uiTexts.recurrence.until}>
              <DateInput
                kind="end"
                value={rule.endDate ?? null}
                min={dueDate}
                earliest={addDays(dueDate, 1)}
                onChange={(endDate) => changeRule((current) => withEnd(current, endDate))}
              />
            </Field>
          </>
        )}
      </div>
      {rule?.frequency === RecurrenceFrequency.WEEKLY && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row of its parent
        <div role="group" aria-label={uiTexts.recurrence.weekly} className="chip-row">
          {WEEKDAYS.map((weekday) => (
            <ToggleChip
              key={weekday}
              isOn={rule.weekdays?.includes(weekday) ?? false}
              onClick={() => changeRule((current) => withWeekday(current, weekday))}
            >
              {uiTexts.recurrence.weekdays[weekday]}
            </ToggleChip>
          ))}
        </div>
      )}
    </>
  );
}
