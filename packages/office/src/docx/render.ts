import type { FontMetrics } from '../font-metrics';
import { PageBudget } from '../page-budget';
import { frameLines, ImageTable, pictureItems, pieceItem, rectItem } from '../page-items';
import type { PageItem, RenderedPage, RenderedPages, TextMark } from '../page-model';
import { isObject, isSpaces, placePieces } from '../text-layout';
import type { LayoutFragment, LineBox } from './layout/fragment';
import { type LayoutPage, layoutWord } from './layout/pages';
import { collectCells, collectParagraphs, collectTables, collectTargets, placeMarks } from './places';
import type { WordSection } from './reading/blocks';
import type { WordFont } from './reading/properties';

const LINES_PER_FRAME = 4;

interface RenderOptions {
  metrics: FontMetrics;
  /** The values of a filled document, whose places are wanted. */
  marks?: readonly TextMark[];
  /** Adds the cells, paragraphs and tables that the designer edits. */
  isEditable?: boolean;
}

/** What the pages of one document are drawn with. */
interface Pen {
  metrics: FontMetrics;
  images: ImageTable;
  budget: PageBudget;
}

/** Whether a space in this font shows nothing. */
const isPlain = (font: WordFont) => !(font.underline || font.strike || font.highlight || font.shade);

/** An item for every word. A plain space rides on the word before it, which halves what the window has to take. */
function drawLine(items: PageItem[], box: LineBox, dx: number, dy: number, metrics: FontMetrics): void {
  const baseline = box.baseline + dy;
  const placed = placePieces(box.lines[0]!, box.textX0, box.textX1, box.lineAlign);
  for (let index = 0; index < placed.length; index += 1) {
    let { piece, x, width } = placed[index]!;
    if (isObject(piece)) continue;
    const font: WordFont = piece.font;
    const next = placed[index + 1]?.piece;
    let { text } = piece;
    if (next && isSpaces(next) && next.font === font && isPlain(font)) {
      text += next.text;
      width += next.width;
      index += 1;
    }
    const fill = font.highlight ?? font.shade;
    if (fill) {
      const { ascent, height } = metrics.line(font);
      items.push(rectItem(x + dx, baseline - ascent, width, height, { fill }));
    }
    items.push(pieceItem(x + dx, baseline - (font.raise ?? 0), text, width, font));
  }
}

/** From back to front: pictures behind the text, fills and lines, the other pictures, the text. */
function drawFragment(items: PageItem[], fragment: LayoutFragment, dx: number, dy: number, pen: Pen): void {
  const { boxes, frames, pictures } = fragment;
  const drawPictures = (isBehind: boolean) => {
    for (const picture of pictures) {
      if (picture.isBehind === isBehind) items.push(...pictureItems(picture, dx, dy, pen.images));
    }
  };
  drawPictures(true);
  for (const { x0, x1, y0, y1, fill, borders } of frames) {
    if (!pen.budget.spendOnItems(LINES_PER_FRAME)) return;
    if (fill) items.push(rectItem(x0 + dx, y0 + dy, x1 - x0, y1 - y0, { fill }));
    items.push(...frameLines(x0 + dx, y0 + dy, x1 + dx, y1 + dy, borders));
  }
  drawPictures(false);
  for (const box of boxes) {
    if (box.isSingle && pen.budget.spendOnItems(box.lines[0]!.pieces.length))
      drawLine(items, box, dx, dy, pen.metrics);
  }
}

function pageBorderItems(section: WordSection): PageItem[] {
  if (!section.borders) return [];
  const { fromPage, sides } = section.borders;
  const inset = (side: keyof typeof sides) => {
    const space = sides[side]?.space ?? 0;
    return fromPage ? space : section[side] - space;
  };
  return frameLines(
    inset('left'),
    inset('top'),
    section.width - inset('right'),
    section.height - inset('bottom'),
    sides,
  );
}

function drawPage(page: LayoutPage, pen: Pen): RenderedPage {
  const { width, height, left, top, headerDistance } = page.section;
  const items = pageBorderItems(page.section);
  drawFragment(items, page.header, left, headerDistance, pen);
  drawFragment(items, page.footer, left, page.footerTop, pen);
  drawFragment(items, page, left, top, pen);
  return { width, height, items };
}

/** The pages of a .docx file as they would print, with the places that can be filled. */
export function renderWord(
  bytes: Uint8Array,
  { metrics, marks = [], isEditable = false }: RenderOptions,
): RenderedPages {
  const { pages: laid, reader, warnings } = layoutWord(bytes, { metrics });
  const pen = { metrics, images: new ImageTable(warnings), budget: new PageBudget(warnings) };
  const pages: RenderedPage[] = [];
  for (const page of laid) if (!pen.budget.isSpent) pages.push(drawPage(page, pen));

  const shown = laid.slice(0, pages.length);
  return {
    pages,
    images: pen.images.images,
    targets: collectTargets(shown, reader, metrics),
    marks: placeMarks(shown, marks, metrics),
    warnings: warnings.list(),
    missingFonts: [...metrics.missing],
    ...(isEditable && {
      cells: collectCells(shown),
      paragraphs: collectParagraphs(reader),
      tables: collectTables(reader),
    }),
  };
}
