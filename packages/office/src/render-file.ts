import type { FontMetrics } from './font-metrics';
import type { RenderedPages } from './page-model';
import { IMAGE_TYPES, renderImage } from './render-image';

/** The pages of a file of a kind that can be shown; null for every other file. */
export function renderFile(
  bytes: Uint8Array,
  fileName: string,
  _options: { metrics: FontMetrics },
): RenderedPages | null {
  const extension = fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase();
  const imageType = IMAGE_TYPES.get(extension);
  return imageType ? renderImage(bytes, imageType) : null;
}
