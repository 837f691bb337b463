import { isWordDocument } from './docx/document';
import { renderWord } from './docx/render';
import type { FontMetrics } from './font-metrics';
import { imageType } from './page-items';
import type { RenderedPages } from './page-model';
import { renderPowerPoint } from './pptx/render';
import { renderImage } from './render-image';
import { renderExcel } from './xlsx/printing/render';

/** The pages of a file of a kind that can be shown; null for every other file. */
export function renderFile(
  bytes: Uint8Array,
  fileName: string,
  { metrics }: { metrics: FontMetrics },
): RenderedPages | null {
  const mediaType = imageType(fileName);
  if (mediaType) return renderImage(bytes, mediaType);
  switch (fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase()) {
    case 'docx':
      return isWordDocument(bytes) ? renderWord(bytes, { metrics }) : null;
    case 'xlsx':
      return renderExcel(bytes, { metrics });
    case 'pptx':
      return renderPowerPoint(bytes, { metrics });
    default:
      return null;
  }
}
