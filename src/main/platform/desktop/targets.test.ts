/*
 * Checks which addresses and folders may be handed to the desktop to open.
 */
import { expect, it } from 'vitest';
import { checkedAddress, checkedFolder } from './targets';

it.each(['https://zalo.me/0901', 'mailto:a@b.vn'])('opens %s', (address) => {
  expect(checkedAddress(address)).toBe(address);
});

// `C:\calc.exe` does parse, with `c:` as its protocol; `--version` and the empty text don't parse
// at all.
it.each(['file:///C:/Windows/system32/calc.exe', 'javascript:alert(1)', 'C:\\calc.exe', '--version', ''])(
  'refuses to open %s',
  (address) => {
    expect(() => checkedAddress(address)).toThrow('cannot be opened');
  },
);

it('opens folders but no files', async () => {
  const here = import.meta.dirname;
  expect(await checkedFolder(here)).toBe(here);
  await expect(checkedFolder(import.meta.filename)).rejects.toMatchObject({ code: 'NOT_FOUND' });
});
