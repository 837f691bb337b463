/*
 * Packs a page and unpacks it again, expecting an equal page.
 */
import type { PageItem } from '@qor/office/page-model';
import { expect, it } from 'vitest';
import { packPage, unpackPage } from './packed-pages';

it('brings every item to the window as it was', () => {
  const font = { name: 'Arial', size: 9, bold: false, italic: false, underline: false, strike: false };
  const text = {
    ...{ type: 'text' as const, x: 1, y: 2.5, width: 30 },
    font: { ...font, color: 'C0C0C0', vertical: null, spacing: 0 },
  };
  // Only the first item is packed to its text and numbers; the stretched and the turned one must
  // travel whole, or those fields would be lost.
  const items: PageItem[] = [
    { ...text, text: 'Số' },
    { ...text, text: 'MẬT', isStretched: true },
    { ...text, text: 'Lề', turn: { angle: 90, x: 1, y: 1 } },
  ];
  const page = { width: 100, height: 200, items };
  expect(unpackPage(packPage(page))).toEqual(page);
});
