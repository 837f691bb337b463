import { POINTS_PER_INCH } from '@qor/core/units';
import type { RenderedPage, RenderedPages } from '@qor/office/page-model';
import type { PDFPageProxy, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url';

export const MAX_PDF_PAGES = 150;

/** Sharp at the largest zoom, and as good on paper as an office scanner's copy. */
const FINE_DPI = 200;
/** Nothing shows before the last page is read, so a long file makes do with half the pixels. */
const COARSE_DPI = 140;
const MAX_FINE_PAGES = 20;
/** An A3 page still gets them all; a poster or a long strip gets fewer, and a canvas that can be made. */
const MAX_PIXELS = 8_000_000;
const MAX_SIDE_PIXELS = 16_000;
const JPEG_QUALITY = 0.9;

export interface RenderedPdf extends RenderedPages {
  /** The file has more pages than these. */
  isTruncated: boolean;
}

interface RenderPdfOptions {
  onProgress(page: number, count: number): void;
  signal: AbortSignal;
}

function createPdfWorker(options: { name?: string } = {}): Worker {
  return new Worker(workerUrl, { type: 'module', name: options.name });
}

/** One for all files. With a worker of the library's own making, a file opened while another closes would fail. */
let worker: PDFWorker | undefined;

async function openPdf(bytes: Uint8Array) {
  // The "legacy" build, because the other one needs the very newest Chromium and the window is whichever is installed.
  const { getDocument, PDFWorker } = await import('pdfjs-dist/legacy/build/pdf.mjs');
  worker ??= PDFWorker.create({ port: createPdfWorker({ name: 'pdf' }) });
  // Put there by the build. The worker has another base address, and without them it leaves pages blank in silence.
  const folder = (name: string) => new URL(`pdf/${name}/`, document.baseURI).href;
  return getDocument({
    // The worker takes the bytes away from whoever hands them over.
    data: bytes.slice(),
    worker,
    useWasm: false,
    enableXfa: false,
    cMapUrl: folder('cmaps'),
    standardFontDataUrl: folder('standard_fonts'),
    wasmUrl: folder('wasm'),
  });
}

async function rasterize(
  page: PDFPageProxy,
  dpi: number,
): Promise<{ width: number; height: number; address: string }> {
  const { width, height } = page.getViewport({ scale: 1 });
  const scale = Math.min(
    dpi / POINTS_PER_INCH,
    Math.sqrt(MAX_PIXELS / (width * height)),
    MAX_SIDE_PIXELS / Math.max(width, height),
  );
  const viewport = page.getViewport({ scale });
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(viewport.width));
  canvas.height = Math.max(1, Math.round(viewport.height));
  try {
    // Drawing for the screen would wait for animation frames, which a minimised window doesn't get.
    await page.render({ canvas, viewport, intent: 'print' }).promise;
    // The content security policy allows pictures in data addresses, not in blobs.
    return { width, height, address: canvas.toDataURL('image/jpeg', JPEG_QUALITY) };
  } finally {
    canvas.width = 0;
    page.cleanup();
  }
}

/** Whether reading a PDF failed for want of its password. */
export function isPasswordError(error: unknown): boolean {
  return error instanceof Error && error.name === 'PasswordException';
}

/** The first pages of a PDF, each as one picture. An abort takes effect between two pages. */
export async function renderPdf(
  bytes: Uint8Array,
  { onProgress, signal }: RenderPdfOptions,
): Promise<RenderedPdf> {
  const opening = await openPdf(bytes);
  try {
    const pdf = await opening.promise;
    const count = Math.min(pdf.numPages, MAX_PDF_PAGES);
    const dpi = count <= MAX_FINE_PAGES ? FINE_DPI : COARSE_DPI;
    const pages: RenderedPage[] = [];
    const images: Record<string, string> = {};
    for (let number = 1; number <= count; number += 1) {
      signal.throwIfAborted();
      const { width, height, address } = await rasterize(await pdf.getPage(number), dpi);
      const image = `p${number}`;
      images[image] = address;
      pages.push({
        width,
        height,
        items: [{ type: 'image', x: 0, y: 0, width, height, image, crop: null, isBehind: false }],
      });
      onProgress(number, count);
    }
    return { pages, images, isTruncated: pdf.numPages > count, targets: [], warnings: [], missingFonts: [] };
  } finally {
    await opening.destroy();
  }
}
