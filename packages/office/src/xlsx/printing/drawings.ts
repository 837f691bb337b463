/*
 * Turns the drawing part of a worksheet into pictures, shapes and texts measured in sheet points,
 * and later sets each of them on a page at that page's offset and scale. Anchors are first
 * resolved to boxes through the column and row positions, then each node is drawn by its element
 * name; groups recurse into their members, and a diagram opens a second reader on its own part. A
 * map of controls by shape id decides which shapes are drawn as controls instead, so the older VML
 * controls must be added to it before their anchors are drawn. One budget and one set of warnings
 * are shared by the whole run.
 */
import { MAX_COLUMN, MAX_ROW, parseCell } from '@qor/core/cells';
import { clamp } from '@qor/core/numbers';
import type { Relationship } from '../../archive';
import { diagramPart, EMU_PER_POINT, embeddedPicture, pointsAt } from '../../drawingml/markup';
import {
  type Box,
  boxOf,
  liesOnItsSide,
  onItsSide,
  rectOf,
  stretch,
  textBoxOf,
  transformOf,
  turnedBox,
} from '../../drawingml/outlines';
import { type Graphic, graphicItems, type PlacedDrawing, turned } from '../../drawingml/placed-drawing';
import { pictureGraphics, shapeGraphics } from '../../drawingml/shapes';
import { TextBox } from '../../drawingml/text-box';
import { Theme } from '../../drawingml/theme';
import type { Font, FontMetrics } from '../../font-metrics';
import type { PageBudget } from '../../page-budget';
import type { ImageTable, Warnings } from '../../page-items';
import type { PageFont, PageItem, PageRect, TextItem } from '../../page-model';
import {
  attribute,
  element,
  elements,
  first,
  isNamed,
  isYes,
  localName,
  textOf,
  type XmlElement,
} from '../../xml';
import type { Sheet } from '../sheet';
import { scaledFont } from './cell-text';
import { isNo, markOf, readObjects, readOlderControls, type SheetObject } from './form-controls';

/**
 * Compared with local names, without prefix. The same set decides which alternative of an
 * `mc:AlternateContent` is taken, so a name added here also changes that choice.
 */
const DRAWN = new Set(['pic', 'sp', 'cxnSp', 'graphicFrame', 'grpSp']);
/**
 * Kinds that can be drawn without a saved picture. `markOf` gives a square to whatever is neither
 * "Radio" nor "Label", so a new kind needs a case there too.
 */
const SHOWN_CONTROLS = new Set(['CheckBox', 'Radio', 'Label']);
const BLACK = '000000';
/** Of a text whose file states no size. */
const TEXT_POINTS = 11;
type Relationships = ReadonlyMap<string, Relationship>;

/** A picture, shape, line or text in sheet points: from the top-left corner of A1, before any scaling. */
export interface SheetDrawing extends PlacedDrawing {
  /**
   * The far edges of the box before any turn. The print plan reads them to see how many columns
   * and rows a drawing needs.
   */
  x1: number;
  y1: number;
  texts?: readonly TextItem[];
}

/** Where a column or a row begins, by its number from 1. */
interface Positions {
  x(column: number): number;
  y(row: number): number;
}

/** An `xdr:from` or `xdr:to`. It counts from 0, and is held to the sheet: its numbers decide how far an axis grows. */
function cornerOf(marker: XmlElement, positions: Positions): { x: number; y: number } {
  const read = (name: string) => {
    const value = Number(textOf(first(marker, name)));
    return Number.isFinite(value) ? value : 0;
  };
  // A `col` of 3 asks for column 4. The highest value allowed, `count` itself, asks for one past
  // the last, whose start is the far edge of the sheet.
  const index = (name: string, count: number) => clamp(Math.trunc(read(name)), 0, count) + 1;
  // The offsets are in EMU and are not held to the cell, so a large one reaches past it.
  return {
    x: positions.x(index('col', MAX_COLUMN)) + read('colOff') / EMU_PER_POINT,
    y: positions.y(index('row', MAX_ROW)) + read('rowOff') / EMU_PER_POINT,
  };
}

interface DrawingTools {
  metrics: FontMetrics;
  warnings: Warnings;
  budget: PageBudget;
}

interface DrawingPart {
  name: string;
  /** It holds the shapes of a diagram, which stand in another drawing. */
  isDiagram?: boolean;
}

/** Under an `mc:AlternateContent`, what stands in the first alternative that holds anything to draw. */
function drawnIn(node: XmlElement | undefined): XmlElement[] {
  return elements(node).flatMap((child) => {
    if (!isNamed(child, 'AlternateContent')) return child;
    const alternatives = elements(child).map(drawnIn);
    // An alternative may hold shapes, or whole anchors with the shapes one level further down.
    // Looking at both levels lets the same function serve the root of the part, an anchor and a
    // group.
    const isDrawn = (shown: XmlElement) =>
      DRAWN.has(localName(shown)) || drawnIn(shown).some((inside) => DRAWN.has(localName(inside)));
    // Just one alternative is taken, or a shape would be drawn once for the choice and again for
    // its fallback.
    return alternatives.find((shown) => shown.some(isDrawn)) ?? [];
  });
}

/** Where an anchor places its drawing. */
function anchorRect(anchor: XmlElement, positions: Positions): PageRect {
  const [from, to, pos, ext] = ['from', 'to', 'pos', 'ext'].map((name) => first(anchor, name));
  // An anchor has a `from` cell or an absolute `pos`. Without either, the drawing begins at the
  // corner of A1.
  const { x, y } = from
    ? cornerOf(from, positions)
    : { x: pointsAt(pos, 'x') ?? 0, y: pointsAt(pos, 'y') ?? 0 };
  const end = to && cornerOf(to, positions);
  // With a `to` cell the size follows the columns: from 48 to 148 points is 100 wide, and hidden
  // columns can bring it down to 0. Otherwise `ext` states it.
  const width = end ? end.x - x : (pointsAt(ext, 'cx') ?? 0);
  const height = end ? end.y - y : (pointsAt(ext, 'cy') ?? 0);
  return { x, y, width, height };
}

const place = (graphic: Graphic, { x, y, width, height }: PageRect, angle?: number): SheetDrawing => ({
  ...graphic,
  ...{ x0: x, y0: y, x1: x + width, y1: y + height, width, height },
  ...(angle && { angle }),
});

/** A line of text that a `textlink` such as "$B$4" takes from a cell stands in the file as it was when that was saved. */
function linkedBody(shape: XmlElement, sheet: Sheet): XmlElement | undefined {
  const body = first(shape, 'txBody');
  // For "'It''s'!$B$4" the first group is "'It''s'" and the second "$B$4", which become the sheet
  // "It's" and the cell "B4". A range with a colon doesn't match, and the saved text stays.
  const link = /^(?:(.+)!)?([$A-Z\d]+)$/.exec(attribute(shape, 'textlink') ?? '');
  const address = link && parseCell(link[2]!.replaceAll('$', ''));
  const name = link?.[1]?.replace(/^'(.*)'$/, '$1').replaceAll("''", "'");
  const source = name === undefined ? sheet : sheet.workbook.sheet(name);
  const paragraph = first(body, 'p');
  // Whatever can't be followed to an existing cell leaves the text as it was saved.
  if (!body || !paragraph || !address || !source?.cell(address)) return body;
  // The new run keeps the look of the first field or, without one, of the first run.
  const format = first(first(paragraph, 'fld') ?? first(paragraph, 'r'), 'rPr');
  const text = element('t', {}, [source.displayText(address)]);
  const run = element('r', {}, format ? [format, text] : [text]);
  // All paragraphs give way to a single one with the cell's text; the other children of the body,
  // such as `bodyPr`, are kept.
  const rest = elements(body).filter((node) => !isNamed(node, 'p'));
  return element('txBody', {}, [...rest, element('p', {}, [...elements(paragraph, 'pPr'), run])]);
}

/** Reads the drawing part of one sheet. */
class DrawingReader {
  readonly #sheet: Sheet;
  readonly #part: DrawingPart;
  readonly #tools: DrawingTools;
  readonly #theme: Theme;
  readonly #text: TextBox;
  /** Those of the drawing part, and of its sheet. */
  readonly #relationships: Relationships;
  readonly #sheetRelationships: Relationships;
  readonly #objects: Map<string, SheetObject>;

  constructor(sheet: Sheet, part: DrawingPart, tools: DrawingTools) {
    const { archive, partName } = sheet.workbook;
    this.#sheet = sheet;
    this.#part = part;
    this.#tools = tools;
    this.#theme = new Theme(archive.xml(archive.relatedPart(partName, 'theme') ?? ''));
    this.#text = new TextBox({ ...tools, theme: this.#theme, slideNumber: 1 });
    this.#relationships = archive.relationships(part.name);
    this.#sheetRelationships = archive.relationships(sheet.partName);
    this.#objects = readObjects(sheet, this.#sheetRelationships);
  }

  /** Those that the drawing part doesn't have. */
  olderControls(): XmlElement[] {
    // This also writes the controls it finds into `#objects`. Without those entries `#draw` would
    // take their anchors for plain shapes, with no tick or dot.
    return readOlderControls(this.#sheet, this.#sheetRelationships, this.#objects, this.#tools.warnings);
  }

  anchor(anchor: XmlElement, positions: Positions): SheetDrawing[] {
    const node = drawnIn(anchor).find((child) => DRAWN.has(localName(child)));
    if (!node || isNo(attribute(first(anchor, 'clientData'), 'fPrintsWithSheet'))) return [];
    const box = turnedBox(anchorRect(anchor, positions), transformOf(node));
    // Only an anchored drawing needs this step. Members of groups and diagrams go to `#draw` with
    // the box from their own transform.
    return this.#draw(node, liesOnItsSide(box.angle) ? onItsSide(box) : box);
  }

  /** The shapes of the part itself, in the frame whose corner is given. */
  diagram(x: number, y: number): SheetDrawing[] {
    const tree = first(this.#sheet.workbook.archive.xml(this.#part.name), 'spTree');
    // Shapes are moved but not resized: one at 10, 20 in a frame at 100, 50 lands at 110, 70.
    return this.#members(tree, (box) => ({ ...box, x: x + box.x, y: y + box.y }));
  }

  #members(parent: XmlElement | undefined, map: (box: Box) => Box): SheetDrawing[] {
    return drawnIn(parent).flatMap((member) => {
      // A member whose transform gives no box has no place and is left out.
      const box = DRAWN.has(localName(member)) && boxOf(transformOf(member));
      return box ? this.#draw(member, map(box)) : [];
    });
  }

  #draw(node: XmlElement, box: Box): SheetDrawing[] {
    // Spent before anything else is looked at, so groups and hidden shapes count as well, and so
    // do the members of each group.
    if (!this.#tools.budget.spendOnShape()) return [];
    const properties = elements(node).find((child) => localName(child).startsWith('nv'));
    const own = first(properties, 'cNvPr');
    const object = this.#objects.get(attribute(own, 'id') ?? '');
    // Must come before the test of `hidden`: for a control only its own print setting counts, even
    // if its shape is marked as hidden.
    if (object) return object.isPrinted ? this.#object(node, object, box) : [];
    if (isYes(attribute(own, 'hidden'))) return [];
    switch (localName(node)) {
      case 'pic':
        return this.#pictures(node, box);
      case 'grpSp':
        return this.#group(node, box);
      case 'graphicFrame':
        return this.#diagram(node, box);
      default:
        return this.#shape(node, box);
    }
  }

  #group(group: XmlElement, outer: Box): SheetDrawing[] {
    const transform = transformOf(group);
    // Members are placed in the group's own coordinates, `chOff` and `chExt`, and are carried from
    // there to the outer box. Without these the two frames are the same.
    const inner = rectOf(first(transform, 'chOff'), first(transform, 'chExt')) ?? outer;
    if (outer.angle) this.#tools.warnings.add('rotation');
    return this.#members(group, (box) => stretch(box, inner, outer));
  }

  /** The shapes of a diagram. Charts and other frames only leave a warning. */
  #diagram(frame: XmlElement, { x, y }: Box): SheetDrawing[] {
    const relIds = first(frame, 'graphic', 'graphicData', 'relIds');
    const name = diagramPart(relIds, this.#sheet.workbook.archive, this.#relationships);
    // One that named itself would be followed without end.
    if (!name || this.#part.isDiagram) {
      this.#tools.warnings.add('charts');
      return [];
    }
    // The new reader has the relationships of the diagram's part but the same tools, so its shapes
    // draw on the same budget.
    return new DrawingReader(this.#sheet, { name, isDiagram: true }, this.#tools).diagram(x, y);
  }

  #pictures(node: XmlElement, box: Box): SheetDrawing[] {
    const picture = embeddedPicture(node, this.#sheet.workbook.archive, this.#relationships);
    const graphics = picture ? pictureGraphics(node, picture, this.#theme) : [];
    return graphics.map((graphic) => place(graphic, box, box.angle));
  }

  #shape(shape: XmlElement, box: Box): SheetDrawing[] {
    const source = { theme: this.#theme, warnings: this.#tools.warnings, plainLine: BLACK };
    // A shape may hold a picture too. If it does, the picture stands in place of the shape's own
    // graphics.
    const pictures = this.#pictures(shape, box);
    const drawn =
      pictures.length > 0
        ? pictures
        : shapeGraphics(shape, box, source).map((graphic) => place(graphic, box, box.angle));
    // Its rows or columns are hidden.
    if (!drawn.some(({ line }) => line) && (box.width <= 0 || box.height <= 0)) return [];
    const room = textBoxOf(shape, box);
    // The lines are laid out in the upright room first and turned with it afterwards.
    const texts = turned(this.#texts(shape, room), room, room.angle);
    return texts.length > 0 ? [...drawn, { ...place({}, box), texts }] : drawn;
  }

  #texts(shape: XmlElement, box: PageRect): TextItem[] {
    const body = linkedBody(shape, this.#sheet);
    return this.#text.items(body, box, {
      bodies: [first(body, 'bodyPr')],
      lists: [first(body, 'lstStyle')],
      bases: [],
      color: this.#theme.schemeColor('tx1') ?? BLACK,
      strong: this.#theme.color(first(shape, 'style', 'fontRef')),
      points: TEXT_POINTS,
    });
  }

  #object(shape: XmlElement, object: SheetObject, box: Box): SheetDrawing[] {
    // The id of the picture comes from the worksheet, so it is looked up there and not among the
    // relationships of the drawing part.
    const { target } = this.#sheetRelationships.get(object.picture ?? '') ?? {};
    const bytes = target && this.#sheet.workbook.archive.bytes(target);
    if (target && bytes) return [place({ picture: { name: target, bytes } }, box)];
    if (!SHOWN_CONTROLS.has(object.kind ?? '')) {
      this.#tools.warnings.add('shapes');
      return [];
    }
    // The mark takes 2 + 8.5 points on the left: a check box at x 20 and 100 wide leaves its text
    // a room at 30.5, 89.5 wide. A label keeps its whole box.
    const { drawn, room } = markOf(object, box);
    const mark = drawn.map((part) => place(part.graphic, part.box));
    return [...mark, { ...place({}, box), texts: this.#texts(shape, room) }];
  }
}

/** What the sheet's drawing part holds, in its order. Charts only leave a warning. */
export function readDrawings(sheet: Sheet, positions: Positions, tools: DrawingTools): SheetDrawing[] {
  const { archive } = sheet.workbook;
  const drawing = first(sheet.root, 'drawing');
  // A sheet with only a `legacyDrawing` goes on, since its VML may describe controls.
  if (!drawing && !first(sheet.root, 'legacyDrawing')) return [];
  const part = archive.relationships(sheet.partName).get(attribute(drawing, 'id') ?? '')?.target ?? '';
  const reader = new DrawingReader(sheet, { name: part }, tools);
  // The older controls come last and so are drawn over the rest. The list is complete before the
  // first anchor is drawn, which `#draw` relies on to know them.
  const anchors = [...drawnIn(archive.xml(part)), ...reader.olderControls()];
  return anchors.flatMap((anchor) => reader.anchor(anchor, positions));
}

/** A drawing on a page, where A1 begins at `left` and `top`. */
export function drawingItems(
  drawing: SheetDrawing,
  left: number,
  top: number,
  scale: number,
  images: ImageTable,
): PageItem[] {
  const { shape, line, texts = [] } = drawing;
  // With `left` 50 and a scale of 0.5, a point at x 200 in the sheet lands at 150 on the page.
  const at = ({ x, y }: { x: number; y: number }) => ({ x: left + x * scale, y: top + y * scale });
  const size = { width: drawing.width * scale, height: drawing.height * scale };
  const outline = shape?.outline && { ...shape.outline, points: shape.outline.points * scale };
  // Line widths shrink with the page. They are changed in copies, so the same drawing can be
  // placed again on another page.
  const graphic = {
    ...drawing,
    ...(shape && outline && { shape: { ...shape, outline } }),
    ...(line && { line: { ...line, points: line.points * scale } }),
  };
  // The texts follow the graphic and so lie over it. The point about which a text is turned has to
  // move and scale along with the text.
  return [
    ...graphicItems(graphic, { ...at({ x: drawing.x0, y: drawing.y0 }), ...size }, images),
    ...texts.map((item) => ({
      ...item,
      ...at(item),
      width: item.width * scale,
      font: scaledFont(item.font as Font, scale) as PageFont,
      ...(item.turn && { turn: { ...item.turn, ...at(item.turn) } }),
    })),
  ];
}
