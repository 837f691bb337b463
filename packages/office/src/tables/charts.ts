/*
 * Turns table charts into the XML from which a spreadsheet program draws them itself. dataSheet
 * stacks the numbers of the charts on one sheet and returns the header row of each; chartXml takes
 * that row and points its series at the cells below it; drawingXml sets the frames of the charts
 * on a sheet. The place given to chartXml must be the one that dataSheet returned for the same
 * chart, or its references lead to other numbers. Slice colours and axis steps come from the rules
 * shared with the drawn pages.
 */
import { columnName } from '@qor/core/cells';
import type { ChartSeries, TableChart, TableValue } from '@qor/core/tables';
import { EMU_PER_PIXEL } from '../drawingml/markup';
import { DRAWINGML, RELATIONSHIPS_NAMESPACE } from '../new-package';
import { element, type XmlElement } from '../xml';
import type { WrittenElement } from '../xml-writer';
import { GRID_COLOR, sliceColor, valueAxis } from './chart-rules';
import type { ChartAnchor, LayoutRow } from './sheet-layout';
import { COLORS, LOOKS, TYPEFACE } from './style-sheet';
import { bareWorksheet, sheetPrefix } from './worksheet';

/**
 * The native charts of a workbook, in DrawingML. Every list of children here is a sequence of the schema
 * (ECMA-376, 21.2): Excel drops a chart whose elements stand in another order.
 */

/** The hidden sheet that holds the numbers of all charts. */
export const DATA_SHEET = 'Dữ liệu biểu đồ';

const CHART_NAMESPACE = `${DRAWINGML}/chart`;
const COMMON_NAMESPACES = { 'xmlns:a': `${DRAWINGML}/main`, 'xmlns:r': RELATIONSHIPS_NAMESPACE };

/**
 * The most categories that get a label on a line chart's axis; the ones between are skipped.
 */
const MAX_LABELS = 10;
const LANGUAGE = 'vi-VN';
const INK = '3B4644';
const AXIS_COLOR = 'C3CCCA';
const FRAME_COLOR = 'D9DEDD';
/**
 * The two ids tie a line chart together: the plot lists both, each axis carries its own and names
 * the other as the one it crosses.
 */
const CATEGORY_AXIS = 1;
const VALUE_AXIS = 2;

/** The number of a chart's header row in the data sheet. */
type DataPlace = number;

const group = (name: string, ...children: (XmlElement | string)[]) => element(name, {}, children);
/**
 * Most chart settings are an empty element with a single "val" attribute, which this builds.
 */
const setting = (name: string, value: string | number) => element(name, { val: String(value) });
const solidFill = (color: string) => group('a:solidFill', setting('a:srgbClr', color.toUpperCase()));
/** The width is in EMU. */
const outline = (width: number, color: string) => element('a:ln', { w: String(width) }, [solidFill(color)]);
const typeface = () => element('a:latin', { typeface: TYPEFACE });

/**
 * The header row starts with an empty cell above the categories, then come the series names. A
 * series shorter than the categories is filled up with 0. The references in seriesXml rely on this
 * shape: categories in column 1, series from column 2.
 */
function chartRows({ categories, series }: TableChart): TableValue[][] {
  return [
    ['', ...series.map(({ name }) => name)],
    ...categories.map((category, index) => [category, ...series.map(({ values }) => values[index] ?? 0)]),
  ];
}

/** The charts' numbers one under the other, an empty row after each. */
export function dataSheet(charts: readonly TableChart[]): { root: WrittenElement; places: DataPlace[] } {
  const rows: LayoutRow[] = [];
  const places = charts.map((chart) => {
    // Rows count from 1. A first chart with 3 categories takes a header, 3 rows and the empty one,
    // so it stands at 1 and the next at 6.
    const place = rows.length + 1;
    for (const values of [...chartRows(chart), []]) {
      rows.push({ cells: values.map((value) => [value, LOOKS.plain]) });
    }
    return place;
  });
  return { root: bareWorksheet(rows), places };
}

/**
 * An absolute reference into the data sheet: column 1 from 2 to 4 gives $A$2:$A$4. Without a
 * bottom, or with one that is not below the top, it names a single cell.
 */
function reference(column: number, top: number, bottom = top): XmlElement {
  const cell = (row: number) => `$${columnName(column)}$${row}`;
  return group('c:f', sheetPrefix(DATA_SHEET) + (bottom > top ? `${cell(top)}:${cell(bottom)}` : cell(top)));
}

/** Previews and protected views draw a chart from these copies, without looking at the cells. */
function cachedPoints(values: readonly (string | number)[]): XmlElement[] {
  // Points are numbered from 0, and the count in front must agree with them.
  const points = values.map((value, index) =>
    element('c:pt', { idx: String(index) }, [group('c:v', String(value))]),
  );
  return [setting('c:ptCount', values.length), ...points];
}

const textReference = (cells: XmlElement, texts: readonly string[]) =>
  group('c:strRef', cells, group('c:strCache', ...cachedPoints(texts)));

interface SeriesParts {
  /** What the kind of chart puts before the numbers, and what after them. */
  look: XmlElement[];
  /**
   * For elements that the schema wants after the values, such as the smoothing of a line.
   */
  end?: XmlElement[];
}

/**
 * Each text or number goes in twice, as a reference to the data sheet and as a cached copy. Name,
 * look, categories, values and end must keep this order.
 */
function seriesXml(chart: TableChart, place: DataPlace, index: number, parts: SeriesParts): XmlElement {
  const { name, values } = chart.series[index]!;
  // Column 1 holds the categories, so series 0 stands in column 2.
  const column = index + 2;
  // The numbers begin right under the header: a chart at row 6 with 3 categories covers rows 7 to
  // 9.
  const points = (of: number) => reference(of, place + 1, place + chart.categories.length);
  const cache = group('c:numCache', group('c:formatCode', 'General'), ...cachedPoints(values));
  return group(
    'c:ser',
    setting('c:idx', index),
    setting('c:order', index),
    group('c:tx', textReference(reference(column, place), [name])),
    ...parts.look,
    group('c:cat', textReference(points(1), chart.categories)),
    group('c:val', group('c:numRef', points(column), cache)),
    ...(parts.end ?? []),
  );
}

/** The size is in hundredths of a point. */
function textProperties(size: number, color = INK, isBold = false): XmlElement {
  // Text settings of a chart live in the default run properties of an otherwise empty paragraph,
  // so the paragraph is needed although it holds no text.
  const run = element('a:defRPr', { sz: String(size), b: isBold ? '1' : '0' }, [
    solidFill(color),
    typeface(),
  ]);
  const paragraph = group('a:p', group('a:pPr', run), element('a:endParaRPr', { lang: LANGUAGE }));
  return group('c:txPr', group('a:bodyPr'), paragraph);
}

/**
 * Draws the first series alone, since a ring has one value for each category. It returns a list so
 * that chartXml can spread it like the plot and axes of a line chart.
 */
function doughnut(chart: TableChart, place: DataPlace): XmlElement[] {
  // One entry per category overrides the automatic colour, by the same index that colours the
  // slice on a page. The white outline of 19,050 EMU, 1.5 points, parts the slices.
  const slices = chart.categories.map((_, index) =>
    group(
      'c:dPt',
      setting('c:idx', index),
      setting('c:bubble3D', 0),
      group('c:spPr', solidFill(sliceColor(chart, index)), outline(19_050, COLORS.white)),
    ),
  );
  // Only the value is switched on; the other flags are written out as 0 so that no default of the
  // program adds to the label.
  const labels = group(
    'c:dLbls',
    textProperties(1000, COLORS.white, true),
    setting('c:showLegendKey', 0),
    setting('c:showVal', 1),
    setting('c:showCatName', 0),
    setting('c:showSerName', 0),
    setting('c:showPercent', 0),
    setting('c:showBubbleSize', 0),
    setting('c:showLeaderLines', 0),
  );
  const ring = group(
    'c:doughnutChart',
    setting('c:varyColors', 1),
    seriesXml(chart, place, 0, { look: [...slices, labels] }),
    setting('c:firstSliceAng', 0),
    setting('c:holeSize', 62),
  );
  return [ring];
}

/**
 * Widths are in EMU, 12,700 to the point: the line is 2.25 points wide, the rim of a dot 0.75.
 */
function lineLook({ color }: ChartSeries): SeriesParts {
  const line = element('a:ln', { w: '28575', cap: 'rnd' }, [solidFill(color), group('a:round')]);
  const dot = group('c:spPr', solidFill(color), outline(9525, COLORS.white));
  return {
    look: [
      group('c:spPr', line),
      group('c:marker', setting('c:symbol', 'circle'), setting('c:size', 5), dot),
    ],
    end: [setting('c:smooth', 0)],
  };
}

/** The stretch of elements that both kinds of axis share. */
function axisLabels(formatCode: string, line: XmlElement, crossedAxis: number): XmlElement[] {
  // Each caller puts these between its own leading and trailing elements, which keeps the order
  // right for both axes. With sourceLinked at 0 the format given here counts, not that of the
  // cells.
  return [
    element('c:numFmt', { formatCode, sourceLinked: '0' }),
    setting('c:majorTickMark', 'none'),
    setting('c:minorTickMark', 'none'),
    setting('c:tickLblPos', 'nextTo'),
    group('c:spPr', line),
    textProperties(900),
    setting('c:crossAx', crossedAxis),
    setting('c:crosses', 'autoZero'),
  ];
}

function lines(chart: TableChart, place: DataPlace): XmlElement[] {
  // Labels every so many categories: 10 or fewer give 1, while 31 give 4, which labels categories
  // 0, 4, 8 up to 28.
  const every = Math.ceil(chart.categories.length / MAX_LABELS);
  const plot = group(
    'c:lineChart',
    setting('c:grouping', 'standard'),
    setting('c:varyColors', 0),
    ...chart.series.map((series, index) => seriesXml(chart, place, index, lineLook(series))),
    setting('c:marker', 1),
    setting('c:axId', CATEGORY_AXIS),
    setting('c:axId', VALUE_AXIS),
  );
  const categories = group(
    'c:catAx',
    setting('c:axId', CATEGORY_AXIS),
    group('c:scaling', setting('c:orientation', 'minMax')),
    setting('c:delete', 0),
    setting('c:axPos', 'b'),
    ...axisLabels('General', outline(9525, AXIS_COLOR), VALUE_AXIS),
    setting('c:tickLblSkip', every),
    setting('c:tickMarkSkip', every),
    setting('c:noMultiLvlLbl', 1),
  );
  // The axis starts at 0 and steps by the same rule as on a page. Its own line is hidden, as the
  // grid lines already show the heights.
  const values = group(
    'c:valAx',
    setting('c:axId', VALUE_AXIS),
    group('c:scaling', setting('c:orientation', 'minMax'), setting('c:min', 0)),
    setting('c:delete', 0),
    setting('c:axPos', 'l'),
    group('c:majorGridlines', group('c:spPr', outline(6350, GRID_COLOR))),
    ...axisLabels('#,##0', group('a:ln', group('a:noFill')), CATEGORY_AXIS),
    setting('c:majorUnit', valueAxis(chart.series).step),
  );
  return [plot, categories, values];
}

function chartTitle(title: string): XmlElement {
  // Given both to the paragraph's default and to the run, so the two cannot drift apart.
  const size = { sz: '1200', b: '1' };
  const look = element('a:rPr', { lang: LANGUAGE, ...size }, [solidFill(INK), typeface()]);
  const paragraph = group(
    'a:p',
    group('a:pPr', element('a:defRPr', size)),
    group('a:r', look, group('a:t', title)),
  );
  return group(
    'c:title',
    group('c:tx', group('c:rich', group('a:bodyPr'), paragraph)),
    setting('c:overlay', 0),
  );
}

export function chartXml(chart: TableChart, place: DataPlace): XmlElement {
  const isDoughnut = chart.kind === 'doughnut';
  // Cells of a hidden sheet count as not visible, so plotVisOnly must stay 0: with 1, the charts
  // would lose the numbers that they take from the data sheet.
  const content = group(
    'c:chart',
    chartTitle(chart.title),
    setting('c:autoTitleDeleted', 0),
    group('c:plotArea', group('c:layout'), ...(isDoughnut ? doughnut : lines)(chart, place)),
    group(
      'c:legend',
      setting('c:legendPos', isDoughnut ? 'r' : 'b'),
      setting('c:overlay', 0),
      textProperties(1000),
    ),
    setting('c:plotVisOnly', 0),
    setting('c:dispBlanksAs', 'gap'),
  );
  return element('c:chartSpace', { 'xmlns:c': CHART_NAMESPACE, ...COMMON_NAMESPACES }, [
    setting('c:roundedCorners', 0),
    content,
    group('c:spPr', solidFill(COLORS.white), outline(9525, FRAME_COLOR)),
  ]);
}

/**
 * The first chart gets relationship rId1, shape id 2 and the name "Chart 1". Shape ids have to
 * differ within a drawing.
 */
function anchorNode({ column, offset, row, width, height }: ChartAnchor, index: number): XmlElement {
  const emu = (pixels: number) => String(pixels * EMU_PER_PIXEL);
  const chart = element('c:chart', { 'xmlns:c': CHART_NAMESPACE, 'r:id': `rId${index + 1}` });
  // The zero offset and size are placeholders that the format demands; place and size come from
  // the anchor around the frame.
  const frame = element('xdr:graphicFrame', { macro: '' }, [
    group(
      'xdr:nvGraphicFramePr',
      element('xdr:cNvPr', { id: String(index + 2), name: `Chart ${index + 1}` }),
      group('xdr:cNvGraphicFramePr'),
    ),
    group('xdr:xfrm', element('a:off', { x: '0', y: '0' }), element('a:ext', { cx: '0', cy: '0' })),
    group('a:graphic', element('a:graphicData', { uri: CHART_NAMESPACE }, [chart])),
  ]);
  // Tied to one cell only, the chart moves with that cell but keeps its size when columns or rows
  // are resized. The format counts column and row from 0, so the anchor must do so too.
  return group(
    'xdr:oneCellAnchor',
    group(
      'xdr:from',
      group('xdr:col', String(column)),
      group('xdr:colOff', emu(offset)),
      group('xdr:row', String(row)),
      group('xdr:rowOff', '0'),
    ),
    element('xdr:ext', { cx: emu(width), cy: emu(height) }),
    frame,
    group('xdr:clientData'),
  );
}

/** The drawing part of one sheet. Its relationships "rId1", "rId2" and so on must lead to the charts in this order. */
export function drawingXml(anchors: readonly ChartAnchor[]): XmlElement {
  const namespaces = { 'xmlns:xdr': `${DRAWINGML}/spreadsheetDrawing`, ...COMMON_NAMESPACES };
  return element('xdr:wsDr', namespaces, anchors.map(anchorNode));
}
