/*
 * Reads and writes how a sheet is printed: orientation, paper and the number of pages it is fitted
 * to. The values live as attributes in the sheet's XML tree, and fitting is spread over two
 * elements, a switch below sheetPr and the page counts on pageSetup. Readers take defaults for
 * what is absent and leave the tree alone. Writers create the elements they need at the place the
 * format demands, then mark the sheet as changed.
 */
import type { PageFit, PageOrientation, PaperName } from '@qor/core/editing';
import { attribute, first, isYes, localName, sibling, type XmlElement } from '../xml';
import type { Sheet } from './sheet';

/** The numbers under which a workbook knows the papers. */
export const PAPER_SIZES: Readonly<Record<PaperName, number>> = { A4: 9, A3: 8, A5: 11, Letter: 1, Legal: 5 };

/** The children of a worksheet that stand behind its page setup. */
const AFTER_PAGE_SETUP = new Set([
  'headerFooter',
  'rowBreaks',
  'colBreaks',
  'customProperties',
  'cellWatches',
  'ignoredErrors',
  'smartTags',
  'drawing',
  'drawingHF',
  'legacyDrawing',
  'legacyDrawingHF',
  'picture',
  'oleObjects',
  'controls',
  'webPublishItems',
  'tableParts',
  'extLst',
]);
/**
 * The children of sheetPr have a fixed order too, in which pageSetUpPr comes after these two.
 */
const BEFORE_PAGE_FIT = new Set(['tabColor', 'outlinePr']);

/** How many pages down each fit allows, 0 for any number. */
const PAGES_DOWN: Readonly<Record<Exclude<PageFit, 'none'>, string>> = {
  width: '0',
  page: '1',
  twoPages: '2',
};

/** Puts a new child before the first of the others that must follow it. */
function addChild(parent: XmlElement, child: XmlElement, isAfter: (name: string) => boolean): XmlElement {
  // Text between the elements is passed over; when no element has to follow, the child goes to the
  // end.
  const place = parent.children.findIndex((other) => typeof other !== 'string' && isAfter(localName(other)));
  parent.children.splice(place < 0 ? parent.children.length : place, 0, child);
  return child;
}

function pageSetup({ root }: Sheet): XmlElement {
  // A pageSetup without paperSize means Letter in the format, so a new one names A4, which is also
  // what readPaper answers when there is none.
  return (
    first(root, 'pageSetup') ??
    addChild(root, sibling(root, 'pageSetup', { paperSize: String(PAPER_SIZES.A4) }), (name) =>
      AFTER_PAGE_SETUP.has(name),
    )
  );
}

function pageFit({ root }: Sheet): XmlElement {
  // Every element has to follow sheetPr, so it is put before the first one.
  const properties = first(root, 'sheetPr') ?? addChild(root, sibling(root, 'sheetPr'), () => true);
  return (
    first(properties, 'pageSetUpPr') ??
    addChild(properties, sibling(properties, 'pageSetUpPr'), (name) => !BEFORE_PAGE_FIT.has(name))
  );
}

export function readOrientation({ root }: Sheet): PageOrientation {
  return attribute(first(root, 'pageSetup'), 'orientation') === 'landscape' ? 'landscape' : 'portrait';
}

export function writeOrientation(sheet: Sheet, orientation: PageOrientation): void {
  pageSetup(sheet).attributes.orientation = orientation;
  sheet.markChanged();
}

export function readPaper({ root }: Sheet): number {
  // A missing, unreadable or zero number counts as A4.
  return Number(attribute(first(root, 'pageSetup'), 'paperSize')) || PAPER_SIZES.A4;
}

export function writePaper(sheet: Sheet, paper: number): void {
  pageSetup(sheet).attributes.paperSize = String(paper);
  sheet.markChanged();
}

export function readFit({ root }: Sheet): PageFit {
  // The page counts mean nothing while this switch is off, so it is asked first.
  if (!isYes(attribute(first(root, 'sheetPr', 'pageSetUpPr'), 'fitToPage'))) return 'none';
  // A missing fitToHeight stands for one page. Counts other than 0 and 2, such as 3, are reported
  // as 'page'.
  const pagesDown = Number(attribute(first(root, 'pageSetup'), 'fitToHeight') ?? 1);
  if (pagesDown === 0) return 'width';
  return pagesDown === 2 ? 'twoPages' : 'page';
}

export function writeFit(sheet: Sheet, fit: PageFit): void {
  const isFitted = fit === 'none' ? undefined : '1';
  pageFit(sheet).attributes.fitToPage = isFitted;
  // For 'none' both counts are unset along with the switch, so that no old count is left.
  // 'twoPages' writes a width of 1 and a height of 2.
  const { attributes } = pageSetup(sheet);
  attributes.fitToWidth = isFitted;
  attributes.fitToHeight = fit === 'none' ? undefined : PAGES_DOWN[fit];
  sheet.markChanged();
}

/** Whether the file says how the sheet is printed; if not, the program that prints it decides. */
export function hasPageSetup(sheet: Sheet): boolean {
  // The paper alone doesn't count: a pageSetup with nothing but paperSize gives false.
  return Boolean(attribute(first(sheet.root, 'pageSetup'), 'orientation')) || readFit(sheet) !== 'none';
}
