import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useAddLine } from './use-add-line';

function Line({ add }: { add(text: string): Promise<unknown> }) {
  const { form, input } = useAddLine(add);
  return (
    <form {...form}>
      <input aria-label="Dòng" {...input} />
    </form>
  );
}

it('adds lines in their order while earlier ones are on their way, and gives a refused one back', async () => {
  const added: string[] = [];
  const answers: ((answer: unknown) => void)[] = [];
  const add = (text: string) => {
    added.push(text);
    return new Promise((resolve) => answers.push(resolve));
  };
  await render(<Line add={add} />);
  const line = page.getByLabelText('Dòng');
  await line.click();
  await userEvent.keyboard('một{Enter}{Enter}hai{Enter}ba');
  expect(added).toEqual(['một']);
  answers[0]!(true);
  await expect.poll(() => added).toEqual(['một', 'hai']);
  await expect.element(line).toHaveValue('ba');
  answers[1]!(undefined);
  await expect.element(line).toHaveValue('hai ba');
});
