import { isValidDateKey } from '@qor/core/dates';
import { formatDay } from '@qor/core/formats';
import { readTypedDay } from '@qor/core/typed-moments';
import { type ComponentProps, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import './controls.css';
import { useUiStore } from '../client/ui-state';
import { useAskBeforeClosing } from '../client/use-ask-before-closing';
import { useLatest } from '../client/use-latest';
import { useSentValue } from '../client/use-sent-value';
import { useSettling } from '../client/use-settling';
import { uiTexts } from '../texts/ui-texts';
import { IconButton } from './icon-button';
import { TextInput } from './inputs';

const texts = uiTexts.day;

type OwnProps = 'type' | 'value' | 'min' | 'max' | 'onChange' | 'onFocus' | 'onBlur' | 'onKeyDown';

interface DateInputProps extends Omit<ComponentProps<'input'>, OwnProps> {
  /** A date key, or a text that `onUnread` has given. */
  value: string | null;
  /** Date keys, too. */
  min?: string | undefined;
  max?: string | undefined;
  /**
   * Gets a day that was meant, or null when the field was emptied. A promise gives nothing when that was refused, as
   * useAction does.
   */
  onChange(value: string | null): unknown;
  /** Gets the day that the text stands for so far. Null when there is none, and when the typing is over. */
  onType?(day: string | null): void;
  /** Gets a text that was left and is no day. For whoever sends the day later: the one before must not go instead. */
  onUnread?(text: string): void;
  /** Which texts may stand in place of a day, as they were typed. */
  accepts?(text: string): boolean;
}

interface Draft {
  text: string;
  /** It was left, and says no day for certain. */
  isUnread: boolean;
}

const textOf = (value: string | null) => (value && isValidDateKey(value) ? formatDay(value) : (value ?? ''));

/** Whether the whole year was typed: that of "5/1" is a guess, and that of "5/1/27" isn't seen yet. */
function isWhole(text: string): boolean {
  const day = readTypedDay(text);
  return day !== null && text.includes(day.slice(0, 4));
}

/** "5/1/27", but "5/1/20" may be on its way to 2027. */
const SHORT_YEAR = /\d\D\d+\D(?!19|20)\d\d\s*$/;

/**
 * The browser opens its calendar for a date field only. This one lies unseen behind the text, and is gone when the user
 * turns back to that. The focus never leaves the text.
 */
function openCalendar(
  field: HTMLInputElement,
  day: Record<'value' | 'min' | 'max', string>,
): Promise<string> {
  const calendar = document.createElement('input');
  Object.assign(calendar, {
    type: 'date',
    lang: 'vi',
    className: 'date-input__calendar',
    tabIndex: -1,
    ...day,
  });
  calendar.setAttribute('aria-hidden', 'true');
  // It has no part in the form around it.
  calendar.setAttribute('form', '');
  field.after(calendar);
  for (const end of ['keydown', 'blur']) field.addEventListener(end, () => calendar.remove(), { once: true });
  // Without a place in the layout, the calendar would open in the corner of the window.
  calendar.getBoundingClientRect();
  calendar.showPicker();
  return new Promise((resolve) => {
    calendar.addEventListener('change', () => {
      calendar.remove();
      resolve(calendar.value);
    });
  });
}

/**
 * A day, typed as people write it. It counts when the field is left, on Enter, or when it is picked in the calendar, and
 * then stands there in full. What is no day stays, is marked, and keeps its form from being sent.
 */
export function DateInput(props: DateInputProps) {
  const { value: saved, min = '', max = '', onChange, onType, onUnread, accepts, disabled, ...rest } = props;
  const [value, keep] = useSentValue(saved);
  const [draft, setDraft] = useState<Draft | null>(null);
  const latestDraft = useRef(draft);
  const field = useRef<HTMLInputElement>(null);

  const text = draft ? draft.text : textOf(value);
  /** Also while another window has the focus. */
  const isTyping = draft !== null && !draft.isUnread;
  const isUnread = draft ? draft.isUnread : value !== null && !isValidDateKey(value) && !accepts?.(value);

  /** Why a text can't stand here. */
  function problemOf(typed: string): string {
    const day = readTypedDay(typed, min);
    if (typed.trim() === '' || accepts?.(typed.trim())) return '';
    if (!day) return texts.unread(typed);
    if (max && day > max) return uiTexts.common.tooHigh(formatDay(max));
    return day < min ? uiTexts.common.tooLow(formatDay(min)) : '';
  }

  function hold(next: Draft | null): void {
    latestDraft.current = next;
    setDraft(next);
    onType?.(next && !next.isUnread ? readTypedDay(next.text, min) : null);
  }

  function choose(day: string | null): void {
    hold(null);
    if (day !== value) void keep(day, onChange(day));
  }

  /** Gives whether the text is a day that may stand here, or none at all. */
  function commit(typed: string): boolean {
    const isRead = problemOf(typed) === '';
    if (isRead) choose(accepts?.(typed.trim()) ? typed.trim() : readTypedDay(typed, min));
    else {
      hold({ text: typed, isUnread: true });
      onUnread?.(typed);
    }
    return isRead;
  }

  /** The screen locks, the program ends or the field goes, perhaps in the middle of the typing. */
  function settle(): void {
    const typed = latestDraft.current?.text;
    if (typed === undefined) return;
    if ((isWhole(typed) || SHORT_YEAR.test(typed)) && !problemOf(typed)) choose(readTypedDay(typed));
    else hold(typed.trim() ? { text: typed, isUnread: true } : null);
  }
  useSettling(settle);
  useAskBeforeClosing(draft?.isUnread === true);
  const latest = useLatest({ settle, choose });
  useLayoutEffect(() => () => latest.current.settle(), [latest]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a day from elsewhere takes the place of what was no day
  useLayoutEffect(() => {
    if (saved && latestDraft.current?.isUnread) hold(null);
  }, [saved]);

  const problem = problemOf(isTyping ? textOf(value) : text);
  useLayoutEffect(() => field.current!.setCustomValidity(problem), [problem]);

  // Another day is typed over the whole text.
  useLayoutEffect(() => {
    const isFocused = document.activeElement === field.current;
    if (isFocused && !isTyping) field.current!.setSelectionRange(0, text.length);
  }, [isTyping, text]);

  const tell = (typed: string) => useUiStore.getState().showToast({ text: problemOf(typed), tone: 'danger' });

  function leave(): void {
    const left = latestDraft.current;
    const input = field.current;
    // While another window has the focus the typing isn't over.
    if (!left || left.isUnread || document.activeElement === input) return;
    const saysForm = input?.form && !input.form.noValidate;
    if (!commit(left.text) && !saysForm) tell(left.text);
  }

  async function pick(): Promise<void> {
    const input = field.current!;
    input.focus();
    const day = await openCalendar(input, { value: readTypedDay(text, min) ?? '', min, max });
    latest.current.choose(day || null);
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    const { key, nativeEvent } = event;
    if (nativeEvent.isComposing) return;
    if (key === 'ArrowDown') {
      event.preventDefault();
      void pick();
    } else if (key === 'Escape' && text !== textOf(value)) {
      // The next press closes the dialog.
      event.preventDefault();
      hold(null);
    } else if (key === 'Enter') {
      // A form is sent with a day that could be seen: another press does that.
      if (text.trim() !== '' && !isWhole(text)) event.preventDefault();
      if (!commit(text)) tell(text);
    }
  }

  return (
    <span className="date-input">
      <TextInput
        ref={field}
        autoComplete="off"
        placeholder={texts.format}
        aria-keyshortcuts="ArrowDown"
        title={isUnread ? problem : undefined}
        {...rest}
        {...(isUnread && { 'aria-invalid': true })}
        disabled={disabled}
        value={text}
        onChange={({ target }) => hold({ text: target.value, isUnread: false })}
        onKeyDown={onKeyDown}
        onFocus={({ currentTarget: input }) => {
          if (!isTyping) input.select();
        }}
        onMouseDown={(event) => {
          if (isTyping) return;
          // The press would put the caret into the middle.
          event.preventDefault();
          event.currentTarget.select();
        }}
        onBlur={({ relatedTarget }) => {
          // What changes on screen must not move a button away from under the pointer that is just pressing it.
          const isPressed = relatedTarget instanceof HTMLButtonElement && relatedTarget.matches(':active');
          if (isPressed) window.addEventListener('mouseup', leave, { capture: true, once: true });
          else leave();
        }}
      />
      <IconButton
        icon="calendar"
        size={16}
        label={texts.calendar}
        // The keys and screen readers have the field's own key for it. The label would otherwise name the button too.
        aria-hidden
        tabIndex={-1}
        disabled={disabled}
        onMouseDown={(event) => event.preventDefault()}
        onClick={pick}
      />
    </span>
  );
}
