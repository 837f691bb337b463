/*
 * Turns laid out pages into the bytes of a workbook with a single sheet. `arrange` gives the
 * shared column and row edges, a grid takes the frames and texts, and a print plan fits margins
 * and scale to the paper before the sheet's XML is put together and packed. What cannot be carried
 * over is reported through the caller's `warnings`, which the steps add to as they go. Sheet edges
 * are in pixels, while pages, margins and picture sizes are in points.
 */
import { columnName } from '@qor/core/cells';
import { clamp } from '@qor/core/numbers';
import { POINTS_PER_INCH, POINTS_PER_PIXEL } from '@qor/core/units';
import { NewPackage, RELATIONSHIPS_NAMESPACE, SPREADSHEET_NAMESPACE } from '../../new-package';
import type { Warnings } from '../../page-items';
import { element, type XmlElement } from '../../xml';
import type { LayoutFragment } from '../layout/fragment';
import type { Insets, Size, WordSection } from '../reading/blocks';
import { addDrawing, DRAWING_PATH, isDrawable } from './drawing';
import { type Arrangement, arrange, hasText } from './geometry';
import { columnNodes, Grid, rowNodes } from './grid';
import { countedList, StyleTable } from './style-table';

const SHEET_NAME = 'Mẫu';
/**
 * Relative to "xl/", as the workbook's relationships need it; part names put "xl/" in front.
 */
const SHEET_PATH = 'worksheets/sheet1.xml';
const WORKBOOK = 'xl/workbook.xml';
const NAMESPACES = { xmlns: SPREADSHEET_NAMESPACE, 'xmlns:r': RELATIONSHIPS_NAMESPACE };
/**
 * The zero-based index of column XFD, the last one Excel has, so that a break runs across the
 * whole sheet.
 */
const LAST_COLUMN_INDEX = '16383';

/** In points, with Excel's number for each: A4, Letter, Legal, A3, A5 and B5. */
const PAPER_SIZES = [
  { short: 595, long: 842, number: 9 },
  { short: 612, long: 792, number: 1 },
  { short: 612, long: 1008, number: 5 },
  { short: 842, long: 1191, number: 8 },
  { short: 420, long: 595, number: 11 },
  { short: 516, long: 729, number: 13 },
] as const;
/**
 * In points, for each side. It is small enough that no page can match two of the sizes: A4 and
 * Letter are 17 apart on the short side.
 */
const PAPER_TOLERANCE = 6;

/** Printers differ by a little, and a page that Excel found too large would spill onto a further one. */
const PRINT_SLACK = 1.01;
const RIGHT_SLACK = 14;
const BOTTOM_SLACK = 36;
const FOOTER_HEIGHT = 14;
const MIN_MARGIN = 12;
/** Content that needs more shrinking than this was never meant to fit. */
const MIN_SCALE = 0.85;

interface WorkbookContent {
  pages: readonly LayoutFragment[];
  /** The page setup to print with. */
  section: Size & Insets & Pick<WordSection, 'headerDistance' | 'footerDistance'>;
  /** In Excel's header notation, or empty. */
  header: string;
  footer: string;
  warnings: Warnings;
}

/**
 * Compares the short and the long side, so a landscape page finds the same paper. Without a match
 * it takes the first entry, which makes the order of `PAPER_SIZES` matter.
 */
function paperNumber({ section: { width, height }, warnings }: WorkbookContent): number {
  const paper = PAPER_SIZES.find(
    ({ short, long }) =>
      Math.abs(short - Math.min(width, height)) < PAPER_TOLERANCE &&
      Math.abs(long - Math.max(width, height)) < PAPER_TOLERANCE,
  );
  if (!paper) warnings.add('paper');
  return (paper ?? PAPER_SIZES[0]).number;
}

interface PrintPlan {
  /** In points, by the attributes of `pageMargins`. */
  margins: Record<string, number>;
  /**
   * Undefined where the sheet prints at full size.
   */
  percent: number | undefined;
  /** The pixels of the sheet that fit across a page. */
  across: number;
}

/**
 * Margins give way first, and the sheet is shrunk only if that is not enough. With A4 and margins
 * of 72 points, the right one falls to 58 and 620 pixels remain; a sheet 680 wide then gives 620 /
 * 686.8 = 0.902, so 90 percent.
 */
function planPrint({ section, pages }: WorkbookContent, { overhang, columns }: Arrangement): PrintPlan {
  // The bottom margin may shrink by 36 points, but has to leave the footer its distance and a
  // line. With a margin of 72 and a distance of 36, this is max(50, 36) = 50.
  const aboveFooter = Math.max(section.footerDistance + FOOTER_HEIGHT, section.bottom - BOTTOM_SLACK);
  const margins = {
    left: Math.max(0, section.left - overhang),
    right: Math.max(MIN_MARGIN, section.right - RIGHT_SLACK),
    top: section.top,
    bottom: clamp(section.bottom, MIN_MARGIN, aboveFooter),
    header: section.headerDistance,
    footer: section.footerDistance,
  };
  const room = (section.width - margins.left - margins.right) / POINTS_PER_PIXEL;
  // The width is compared in pixels and the height in points, each with its own kind. The tallest
  // page decides, as one scale holds for the whole sheet.
  const scale = Math.min(
    room / (columns.at(-1)! * PRINT_SLACK),
    (section.height - margins.top - margins.bottom) /
      (Math.max(...pages.map(({ height }) => height)) * PRINT_SLACK),
  );
  // Rounded down, since rounding up could push the last column or row onto a further page. Content
  // is never enlarged, and below the limit it keeps its full size and may run over.
  const percent = scale > MIN_SCALE && scale < 1 ? Math.floor(scale * 100) : undefined;
  return { margins, percent, across: Math.floor((room * 100) / (percent ?? 100)) };
}

/** Only the sheet's own columns are printed, so one more holds the pictures that reach further across the page. */
function withPictureColumn({ columns, pictures }: Arrangement, { across }: PrintPlan): readonly number[] {
  // `left` is in pixels but `width` in points. Without pictures the reach is 0 and the columns
  // stay as they are.
  const reach = pictures.reduce(
    (most, { left, width }) => Math.max(most, left + width / POINTS_PER_PIXEL),
    0,
  );
  // Kept one pixel short of what fits, so that the added column cannot cause a further page
  // itself.
  const edge = Math.min(Math.ceil(reach), across - 1);
  return edge > columns.at(-1)! ? [...columns, edge] : columns;
}

/** Without it LibreOffice prints the columns beside a line that fills its cell: a blank page for every page. */
function printArea(columnCount: number): XmlElement {
  const area = `'${SHEET_NAME}'!$A:$${columnName(Math.max(1, columnCount))}`;
  return element('definedNames', {}, [
    element('definedName', { name: '_xlnm.Print_Area', localSheetId: '0' }, [area]),
  ]);
}

function headerFooter({ header, footer }: WorkbookContent): XmlElement {
  const texts = Object.entries({ oddHeader: header, oddFooter: footer }).filter(([, text]) => text !== '');
  return element(
    'headerFooter',
    {},
    texts.map(([name, text]) => element(name, {}, [text])),
  );
}

function rowBreaks({ breaks, rows }: Arrangement): XmlElement {
  // `id` is the number of rows above the break, which equals the index of its edge. Each break
  // must therefore be exactly one of the values in `rows`.
  const nodes = breaks.map((top) =>
    element('brk', { id: String(rows.indexOf(top)), max: LAST_COLUMN_INDEX, man: '1' }),
  );
  return element('rowBreaks', { count: String(nodes.length), manualBreakCount: String(nodes.length) }, nodes);
}

function filledGrid({ columns, rows, frames, boxes }: Arrangement, warnings: Warnings): Grid {
  const grid = new Grid(columns, rows);
  for (const frame of frames) grid.addFrame(frame);
  // A box is refused when its cells are taken, so earlier boxes win. Losing one without text is
  // not worth a warning.
  for (const box of boxes) if (!grid.addBox(box) && hasText(box)) warnings.add('overlap');
  return grid;
}

/** Excel repairs a sheet in which one of its lists is empty. */
const unlessEmpty = (list: XmlElement) => (list.children.length > 0 ? [list] : []);

function pageNodes(
  content: WorkbookContent,
  arrangement: Arrangement,
  { margins, percent }: PrintPlan,
): XmlElement[] {
  const { section } = content;
  // `pageMargins` is in inches: 72 points become 1. A negative margin becomes 0.
  const inches = Object.entries(margins).map(([side, points]) => [
    side,
    String(Math.max(0, points) / POINTS_PER_INCH),
  ]);
  return [
    element('pageMargins', Object.fromEntries(inches)),
    element('pageSetup', {
      paperSize: String(paperNumber(content)),
      scale: percent?.toString(),
      orientation: section.width > section.height ? 'landscape' : 'portrait',
    }),
    ...unlessEmpty(headerFooter(content)),
    ...unlessEmpty(rowBreaks(arrangement)),
  ];
}

/** A workbook of one sheet that looks like the pages, on screen and on paper. */
export function buildWorkbook(content: WorkbookContent): Uint8Array {
  const arrangement = arrange(content.pages);
  const grid = filledGrid(arrangement, content.warnings);
  const pictures = arrangement.pictures.filter(isDrawable);
  if (pictures.length < arrangement.pictures.length) content.warnings.add('shapes');
  if (pictures.some(({ angle }) => angle)) content.warnings.add('rotation');

  // Planned with the columns of the text, before one is added for pictures, so a picture reaching
  // far out does not shrink the sheet.
  const plan = planPrint(content, arrangement);
  const columns = withPictureColumn({ ...arrangement, pictures }, plan);
  const styles = new StyleTable();
  // The children stand in the order the spreadsheet schema demands. Writing the rows also fills
  // `styles`, so that table may be turned into XML only afterwards.
  const sheet = element('worksheet', NAMESPACES, [
    element('sheetViews', {}, [element('sheetView', { showGridLines: '0', workbookViewId: '0' })]),
    element('sheetFormatPr', { defaultRowHeight: '15' }),
    ...unlessEmpty(element('cols', {}, columnNodes(columns))),
    element('sheetData', {}, rowNodes(arrangement.rows, grid, styles)),
    ...unlessEmpty(
      countedList(
        'mergeCells',
        grid.merges.map((ref) => element('mergeCell', { ref })),
      ),
    ),
    ...pageNodes(content, arrangement, plan),
  ]);
  // Edges are one more than the columns between them.
  return assemble(sheet, styles, { ...arrangement, pictures }, printArea(columns.length - 1));
}

function assemble(
  sheet: XmlElement,
  styles: StyleTable,
  arrangement: Arrangement,
  names: XmlElement,
): Uint8Array {
  const file = new NewPackage();
  // `drawing` has to follow the page setup and the breaks in the schema's order, so it is pushed
  // last, and before the sheet is added to the package.
  if (arrangement.pictures.length > 0) {
    sheet.children.push(element('drawing', { 'r:id': 'rId1' }));
    file.link(`xl/${SHEET_PATH}`, [{ type: 'drawing', target: `../${DRAWING_PATH}` }]);
    addDrawing(file, arrangement);
  }
  const sheets = element('sheets', {}, [
    element('sheet', { name: SHEET_NAME, sheetId: '1', 'r:id': 'rId1' }),
  ]);
  file.link('', [{ type: 'officeDocument', target: WORKBOOK }]);
  file.add(WORKBOOK, 'workbook', element('workbook', NAMESPACES, [sheets, names]));
  // The worksheet stands first because `sheets` refers to it as rId1.
  file.link(WORKBOOK, [
    { type: 'worksheet', target: SHEET_PATH },
    { type: 'styles', target: 'styles.xml' },
  ]);
  file.add(`xl/${SHEET_PATH}`, 'worksheet', sheet);
  file.add('xl/styles.xml', 'styles', styles.toXml());
  return file.save();
}
