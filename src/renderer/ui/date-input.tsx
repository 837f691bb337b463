import { isValidDateKey } from '@qor/core/dates';
import { formatDay } from '@qor/core/formats';
import { type DayKind, lacksYear, readTypedDay } from '@qor/core/typed-moments';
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
  /** What the day is for, which tells its year where that isn't typed. */
  kind?: DayKind | undefined;
  /** A date key: a day whose year isn't typed is none before this one. */
  earliest?: string | undefined;
  /** Enter sends the form with the day that was typed, though it isn't seen in full: what the form adds shows it. */
  entersAtOnce?: boolean;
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

/** What was typed and isn't saved. Once the typing is over, it is a text that may not stand there. */
interface Draft {
  text: string;
  isTyping: boolean;
  /** The typing was cut short, and only the user knows what it was to be: "5/1/20" is no day of 2020. */
  isHalf?: boolean;
}

const textOf = (value: string | null) => (value && isValidDateKey(value) ? formatDay(value) : (value ?? ''));

const SHORT_YEAR = /(?<=\d\D\d+)\D\d\d\s*$/;
/** "5/1/20" may be on its way to 2027. */
const HALF_YEAR = /^\s*(?:\d\d?\D\d\d?\D|\d{4})(?:19|20)\s*$/;

function whyUnread(text: string): string {
  if (lacksYear(text)) return texts.lacksYear(text);
  return lacksYear(text.replace(SHORT_YEAR, '')) ? texts.shortYear(text) : texts.unread(text);
}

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
  const { value: saved, min = '', max = '', kind, earliest, entersAtOnce, ...others } = props;
  const { onChange, onType, onUnread, accepts, disabled, ...rest } = others;
  const [value, keep] = useSentValue(saved);
  const [draft, setDraft] = useState<Draft | null>(null);
  const latestDraft = useRef(draft);
  const field = useRef<HTMLInputElement>(null);

  const text = draft ? draft.text : textOf(value);
  /** Also while another window has the focus. */
  const isTyping = draft?.isTyping === true;
  const isUnread = draft ? !isTyping : value !== null && !isValidDateKey(value) && !accepts?.(value);

  const read = (typed: string) => readTypedDay(typed, earliest, kind);

  /** Whether the whole year was typed: that of "5/1" is added, and that of "5/1/27" isn't seen yet. */
  function isWhole(typed: string): boolean {
    const day = read(typed);
    return day !== null && typed.includes(day.slice(0, 4));
  }

  /** Why a text can't stand here. */
  function problemOf(typed: string): string {
    const day = read(typed);
    if (typed.trim() === '' || accepts?.(typed.trim())) return '';
    if (!day || (HALF_YEAR.test(typed) && kind !== 'birth')) return whyUnread(typed);
    if (max && day > max) return uiTexts.common.tooHigh(formatDay(max));
    return day < min ? uiTexts.common.tooLow(formatDay(min)) : '';
  }

  function hold(next: Draft | null): void {
    latestDraft.current = next;
    setDraft(next);
    onType?.(next?.isTyping ? read(next.text) : null);
  }

  function choose(day: string | null): void {
    hold(null);
    if (day !== value) void keep(day, onChange(day));
  }

  /** Gives whether the text is a day that may stand here, or none at all. */
  function commit(typed: string): boolean {
    const isRead = problemOf(typed) === '';
    if (isRead) choose(accepts?.(typed.trim()) ? typed.trim() : read(typed));
    else {
      hold({ text: typed, isTyping: false });
      onUnread?.(typed);
    }
    return isRead;
  }

  /** Tells why a text stays unsaved. */
  function tell(typed: string): void {
    const text = problemOf(typed);
    if (text) useUiStore.getState().showToast({ text, tone: 'danger' });
  }

  /** The screen locks, the program ends or the field goes, perhaps in the middle of the typing. */
  function settle(): void {
    const typed = latestDraft.current?.isTyping ? latestDraft.current.text : undefined;
    if (typed === undefined) return;
    if (isWhole(typed) || (SHORT_YEAR.test(typed) && !HALF_YEAR.test(typed))) commit(typed);
    else if (!typed.trim()) hold(null);
    else {
      hold({ text: typed, isTyping: false, isHalf: true });
      onUnread?.(typed);
    }
  }
  useSettling(settle);
  useAskBeforeClosing(draft !== null && !isTyping);

  /** What stands there is judged anew each time: a day that was too late may have become right. */
  function leave(): void {
    const left = latestDraft.current;
    // While another window has the focus the typing isn't over.
    if (!left || left.isHalf || document.activeElement === field.current) return;
    if (!commit(left.text)) tell(left.text);
  }

  const latest = useLatest({ choose, settle, tell });
  useLayoutEffect(
    () => () => {
      latest.current.settle();
      if (latestDraft.current) latest.current.tell(latestDraft.current.text);
    },
    [latest],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever has the text may put a day there, such as today
  useLayoutEffect(() => {
    if (onUnread && saved && latestDraft.current?.isTyping === false) hold(null);
  }, [saved]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another field has changed what may stand here
  useLayoutEffect(() => {
    const left = latestDraft.current;
    if (left && !left.isTyping && !left.isHalf) commit(left.text);
  }, [min, max]);

  // A day of a pasted list may be read here, but not among the others of its column.
  const problem = problemOf(text) || (isUnread ? whyUnread(text) : '');
  useLayoutEffect(() => field.current!.setCustomValidity(problem), [problem]);

  // Another day is typed over the whole text.
  useLayoutEffect(() => {
    const isFocused = document.activeElement === field.current;
    if (isFocused && !isTyping) field.current!.setSelectionRange(0, text.length);
  }, [isTyping, text]);

  async function pick(): Promise<void> {
    const input = field.current!;
    input.focus();
    const day = await openCalendar(input, { value: read(text) ?? '', min, max });
    latest.current.choose(day || null);
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    const { key, nativeEvent } = event;
    if (nativeEvent.isComposing) return;
    if (key === 'ArrowDown') {
      event.preventDefault();
      void pick();
    } else if (key === 'Escape' && text !== textOf(value)) {
      // Outside forms a typed day is kept, and the key closes the drawer. Else the next press closes the dialog.
      if (isTyping && text.trim() !== '' && !field.current!.form) {
        if (commit(text)) return;
        tell(text);
      } else hold(null);
      event.preventDefault();
    } else if (key === 'Enter') {
      // A form is sent with a day that could be seen: another press does that.
      if (text.trim() !== '' && !isWhole(text) && !entersAtOnce) event.preventDefault();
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
        onChange={({ target }) => hold({ text: target.value, isTyping: true })}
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
