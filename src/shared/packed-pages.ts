import type { PageFont, PageItem, RenderedPage } from '@qor/office/page-model';

/**
 * A page on its way to the window. A justified page has an item for every word, and as JSON each would repeat its
 * font and the names of its fields: five times the size, and most of the time that a long file takes to open.
 */
export interface PackedPage extends Omit<RenderedPage, 'items'> {
  /** Of a plain text item only its text. */
  items: (string | PageItem)[];
  fonts: PageFont[];
  /** For each of those texts its x, y, width and the index of its font, as 64-bit floats. */
  numbers: Uint8Array;
}

const NUMBERS_PER_TEXT = 4;

export function isPage(value: object): value is RenderedPage {
  return 'items' in value && Array.isArray(value.items) && 'width' in value && 'height' in value;
}

export function packPage(page: RenderedPage): PackedPage {
  const fonts = new Map<PageFont, number>();
  const numbers: number[] = [];
  const items = page.items.map((item) => {
    if (item.type !== 'text' || item.turn || item.isStretched) return item;
    if (!fonts.has(item.font)) fonts.set(item.font, fonts.size);
    numbers.push(item.x, item.y, item.width, fonts.get(item.font)!);
    return item.text;
  });
  return {
    ...page,
    items,
    fonts: [...fonts.keys()],
    numbers: new Uint8Array(new Float64Array(numbers).buffer),
  };
}

export function unpackPage({ items, fonts, numbers, ...page }: PackedPage): RenderedPage {
  const floats = new Float64Array(
    numbers.buffer,
    numbers.byteOffset,
    numbers.length / Float64Array.BYTES_PER_ELEMENT,
  );
  let at = -NUMBERS_PER_TEXT;
  const unpacked = items.map((text): PageItem => {
    if (typeof text !== 'string') return text;
    at += NUMBERS_PER_TEXT;
    const font = fonts[floats[at + 3]!]!;
    return { type: 'text', x: floats[at]!, y: floats[at + 1]!, text, width: floats[at + 2]!, font };
  });
  return { ...page, items: unpacked };
}
