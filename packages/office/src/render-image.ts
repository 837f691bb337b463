import { dataUrl, imageItem } from './page-items';
import type { RenderedPages } from './page-model';

/** In points, a little larger than the paper sizes of printing: the page is only looked at. */
const A4 = Object.freeze({ width: 595.3, height: 841.9 });
const MARGIN = 36;
const IMAGE_ID = 'i1';

/** One page with the picture inside its margins, in the picture's own proportions. */
export function renderImage(bytes: Uint8Array, mediaType: string): RenderedPages {
  const picture = imageItem(MARGIN, MARGIN, A4.width - 2 * MARGIN, A4.height - 2 * MARGIN, IMAGE_ID);
  return {
    pages: [{ ...A4, items: [{ ...picture, isContained: true }] }],
    images: { [IMAGE_ID]: dataUrl(mediaType, bytes) },
    targets: [],
    warnings: [],
    missingFonts: [],
  };
}
