/*
 * Types into the date field in a real browser, under a clock set to January 2027. The tests
 * compare what the field shows, whether it is marked or a toast tells why, and which date keys
 * reach `onChange`. The last one puts the field into a form whose parent stores the day, to see
 * what a submit would send.
 */
import { useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { SETTLE_EVENT } from '../../shared/settling';
import { toasts } from '../testing/finders';
import { holdTime } from '../testing/held-time';
import { holdLoads } from '../testing/slow-loads';
import { COMMIT_DELAY_MS } from './commit-input';
import { DateInput } from './date-input';

/**
 * A locator looks its element up when it is used, so this one can be made before anything is
 * rendered.
 */
const field = page.getByLabelText('Hạn');

beforeEach(() => {
  holdTime();
  // Months count from 0: this is 10 January 2027. The years expected for days typed without one
  // rest on it.
  vi.setSystemTime(new Date(2027, 0, 10));
});

it('saves a day that was meant, and shows it in full', async () => {
  const onChange = vi.fn(async (_: string | null) => true);
  holdLoads();
  await render(<DateInput aria-label="Hạn" value="2026-03-09" onChange={onChange} />);
  await field.click();
  await userEvent.keyboard('5/1');
  // A pause commits nothing here, unlike in `CommitInput`: "5/1" may still get its year.
  vi.advanceTimersByTime(COMMIT_DELAY_MS);
  await userEvent.keyboard('/20');
  // The program ends or locks in the middle of 2027.
  dispatchEvent(new CustomEvent(SETTLE_EVENT, { detail: [] }));
  (document.activeElement as HTMLElement).blur();
  expect(onChange).not.toHaveBeenCalled();
  await expect.element(field).toHaveValue('5/1/20');
  // `dispatchEvent` gives false when a listener cancelled the event, so the unsaved text does hold
  // up the closing.
  await expect.poll(() => dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(false);

  await field.click();
  await userEvent.keyboard('5.4{Enter}');
  await expect.element(field).toHaveValue('05/04/2027');
  // No click is needed before this: after Enter the whole day is selected, and typing replaces it.
  await userEvent.keyboard('6.4.26{Tab}');
  await field.fill('2026-12-20');
  await userEvent.keyboard('{Tab}');
  await field.clear();
  await userEvent.keyboard('{Tab}');
  expect(onChange.mock.calls).toEqual([['2027-04-05'], ['2026-04-06'], ['2026-12-20'], [null]]);
});

it('gives what is picked in the calendar, which the down arrow opens', async () => {
  const onChange = vi.fn();
  await render(<DateInput aria-label="Hạn" value="2026-03-09" onChange={onChange} />);
  await field.click();
  await userEvent.keyboard('{ArrowDown}');
  // This input exists only while the calendar is open; it starts from the day in the text field.
  const calendar = document.querySelector<HTMLInputElement>('input[type="date"]')!;
  expect(calendar.value).toBe('2026-03-09');
  // The browser's own calendar is out of the page's reach, so a pick is played by setting the
  // value and sending the event.
  calendar.value = '2026-03-12';
  calendar.dispatchEvent(new Event('change'));
  await expect.poll(() => onChange.mock.calls).toEqual([['2026-03-12']]);
  await expect.element(field).toHaveFocus();
});

it('keeps and marks what is no day, until Escape brings the saved one back', async () => {
  const onChange = vi.fn();
  await render(<DateInput aria-label="Hạn" value="2026-03-09" onChange={onChange} />);
  await field.click();
  await userEvent.keyboard('31/2/2027{Tab}');
  await expect.element(field).toHaveValue('31/2/2027');
  await expect.element(field).toBeInvalid();
  await expect.element(field).toHaveAccessibleDescription(/31\/2\/2027/);
  expect(toasts()).toHaveLength(1);
  await field.click();
  // The text was left before, so its typing is over and Escape drops it without trying to commit
  // it.
  await userEvent.keyboard('{Escape}');
  await expect.element(field).toHaveValue('09/03/2026');
  await expect.element(field).toBeValid();
  expect(onChange).not.toHaveBeenCalled();
});

it('closes nothing on Escape while a year may be half typed', async () => {
  const onChange = vi.fn();
  await render(<DateInput aria-label="Hạn" value="2026-03-09" onChange={onChange} />);
  await field.click();
  // Outside a form Escape first tries to keep the typed day. Here 20 may be the start of 2027, so
  // the text is marked instead and the key goes no further.
  await userEvent.keyboard('5/1/20{Escape}');
  await expect.element(field).toBeInvalid();
  await expect.poll(() => toasts().at(-1)).toContain('5/1/20');
  (document.activeElement as HTMLElement).blur();
  await expect.element(field).toHaveValue('5/1/20');
  expect(onChange).not.toHaveBeenCalled();
});

it('judges what stands there anew when another field changes its bounds', async () => {
  const onChange = vi.fn(async (_: string | null) => true);
  const bounded = (min: string) => <DateInput aria-label="Hạn" value={null} min={min} onChange={onChange} />;
  const { rerender } = await render(bounded('2027-03-18'));
  await field.click();
  await userEvent.keyboard('1/2/2027{Tab}');
  await expect.element(field).toBeInvalid();
  await expect.poll(() => toasts().at(-1)).toContain('18/03/2027');
  expect(onChange).not.toHaveBeenCalled();
  // Nobody touches the field: the earlier bound alone lets 1 February in, and the waiting text is
  // committed.
  await rerender(bounded('2027-01-18'));
  await expect.poll(() => onChange.mock.calls).toEqual([['2027-02-01']]);
  await expect.element(field).toBeValid();
});

/**
 * Stores the day as a parent would, so `onSend` gets what the state holds at the submit, not what
 * stands in the field.
 */
function Form({ onSend }: { onSend(day: string | null): void }) {
  const [day, setDay] = useState<string | null>('2026-03-09');
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        onSend(day);
      }}
    >
      <DateInput aria-label="Hạn" value={day} max="2027-12-31" onChange={setDay} />
      <button type="submit">Thêm</button>
    </form>
  );
}

it('has its form sent with the day that stands there, and with no other', async () => {
  const onSend = vi.fn();
  await render(<Form onSend={onSend} />);
  const send = page.getByRole('button', { name: 'Thêm' });
  // The first is no day, the second lies after `max`, and the third has no year that could be
  // told.
  for (const wrong of ['31/2/2027', '5/1/2028', '30/6']) {
    await field.fill(wrong);
    await send.click();
  }
  // The refused submit puts the focus back into the field, so both Enters are pressed there. Tab
  // then skips the calendar button and reaches the submit button.
  await userEvent.keyboard('{Enter}{Enter}{Tab}{Enter}');
  await expect.element(field).toHaveValue('30/6');
  await expect.element(field).toBeInvalid();
  await expect.poll(() => toasts().at(-1)).toMatch('chưa có năm');
  expect(onSend).not.toHaveBeenCalled();
  await field.fill('5/4');
  // The day is committed when the mouse button comes up, before the click sends the form, so the
  // parent already has it.
  await send.click();
  await field.fill('6/4/27');
  await userEvent.keyboard('{Enter}');
  expect(onSend.mock.calls).toEqual([['2027-04-05']]);
  // The first Enter only wrote the day out as 06/04/2027, because "27" isn't a whole year. Now
  // that it can be seen in full, this one sends it.
  await userEvent.keyboard('{Enter}');
  expect(onSend.mock.calls).toEqual([['2027-04-05'], ['2027-04-06']]);
});
