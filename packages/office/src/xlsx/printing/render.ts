import type { CellAddress } from '@qor/core/cells';
import type { FontMetrics } from '../../font-metrics';
import { PageBudget } from '../../page-budget';
import { ImageTable, Warnings } from '../../page-items';
import type { PageRect, RenderedPage, RenderedPages, ValueMark } from '../../page-model';
import { recalculate } from '../calculation/calculate';
import type { CellMark } from '../fill';
import type { Sheet } from '../sheet';
import type { SheetPrintLayout } from '../sheet-grid';
import { Workbook } from '../workbook';
import { headerFooterItems } from './header-footer';
import { MAX_PAGES, planSheet } from './plan';
import { measureSheet, type PrintedSheet, type SheetTools } from './printed-sheet';
import { placeOnPage, sheetPageItems } from './sheet-page';

/** For a million characters, more than all pages hold at full size. */
const SIZING_WORK = 5_000_000;

interface SheetPage {
  page: RenderedPage;
  /** It shows nothing but its header and footer. */
  isBlank: boolean;
  place(address: CellAddress): PageRect | null;
}

/** One worksheet as pages, within one rendering. */
class SheetRenderer {
  readonly images: ImageTable;
  readonly #printed: PrintedSheet;

  constructor(sheet: Sheet, tools: SheetTools) {
    this.images = new ImageTable(tools.warnings);
    this.#printed = measureSheet(sheet, tools);
  }

  render(): SheetPage[] {
    const plan = planSheet(this.#printed);
    const scaled = { ...this.#printed, scale: plan.scale };
    const { budget } = scaled;
    const pages: SheetPage[] = [];
    for (const part of plan.parts) {
      if (budget.isSpent) break;
      const cells = sheetPageItems(scaled, plan, part, this.images);
      const margins = headerFooterItems(scaled, plan.page, pages.length, plan.parts.length);
      const items = budget.spendOnItems(margins.length) ? cells.concat(margins) : cells;
      pages.push({
        page: { width: plan.page.width, height: plan.page.height, items, sheet: scaled.sheet.name },
        isBlank: cells.length === 0,
        place: (address) => placeOnPage(scaled, plan, part, address),
      });
    }
    return pages;
  }
}

export function toolsOf(metrics: FontMetrics): SheetTools {
  const warnings = new Warnings();
  return {
    metrics,
    warnings,
    now: new Date(),
    budget: new PageBudget(warnings),
    sizing: new PageBudget(new Warnings(), SIZING_WORK),
  };
}

/**
 * How a sheet prints, and how tall its rows are then. For a name that no sheet has, the first one that people see;
 * failing that, the first.
 */
export function pageLayout(
  workbook: Workbook,
  sheetName: string,
  { metrics }: { metrics: FontMetrics },
): SheetPrintLayout & { rowHeight(row: number): number } {
  const sheet =
    workbook.sheet(sheetName) ?? workbook.sheets.find(({ isHidden }) => !isHidden) ?? workbook.sheets[0]!;
  const printed = measureSheet(sheet, toolsOf(metrics));
  const { across, down, scale } = planSheet(printed);
  // The plan has measured most rows, which is what takes the time.
  const rowHeight = (row: number) => printed.rows.span(row, row);
  return { across, down, scale: Math.round(scale * 100) / 100, rowHeight };
}

/** On the first page that shows its cell; `offset` is the number of pages before these. */
function placeMark({ key, address }: CellMark, pages: readonly SheetPage[], offset: number): ValueMark[] {
  for (const [index, { place }] of pages.entries()) {
    const rect = place(address);
    if (rect) return [{ key, page: offset + index, rects: [rect] }];
  }
  return [];
}

/**
 * The visible sheets of a workbook as they would print: an empty one gives no page, unless all are empty. `marks`
 * are the cells whose places the caller wants.
 */
export function renderExcel(
  bytes: Uint8Array,
  { metrics, marks = [] }: { metrics: FontMetrics; marks?: readonly CellMark[] },
): RenderedPages {
  const workbook = Workbook.open(bytes);
  const tools = toolsOf(metrics);
  // Programs that write workbooks without showing them leave the results to whoever opens the file.
  recalculate(workbook, { now: tools.now, onlyMissing: true });
  const { warnings, budget } = tools;
  const pages: RenderedPage[] = [];
  let blank: RenderedPage | undefined;
  const images: Record<string, string> = {};
  const placed: ValueMark[] = [];
  for (const sheet of workbook.sheets) {
    if (sheet.isHidden) continue;
    if (pages.length >= MAX_PAGES || budget.isSpent) {
      warnings.add('truncated');
      break;
    }
    const renderer = new SheetRenderer(sheet, tools);
    const sheetPages = renderer.render();
    const ownMarks = marks.flatMap((mark) =>
      mark.sheet === sheet.name ? placeMark(mark, sheetPages, pages.length) : [],
    );
    if (ownMarks.length === 0 && sheetPages.every(({ isBlank }) => isBlank)) {
      blank ??= sheetPages[0]?.page;
      continue;
    }
    for (const mark of ownMarks) placed.push(mark);

    // Every sheet numbers its pictures from 1.
    const prefix = `s${pages.length}`;
    for (const [id, address] of Object.entries(renderer.images.images)) {
      images[prefix + id] = address;
      budget.spendOnPicture(address);
    }
    for (const { page } of sheetPages) {
      for (const item of page.items) if (item.type === 'image') item.image = prefix + item.image;
      pages.push(page);
    }
  }
  return {
    pages: pages.length === 0 && blank ? [blank] : pages,
    images,
    targets: [],
    marks: placed,
    warnings: warnings.list(),
    missingFonts: [...metrics.missing],
  };
}
