import type { FontMetrics } from './font-metrics';
import { imageType } from './page-items';
import type { RenderedPages } from './page-model';
import { renderImage } from './render-image';

/** The pages of a file of a kind that can be shown; null for every other file. */
export function renderFile(
  bytes: Uint8Array,
  fileName: string,
  _options: { metrics: FontMetrics },
): RenderedPages | null {
  const mediaType = imageType(fileName);
  return mediaType ? renderImage(bytes, mediaType) : null;
}
