import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { holdTime } from '../testing/held-time';
import { holdLoads } from '../testing/slow-loads';
import { DateInput } from './date-input';

it('sends whole days and a real clearing, never a date that is half typed', async () => {
  holdTime();
  const onChange = vi.fn(async (_: string | null) => true);
  const endLoads = holdLoads();
  await render(<DateInput aria-label="Hạn" value="2026-03-09" onChange={onChange} />);
  const field = page.getByLabelText('Hạn');
  await field.click({ position: { x: 12, y: 10 } });

  await userEvent.keyboard('{Backspace}');
  await expect.element(field).toHaveValue('');
  expect(onChange).not.toHaveBeenCalled();

  await userEvent.keyboard('04{Enter}{ArrowRight}{ArrowRight}{Backspace}2027{Enter}');
  await expect.poll(() => onChange.mock.calls).toEqual([['2026-04-09'], ['2027-04-09']]);

  onChange.mockClear();
  await userEvent.keyboard('{Backspace}{ArrowLeft}{Backspace}{ArrowLeft}{Backspace}{Enter}');
  await expect.poll(() => onChange.mock.calls).toEqual([[null]]);
  endLoads();
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Tab}');
  await expect.element(field).toHaveValue('2026-03-09');
});
