/*
 * Runs a small form in a real browser to check how a disabled button treats focus, Enter and Tab.
 */
import { type FormEvent, useState } from 'react';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { button } from '../testing/finders';
import { Button } from './button';
import { ConfirmDialog } from './confirm-dialog';

/**
 * Disables its submit button only after the dialog is confirmed, so the focus has to return to a
 * button that has just become unavailable.
 */
function SentOnce({ onSend }: { onSend(): void }) {
  const [step, setStep] = useState<'typing' | 'asking' | 'sending'>('typing');
  function ask(event: FormEvent): void {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    onSend();
    setStep('asking');
  }
  return (
    <form onSubmit={ask}>
      <input aria-label="Tên" />
      <Button type="submit" disabled={step === 'sending'}>
        Gửi
      </Button>
      <Button>Hủy bỏ</Button>
      {step === 'asking' && (
        <ConfirmDialog
          title="Gửi đi?"
          body=""
          confirmLabel="Đồng ý"
          onClose={() => setStep('typing')}
          onConfirm={() => setStep('sending')}
        />
      )}
    </form>
  );
}

it('keeps the focus while it is disabled, but neither acts nor is a stop for Tab', async () => {
  const onSend = vi.fn();
  await render(<SentOnce onSend={onSend} />);

  await button('Gửi').click();
  await button('Đồng ý').click();
  await expect.element(button('Gửi')).toBeDisabled();
  await expect.element(button('Gửi')).toHaveFocus();

  // Enter on the focused button must not send again.
  await userEvent.keyboard('{Enter}');
  await userEvent.tab({ shift: true });
  await expect.element(page.getByRole('textbox')).toHaveFocus();
  // Enter in the field would submit the form through its button, so this covers the other route.
  await userEvent.keyboard('{Enter}');
  // Tab goes past the disabled button to the next one.
  await userEvent.tab();
  await expect.element(button('Hủy bỏ')).toHaveFocus();
  // Only the first click counts.
  expect(onSend).toHaveBeenCalledOnce();
});
