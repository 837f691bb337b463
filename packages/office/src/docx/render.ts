/*
 * Turns a .docx file into pages of drawable items and gathers the places on them that can be
 * filled or edited. The layout yields fragments in coordinates of their own, and each page shifts
 * its header, footer and body to their spot on the paper. One pen carries metrics, images and the
 * work budget through the pages, so what an early page spends is gone for the later ones. Once the
 * budget is spent, no further page is started.
 */
import { pictureItems } from '../drawingml/placed-drawing';
import type { FontMetrics } from '../font-metrics';
import { PageBudget } from '../page-budget';
import { frameLines, ImageTable, joinRules, lineItem, pieceItem, rectItem } from '../page-items';
import type { PageItem, RenderedPage, RenderedPages, TextMark } from '../page-model';
import { placeTexts } from '../text-layout';
import { type Edges, type LayoutFragment, type LineBox, movedTurn } from './layout/fragment';
import { WORD_WORK } from './layout/layout';
import { type LayoutPage, layoutWord } from './layout/pages';
import { collectCells, collectParagraphs, collectTables, collectTargets, placeMarks } from './places';
import type { WordSection } from './reading/blocks';
import type { WordFont } from './reading/properties';

interface RenderOptions {
  metrics: FontMetrics;
  /** The values of a filled document, whose places are wanted. */
  marks?: readonly TextMark[];
  /** Adds the cells, paragraphs and tables that the designer edits. */
  isEditable?: boolean;
  /** False where nothing will be filled in: in a long table the targets outweigh the pages. */
  hasTargets?: boolean;
}

/** What the pages of one document are drawn with. */
interface Pen {
  metrics: FontMetrics;
  images: ImageTable;
  budget: PageBudget;
}

/**
 * A space has no ink of its own, but in these fonts its line or fill is seen.
 */
const showsSpaces = (font: WordFont) =>
  Boolean(font.underline || font.strike || font.highlight || font.shade);

/**
 * With both set, the highlight is the one drawn.
 */
const fillOf = (font: WordFont) => font.highlight ?? font.shade;

/**
 * Fills and texts both get their positions here, so a fill lies exactly under its word. Only the
 * first line is placed, and `fragmentItems` passes only boxes with `isSingle`.
 */
const placedTexts = ({ lines, textX0, textX1, lineAlign }: LineBox) =>
  placeTexts(lines[0]!, textX0, textX1, lineAlign, showsSpaces);

/** What lies behind highlighted and shaded words. */
function textFills(box: LineBox, dx: number, dy: number, metrics: FontMetrics): PageItem[] {
  if (!box.runs.some(({ font }) => fillOf(font))) return [];
  return placedTexts(box).flatMap(({ x, width, font }) => {
    const fill = fillOf(font);
    if (!fill) return [];
    const { ascent, height } = metrics.line(font);
    // A rectangle starts at its top edge, so the ascent is taken off: baseline 100, dy 50 and
    // ascent 9 give a top of 141.
    return [rectItem(x + dx, box.baseline + dy - ascent, width, height, { fill })];
  });
}

function textItems(box: LineBox, dx: number, dy: number): PageItem[] {
  const baseline = box.baseline + dy;
  return placedTexts(box).map(({ text, x, width, font }) => {
    // y grows downwards, so a raise is subtracted: 4 on a baseline at 150 puts the text at 146.
    const { raise = 0 }: WordFont = font;
    return pieceItem(x + dx, baseline - raise, text, width, font);
  });
}

/** From back to front: pictures behind the text, all fills, all lines, the other pictures, the text. */
function fragmentItems(fragment: LayoutFragment, dx: number, dy: number, pen: Pen): PageItem[] {
  const items: PageItem[] = [];
  // Draws one layer. The items of a thing go in together or, when the budget refuses them, not at
  // all.
  const draw = <T extends Edges>(things: readonly T[], itemsOf: (thing: T) => PageItem[]) => {
    for (const thing of things) {
      if (pen.budget.isSpent) return;
      const drawn = itemsOf(thing);
      // The items are already shifted by dx and dy, so the turn has to move along with them.
      const turn = thing.turn && movedTurn(thing.turn, dx, dy);
      if (pen.budget.spendOnItems(drawn.length))
        for (const item of drawn) items.push(turn ? { ...item, turn } : item);
    }
  };
  const drawPictures = (isBehind: boolean) =>
    draw(fragment.pictures, (picture) =>
      picture.isBehind === isBehind ? pictureItems(picture, dx, dy, pen.images) : [],
    );

  drawPictures(true);
  // Frame fills go before text fills, or a frame's fill would cover the highlights of its words.
  draw(fragment.frames, ({ x0, x1, y0, y1, fill }) =>
    fill ? [rectItem(x0 + dx, y0 + dy, x1 - x0, y1 - y0, { fill })] : [],
  );
  draw(fragment.boxes, (box) => (box.isSingle ? textFills(box, dx, dy, pen.metrics) : []));
  // A second pass over the frames, because a border drawn along with its own fill could be painted
  // over by the fill of a touching frame.
  draw(fragment.frames, ({ x0, x1, y0, y1, borders, diagonals }) => {
    const [left, top, right, bottom] = [x0 + dx, y0 + dy, x1 + dx, y1 + dy];
    const lines = frameLines(left, top, right, bottom, borders);
    if (diagonals?.down) lines.push(lineItem(left, top, right, bottom, diagonals.down));
    if (diagonals?.up) lines.push(lineItem(left, bottom, right, top, diagonals.up));
    return lines;
  });
  drawPictures(false);
  draw(fragment.boxes, (box) => (box.isSingle ? textItems(box, dx, dy) : []));
  return items;
}

function pageBorderItems(section: WordSection): PageItem[] {
  if (!section.borders) return [];
  const { fromPage, sides } = section.borders;
  // How far a border lies from the paper's edge. The space counts inwards from that edge with
  // `fromPage`, otherwise outwards from the margin: margin 72 and space 4 give 68.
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

/**
 * The body comes last, so it lies over header and footer and gets the budget that they leave.
 */
function drawPage(page: LayoutPage, pen: Pen): RenderedPage {
  const { width, height, left, top, headerDistance } = page.section;
  const items = pageBorderItems(page.section).concat(
    fragmentItems(page.header, left, headerDistance, pen),
    fragmentItems(page.footer, left, page.footerTop, pen),
    fragmentItems(page, left, top, pen),
  );
  return { width, height, items: joinRules(items) };
}

/** The pages of a .docx file as they would print, with the places that can be filled. */
export function renderWord(
  bytes: Uint8Array,
  { metrics, marks = [], isEditable = false, hasTargets = true }: RenderOptions,
): RenderedPages {
  const { pages: laid, reader, warnings } = layoutWord(bytes, { metrics });
  const pen = { metrics, images: new ImageTable(warnings), budget: new PageBudget(warnings, WORD_WORK) };
  const pages: RenderedPage[] = [];
  for (const page of laid) if (!pen.budget.isSpent) pages.push(drawPage(page, pen));

  // Places are wanted only on pages that were drawn, so the layout is cut to the same length.
  const shown = laid.slice(0, pages.length);
  return {
    pages,
    images: pen.images.images,
    targets: hasTargets ? collectTargets(shown, reader, metrics) : [],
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
