import type { RenderedPages } from './page-model';

/** In points, a little larger than the paper sizes of printing: the page is only looked at. */
const A4 = Object.freeze({ width: 595.3, height: 841.9 });
const MARGIN = 36;
const IMAGE_ID = 'i1';

/** The media types of the pictures that a window can draw, by extension. */
export const IMAGE_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['webp', 'image/webp'],
]);

/** One page with the picture inside its margins, in the picture's own proportions. */
export function renderImage(bytes: Uint8Array, mediaType: string): RenderedPages {
  const picture = {
    type: 'image',
    x: MARGIN,
    y: MARGIN,
    width: A4.width - 2 * MARGIN,
    height: A4.height - 2 * MARGIN,
    image: IMAGE_ID,
    crop: null,
    isBehind: false,
    isContained: true,
  } as const;
  const base64 = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64');
  return {
    pages: [{ ...A4, items: [picture] }],
    images: { [IMAGE_ID]: `data:${mediaType};base64,${base64}` },
    targets: [],
    warnings: [],
    missingFonts: [],
  };
}
