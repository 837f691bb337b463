import { POINTS_PER_INCH } from '@qor/core/units';
import type { RenderedPage, RenderedPages } from '@qor/office/page-model';
import type { PDFPageProxy, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url';
import type { LazyPicture } from '../pages/page-svg';

export const MAX_PDF_PAGES = 150;

/** Sharp at the largest zoom, and as good on paper as an office scanner's copy. */
const FINE_DPI = 200;
/** A print waits until its last page is read, so a long file makes do with half the pixels. */
const COARSE_DPI = 140;
const MAX_FINE_PAGES = 20;
/** An A3 page still gets them all; a poster or a long strip gets fewer, and a canvas that can be made. */
const MAX_PIXELS = 8_000_000;
const MAX_SIDE_PIXELS = 16_000;
const JPEG_QUALITY = 0.9;

export interface RenderedPdf extends Omit<RenderedPages, 'images'> {
  images: Record<string, LazyPicture>;
  /** The file has more pages than these. */
  isTruncated: boolean;
}

interface RenderPdfOptions {
  /** How far the reading of the pages that a print waits for has come. */
  onProgress(page: number, count: number): void;
  /** A page could not be read. */
  onFailure(error: unknown): void;
  /** Closes the file. */
  signal: AbortSignal;
}

function createPdfWorker(options: { name?: string } = {}): Worker {
  return new Worker(workerUrl, { type: 'module', name: options.name });
}

/** One for all files. With a worker of the library's own making, a file opened while another closes would fail. */
let worker: PDFWorker | undefined;
let port: Worker | undefined;

function loadReader() {
  // First, so that both scripts load side by side.
  port ??= createPdfWorker({ name: 'pdf' });
  // The "legacy" build, because the other one needs the very newest Chromium and the window is whichever is installed.
  return import('pdfjs-dist/legacy/build/pdf.mjs');
}

/** Loading the reader takes as long as reading a page, so it begins as soon as a PDF is listed. */
export function preparePdfReader(): void {
  // Opening the file reports a failure.
  loadReader().catch(() => {});
}

async function openPdf(bytes: Uint8Array) {
  const { getDocument, PDFWorker } = await loadReader();
  worker ??= PDFWorker.create({ port });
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

/** Answers the address of the picture, unless `signal` aborts first: a small file can ask for drawing without end. */
async function rasterize(page: PDFPageProxy, dpi: number, signal?: AbortSignal): Promise<string> {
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
  // Drawing for the screen would wait for animation frames, which a minimised window doesn't get.
  const drawing = page.render({ canvas, viewport, intent: 'print' });
  const cancel = () => drawing.cancel();
  signal?.addEventListener('abort', cancel);
  try {
    await drawing.promise;
    // The content security policy allows pictures in data addresses, not in blobs.
    return canvas.toDataURL('image/jpeg', JPEG_QUALITY);
  } finally {
    signal?.removeEventListener('abort', cancel);
    canvas.width = 0;
    page.cleanup();
  }
}

/** Whether reading a PDF failed for want of its password. */
export function isPasswordError(error: unknown): boolean {
  return error instanceof Error && error.name === 'PasswordException';
}

/** Rasterises pages one at a time, each once, in the order in which they are asked for. */
class Rasterizer {
  readonly #dpi: number;
  readonly #options: RenderPdfOptions;
  readonly #addresses = new Map<PDFPageProxy, string>();
  #queue: Promise<unknown> = Promise.resolve();
  #printed = { read: 0, count: 0 };

  constructor(dpi: number, options: RenderPdfOptions) {
    this.#dpi = dpi;
    this.#options = options;
  }

  /** The view asks with a signal, and drops the pages that it was scrolled past; a print asks without one. */
  pictureOf(page: PDFPageProxy): LazyPicture {
    return async (signal) => {
      const known = this.#addresses.get(page);
      if (known) return known;
      if (!signal) this.#printed.count += 1;
      const address = this.#queue.then(() => this.#read(page, signal));
      this.#queue = address.catch(() => {});
      return address;
    };
  }

  /** After the pages that were asked for so far. */
  get idle(): Promise<unknown> {
    return this.#queue;
  }

  async #read(page: PDFPageProxy, signal: AbortSignal | undefined): Promise<string> {
    signal?.throwIfAborted();
    try {
      // A page that is merely scrolled past is finished, and there when it comes near again.
      const closing = signal && this.#options.signal;
      const address = this.#addresses.get(page) ?? (await rasterize(page, this.#dpi, closing));
      this.#addresses.set(page, address);
      return address;
    } catch (error) {
      this.#options.onFailure(error);
      throw error;
    } finally {
      if (!signal) this.#countPrinted();
    }
  }

  #countPrinted(): void {
    const printed = this.#printed;
    printed.read += 1;
    this.#options.onProgress(printed.read, printed.count);
    if (printed.read === printed.count) this.#printed = { read: 0, count: 0 };
  }
}

function pageOf(page: PDFPageProxy): RenderedPage {
  const { width, height } = page.getViewport({ scale: 1 });
  const image = `p${page.pageNumber}`;
  return {
    width,
    height,
    items: [{ type: 'image', x: 0, y: 0, width, height, image, crop: null, isBehind: false }],
  };
}

/** The first pages of a PDF, each as one picture that is made when it comes near the view or is printed. */
export async function renderPdf(bytes: Uint8Array, options: RenderPdfOptions): Promise<RenderedPdf> {
  const { signal } = options;
  const opening = await openPdf(bytes);
  try {
    const pdf = await opening.promise;
    const count = Math.min(pdf.numPages, MAX_PDF_PAGES);
    const pages = await Promise.all(Array.from({ length: count }, (_, index) => pdf.getPage(index + 1)));
    signal.throwIfAborted();
    const rasterizer = new Rasterizer(count <= MAX_FINE_PAGES ? FINE_DPI : COARSE_DPI, options);
    // A print that was asked for still gets its pages.
    signal.addEventListener('abort', () => rasterizer.idle.then(() => opening.destroy()));
    return {
      pages: pages.map(pageOf),
      images: Object.fromEntries(pages.map((page) => [`p${page.pageNumber}`, rasterizer.pictureOf(page)])),
      isTruncated: pdf.numPages > count,
      targets: [],
      warnings: [],
      missingFonts: [],
    };
  } catch (error) {
    await opening.destroy();
    throw error;
  }
}
