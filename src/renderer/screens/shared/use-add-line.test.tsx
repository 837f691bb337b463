/*
 * Tests the hook through a small form in a browser: the order of lines while earlier ones are
 * pending, what becomes of text left at unmount, and what Escape does inside a dialog. Each `add`
 * records its text, so `added` shows what was sent so far.
 */
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useAppState } from '../../client/app-state';
import { openVault } from '../../testing/open-vault';
import { Modal } from '../../ui/modal';
import { useAddLine } from './use-add-line';

function Line({ add }: { add(text: string): Promise<unknown> }) {
  const { form, input } = useAddLine(add, 'test');
  return (
    <form {...form}>
      <input aria-label="Dòng" {...input} />
    </form>
  );
}

it('adds lines in their order while earlier ones are on their way, and gives a refused one back', async () => {
  const added: string[] = [];
  // Keeps the resolvers, so that the test decides when each line is answered and with what.
  const answers: ((answer: unknown) => void)[] = [];
  const add = (text: string) => {
    added.push(text);
    return new Promise((resolve) => answers.push(resolve));
  };
  await render(<Line add={add} />);
  const line = page.getByLabelText('Dòng');
  await line.click();
  // The second Enter meets an empty field and sends nothing; "hai" waits behind "một", and "ba" is
  // typed but not entered.
  await userEvent.keyboard('một{Enter}{Enter}hai{Enter}ba');
  expect(added).toEqual(['một']);
  answers[0]!(true);
  await expect.poll(() => added).toEqual(['một', 'hai']);
  await expect.element(line).toHaveValue('ba');
  // Undefined stands for a refusal: "hai" returns in front of "ba", which was typed meanwhile.
  answers[1]!(undefined);
  await expect.element(line).toHaveValue('hai ba');
});

it('adds what is left in it when its screen goes, but keeps it behind the lock screen', async () => {
  const added: string[] = [];
  const add = async (text: string) => added.push(text);
  const line = page.getByLabelText('Dòng');
  openVault();
  const first = await render(<Line add={add} />);
  await line.fill('một');
  // Has to come before the unmount, because the hook looks at the lock in its cleanup.
  useAppState.setState({ vault: { state: 'locked', hasPassword: true, recoveryKeyConfirmed: true } });
  await first.unmount();
  expect(added).toEqual([]);

  openVault();
  const second = await render(<Line add={add} />);
  await expect.element(line).toHaveValue('một');
  await second.unmount();
  expect(added).toEqual(['một']);
  // A third mount shows that a line once sent has left the draft too.
  await render(<Line add={add} />);
  await expect.element(line).toHaveValue('');
});

it('gives up what is left in it when Escape closes the dialog around it', async () => {
  const added: string[] = [];
  const close = vi.fn();
  const { unmount } = await render(
    <Modal title="Ngăn" onClose={close}>
      <Line add={async (text) => added.push(text)} />
    </Modal>,
  );
  await page.getByLabelText('Dòng').fill('nửa chừng');
  await userEvent.keyboard('{Escape}');
  expect(close).toHaveBeenCalledWith(true);
  // The mocked `close` removes nothing, so this unmount is what would add the text had Escape not
  // dropped it.
  await unmount();
  expect(added).toEqual([]);
});
