import type { CellAddress } from '@qor/core/cells';
import type { FontMetrics } from '../../font-metrics';
import { PageBudget } from '../../page-budget';
import { ImageTable, Warnings } from '../../page-items';
import type { PageRect, RenderedPage, RenderedPages, ValueMark } from '../../page-model';
import type { CellMark } from '../fill';
import type { Sheet } from '../sheet';
import type { SheetPrintLayout } from '../sheet-grid';
import { Workbook } from '../workbook';
import { headerFooterItems } from './header-footer';
import { MAX_PAGES, planSheet, type SheetPrintPlan } from './plan';
import { measureSheet, type PrintedSheet } from './printed-sheet';
import { placeOnPage, sheetPageItems } from './sheet-page';

interface SheetPage {
  page: RenderedPage;
  place(address: CellAddress): PageRect | null;
}

/** One worksheet as pages, within one rendering. */
class SheetRenderer {
  readonly images: ImageTable;
  readonly #printed: PrintedSheet;

  constructor(sheet: Sheet, { metrics, warnings }: { metrics: FontMetrics; warnings: Warnings }) {
    this.images = new ImageTable(warnings);
    this.#printed = measureSheet(sheet, metrics, warnings);
  }

  plan(): SheetPrintPlan {
    return planSheet(this.#printed);
  }

  render(budget: PageBudget): SheetPage[] {
    const plan = this.plan();
    const scaled = { ...this.#printed, scale: plan.scale, budget };
    const pages: SheetPage[] = [];
    for (const part of plan.parts) {
      if (budget.isSpent) break;
      const cells = sheetPageItems(scaled, plan, part, this.images);
      const margins = headerFooterItems(scaled, plan.page, pages.length + 1, plan.parts.length);
      const items = budget.spendOnItems(margins.length) ? cells.concat(margins) : cells;
      pages.push({
        page: { width: plan.page.width, height: plan.page.height, items, sheet: scaled.sheet.name },
        place: (address) => placeOnPage(scaled, plan, part, address),
      });
    }
    return pages;
  }
}

/** How a sheet prints. For a name that no sheet has, the first one that people see; failing that, the first. */
export function pageLayout(
  bytes: Uint8Array,
  sheetName: string,
  { metrics }: { metrics: FontMetrics },
): SheetPrintLayout {
  const workbook = Workbook.open(bytes);
  const sheet =
    workbook.sheet(sheetName) ?? workbook.sheets.find(({ isHidden }) => !isHidden) ?? workbook.sheets[0]!;
  const { across, down, scale } = new SheetRenderer(sheet, { metrics, warnings: new Warnings() }).plan();
  return { across, down, scale: Math.round(scale * 100) / 100 };
}

/** On the first page that shows its cell; `offset` is the number of pages before these. */
function placeMark({ key, address }: CellMark, pages: readonly SheetPage[], offset: number): ValueMark[] {
  for (const [index, { place }] of pages.entries()) {
    const rect = place(address);
    if (rect) return [{ key, page: offset + index, rects: [rect] }];
  }
  return [];
}

/** The visible sheets of a workbook as they would print. `marks` are the cells whose places the caller wants. */
export function renderExcel(
  bytes: Uint8Array,
  { metrics, marks = [] }: { metrics: FontMetrics; marks?: readonly CellMark[] },
): RenderedPages {
  const warnings = new Warnings();
  const budget = new PageBudget(warnings);
  const pages: RenderedPage[] = [];
  const images: Record<string, string> = {};
  const placed: ValueMark[] = [];
  for (const sheet of Workbook.open(bytes).sheets) {
    if (sheet.isHidden) continue;
    if (pages.length >= MAX_PAGES || budget.isSpent) {
      warnings.add('truncated');
      break;
    }
    const renderer = new SheetRenderer(sheet, { metrics, warnings });
    const sheetPages = renderer.render(budget);
    for (const mark of marks)
      if (mark.sheet === sheet.name) placed.push(...placeMark(mark, sheetPages, pages.length));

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
    pages,
    images,
    targets: [],
    marks: placed,
    warnings: warnings.list(),
    missingFonts: [...metrics.missing],
  };
}
