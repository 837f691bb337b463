import { A4 } from '@qor/core/units';
import { isWordDocument } from './docx/document';
import { renderWord } from './docx/render';
import type { FontMetrics } from './font-metrics';
import { dataUrl, imageItem, imageType } from './page-items';
import type { RenderedPages } from './page-model';
import { renderPowerPoint } from './pptx/render';
import { renderExcel } from './xlsx/printing/render';

const MARGIN = 36;
const IMAGE_ID = 'i1';

/** One page with the picture inside its margins, in the picture's own proportions. */
function renderImage(bytes: Uint8Array, mediaType: string): RenderedPages {
  const picture = imageItem(MARGIN, MARGIN, A4.width - 2 * MARGIN, A4.height - 2 * MARGIN, IMAGE_ID);
  return {
    pages: [{ ...A4, items: [{ ...picture, isContained: true }] }],
    images: { [IMAGE_ID]: dataUrl(mediaType, bytes) },
    targets: [],
    warnings: [],
    missingFonts: [],
  };
}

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
      return isWordDocument(bytes) ? renderWord(bytes, { metrics, hasTargets: false }) : null;
    case 'xlsx':
      return renderExcel(bytes, { metrics });
    case 'pptx':
      return renderPowerPoint(bytes, { metrics });
    default:
      return null;
  }
}
