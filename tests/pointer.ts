import type { Page } from 'puppeteer-core';

/**
 * Clicks once the element is available and the pointer would reach it: a toast or a dialog that is still closing may
 * lie over it.
 */
export async function click(page: Page, selector: string): Promise<void> {
  await page
    .locator(selector)
    .filter((element) => {
      if (element.closest('[aria-disabled="true"]')) return false;
      element.scrollIntoView({ block: 'nearest' });
      const { x, y, width, height } = element.getBoundingClientRect();
      return element.contains(element.ownerDocument.elementFromPoint(x + width / 2, y + height / 2));
    })
    .click()
    .catch((cause) => Promise.reject(new Error(`Could not click ${selector}`, { cause })));
}

export const press = (page: Page, name: string, role = 'button') =>
  click(page, `::-p-aria([name="${name}"][role="${role}"])`);

/** Types over what the field with that label holds. */
export async function fill(page: Page, label: string, text: string): Promise<void> {
  await press(page, label, 'textbox');
  await page.keyboard.down('Control');
  await page.keyboard.press('a');
  await page.keyboard.up('Control');
  await page.keyboard.type(text);
}

export async function shows(page: Page, text: string, within = 'body'): Promise<void> {
  await page.waitForSelector(`${within} ::-p-text("${text}")`);
}

/** From the first window to an open vault. */
export async function finishSetup(page: Page): Promise<void> {
  await press(page, 'Bắt đầu');
  await click(page, 'input[type="checkbox"]');
  await press(page, 'Hoàn tất');
}
