import type { OfficeArchive, Relationship } from '../archive';
import { cropOf, DEFAULT_LINE_POINTS, embeddedPicture, pointsAt } from '../drawingml/markup';
import type { FontMetrics } from '../font-metrics';
import type { PageBudget } from '../page-budget';
import {
  type Border,
  type ImageTable,
  imageItem,
  lineItem,
  pathItem,
  rectItem,
  type Warnings,
} from '../page-items';
import type { PageItem, PageRect, Stroke } from '../page-model';
import { attribute, elements, first, isYes, localName, numberAttribute, type XmlElement } from '../xml';
import { type Box, boxOf, outlineOf, rectOf } from './outlines';
import { nearest, type TextStyles } from './paragraphs';
import { needsOwnText, nonVisualOf, type Placeholders, placeholderOf, textStyleName } from './placeholders';
import { hasTableStyle, tableItems } from './table';
import { TextBox } from './text-box';
import { Theme } from './theme';

const BLACK = '000000';
/** Presets that are drawn as one straight line. */
const LINES = new Set(['line', 'straightConnector1', 'bentConnector2', 'bentConnector3', 'curvedConnector3']);
const FILL_KINDS = ['noFill', 'solidFill', 'gradFill', 'pattFill', 'blipFill', 'grpFill'];
/** Stands where a chart or another frame cannot be drawn. */
const FRAME_BOX = Object.freeze({ fill: 'F5F5F5', stroke: { color: 'BFBFBF', points: 0.75 } });

/** A slide, a layout, a master or the drawing of a diagram. One that the package lacks has no root. */
export interface DeckPart {
  root: XmlElement | undefined;
  relationships: ReadonlyMap<string, Relationship>;
  /** The names of the parts that it relates to in one way, in order. */
  related(type: string): readonly string[];
  placeholders: Placeholders;
}

/** What the slides of one rendering share. */
export interface Deck {
  archive: OfficeArchive;
  metrics: FontMetrics;
  /** Of the presentation part. */
  root: XmlElement;
  width: number;
  height: number;
  substitutes: ReadonlyMap<string, string>;
  warnings: Warnings;
  images: ImageTable;
  budget: PageBudget;
  part(name: string | undefined): DeckPart;
}

/** Handed down a tree of shapes. */
interface Scope {
  /** Its relationships lead to the pictures. */
  part: DeckPart;
  /** The shapes are the master's or the layout's. */
  isBehind: boolean;
  isInDiagram?: boolean;
  /** From the tree's own coordinates to the points of the slide. */
  map(box: Box): Box;
}

const strokeOf = ({ color, points }: Border): Stroke => ({ color, points });

/** The members of a group have coordinates of their own: the group's `inner` rectangle is stretched onto `outer`. */
function stretch(box: Box, inner: PageRect, outer: PageRect): Box {
  const scaleX = inner.width === 0 ? 1 : outer.width / inner.width;
  const scaleY = inner.height === 0 ? 1 : outer.height / inner.height;
  return {
    ...box,
    x: outer.x + (box.x - inner.x) * scaleX,
    y: outer.y + (box.y - inner.y) * scaleY,
    width: box.width * scaleX,
    height: box.height * scaleY,
  };
}

/** The colour of a reference to the theme's styles, such as `a:fillRef`; its index 0 means none. */
function referredColor(reference: XmlElement | undefined, theme: Theme): string | null {
  return (numberAttribute(reference, 'idx') ?? 0) > 0 ? theme.color(reference) : null;
}

function ownLine(shape: XmlElement, theme: Theme): Border | null {
  const line = first(shape, 'spPr', 'ln');
  if (first(line, 'noFill')) return null;
  const reference = first(shape, 'style', 'lnRef');
  const color = theme.fill(line) ?? referredColor(reference, theme);
  if (!color) return null;
  const points =
    pointsAt(line, 'w') ?? theme.lineWidth(numberAttribute(reference, 'idx') ?? 0) ?? DEFAULT_LINE_POINTS;
  return { color, points, style: attribute(first(line, 'prstDash'), 'val') };
}

/** `inherited` are the shape's counterparts, nearest first. */
function fillOf(
  shape: XmlElement,
  inherited: readonly (XmlElement | undefined)[],
  theme: Theme,
): string | null {
  const properties = first(shape, 'spPr');
  if (first(properties, 'noFill')) return null;
  const isStated = FILL_KINDS.some((kind) => first(properties, kind));
  const own = isStated ? theme.fill(properties) : referredColor(first(shape, 'style', 'fillRef'), theme);
  return own ?? nearest(inherited, (link) => theme.fill(first(link, 'spPr'))) ?? null;
}

function connectorItem({ x, y, width, height, isFlippedX, isFlippedY }: Box, line: Border | null): PageItem {
  const [y1, y2] = isFlippedX === isFlippedY ? [y, y + height] : [y + height, y];
  return lineItem(x, y1, x + width, y2, line ?? { color: BLACK, points: DEFAULT_LINE_POINTS });
}

/** One slide over the shapes of its master and its layout. */
export class SlideRenderer {
  readonly #deck: Deck;
  readonly #slide: DeckPart;
  readonly #layout: DeckPart;
  readonly #master: DeckPart;
  readonly #theme: Theme;
  readonly #text: TextBox;
  readonly #items: PageItem[] = [];
  /** A slide's diagrams take its stored drawings in turn. */
  #diagrams = 0;

  constructor(deck: Deck, slide: DeckPart, number: number) {
    this.#deck = deck;
    this.#slide = slide;
    this.#layout = deck.part(slide.related('slideLayout')[0]);
    this.#master = deck.part(this.#layout.related('slideMaster')[0]);
    const map = first(slide.root, 'clrMapOvr', 'overrideClrMapping') ?? first(this.#master.root, 'clrMap');
    const { root } = deck.part(this.#master.related('theme')[0]);
    this.#theme = new Theme(root, map?.attributes ?? {}, deck.substitutes);
    this.#text = new TextBox({
      theme: this.#theme,
      metrics: deck.metrics,
      slideNumber: number,
      budget: deck.budget,
    });
  }

  render(): PageItem[] {
    const showsBehind = ({ root }: DeckPart) => attribute(root, 'showMasterSp') !== '0';
    this.#background();
    if (showsBehind(this.#slide) && showsBehind(this.#layout)) this.#tree(this.#master);
    if (showsBehind(this.#slide)) this.#tree(this.#layout);
    this.#tree(this.#slide);
    return this.#items;
  }

  /** The items turn with `box`, when one is given. */
  #add(items: readonly PageItem[], box?: Box): void {
    if (!this.#deck.budget.spendOnItems(items.length)) return;
    const turn = box?.angle && { angle: box.angle, x: box.x + box.width / 2, y: box.y + box.height / 2 };
    for (const item of items) this.#items.push(turn ? { ...item, turn } : item);
  }

  #background(): void {
    const backgroundOf = ({ root }: DeckPart) => first(root, 'cSld', 'bg');
    const part = [this.#slide, this.#layout, this.#master].find(backgroundOf);
    if (!part) return;
    const { width, height } = this.#deck;
    const properties = first(backgroundOf(part), 'bgPr');
    const fill = properties
      ? this.#theme.fill(properties)
      : this.#theme.color(first(backgroundOf(part), 'bgRef'));
    this.#add(this.#image(first(properties, 'blipFill'), { x: 0, y: 0, width, height }, part));
    if (fill) this.#add([rectItem(0, 0, width, height, { fill })]);
  }

  #tree(part: DeckPart): void {
    this.#children(first(part.root, 'cSld', 'spTree'), {
      part,
      isBehind: part !== this.#slide,
      map: (box) => box,
    });
  }

  #children(parent: XmlElement | undefined, scope: Scope): void {
    for (const node of elements(parent)) {
      if (!this.#deck.budget.spendOnShape()) return;
      if (!isYes(attribute(first(nonVisualOf(node), 'cNvPr'), 'hidden'))) this.#draw(node, scope);
    }
  }

  #draw(node: XmlElement, scope: Scope): void {
    const kind = localName(node);
    if (kind === 'sp' || kind === 'cxnSp') this.#shape(node, scope);
    else if (kind === 'pic') this.#picture(node, scope);
    else if (kind === 'grpSp') this.#group(node, scope);
    else if (kind === 'graphicFrame') this.#frame(node, scope);
    else if (kind === 'AlternateContent')
      this.#children(first(node, 'Fallback') ?? first(node, 'Choice'), scope);
  }

  #group(group: XmlElement, scope: Scope): void {
    const transform = first(group, 'grpSpPr', 'xfrm');
    const outer = boxOf(transform);
    const inner = rectOf(first(transform, 'chOff'), first(transform, 'chExt'));
    if (!outer || !inner) {
      this.#children(group, scope);
      return;
    }
    if (outer.angle) this.#deck.warnings.add('rotation');
    this.#children(group, { ...scope, map: (box) => scope.map(stretch(box, inner, outer)) });
  }

  #shape(shape: XmlElement, scope: Scope): void {
    const placeholder = placeholderOf(shape);
    const body = first(shape, 'txBody');
    if (placeholder && (scope.isBehind || (needsOwnText(placeholder) && !body))) return;
    const onLayout = this.#layout.placeholders.onLayout(shape);
    const inherited = [onLayout, this.#master.placeholders.onMaster(onLayout ?? shape)];
    const chain = [shape, ...inherited];
    const stated = nearest(chain, (link) => boxOf(first(link, 'spPr', 'xfrm')));
    if (!stated) return;
    const box = scope.map(stated);
    const properties = first(shape, 'spPr');
    const line = ownLine(shape, this.#theme);
    if (localName(shape) === 'cxnSp' || LINES.has(attribute(first(properties, 'prstGeom'), 'prst') ?? '')) {
      this.#add([connectorItem(box, line)], box);
      return;
    }

    const picture = first(properties, 'blipFill');
    const fill = fillOf(shape, inherited, this.#theme);
    if (picture) this.#add(this.#image(picture, box, scope.part), box);
    else if (fill || line) this.#add([this.#outline(properties, box, fill, line && strokeOf(line))], box);

    const plain = this.#plainStyles();
    const text = this.#text.items(body, box, {
      ...plain,
      bodies: chain.map((link) => first(link, 'txBody', 'bodyPr')),
      lists: chain.map((link) => first(link, 'txBody', 'lstStyle')),
      bases: [first(this.#master.root, 'txStyles', textStyleName(placeholder)), ...plain.bases],
      strong: this.#theme.color(first(shape, 'style', 'fontRef')),
    });
    this.#add(text, box);
  }

  /** What every text of the slide inherits in the end. */
  #plainStyles(): TextStyles {
    const color = this.#theme.schemeColor('tx1') ?? BLACK;
    return { lists: [], bases: [first(this.#deck.root, 'defaultTextStyle')], color, strong: null };
  }

  #outline(
    properties: XmlElement | undefined,
    box: Box,
    fill: string | null,
    stroke: Stroke | null,
  ): PageItem {
    const outline = outlineOf(properties, box);
    if ('path' in outline) {
      this.#deck.budget.spend(outline.path.length);
      return pathItem(outline.path, fill, stroke);
    }
    if (outline.isGuess) this.#deck.warnings.add('shapes');
    return rectItem(box.x, box.y, box.width, box.height, { fill, stroke, geometry: outline.geometry });
  }

  #image(blipFill: XmlElement | undefined, { x, y, width, height }: PageRect, part: DeckPart): PageItem[] {
    const picture = embeddedPicture(blipFill, this.#deck.archive, part.relationships);
    const id = picture && this.#deck.images.add(picture);
    if (!id) return [];
    const crop = cropOf(blipFill);
    return [
      imageItem(x, y, width, height, id, { crop: crop && Object.values(crop).some(Boolean) ? crop : null }),
    ];
  }

  #picture(picture: XmlElement, scope: Scope): void {
    const chain = [picture, this.#layout.placeholders.onLayout(picture)];
    const stated = nearest(chain, (link) => boxOf(first(link, 'spPr', 'xfrm')));
    if (!stated) return;
    const box = scope.map(stated);
    const items = this.#image(first(picture, 'blipFill'), box, scope.part);
    const line = items.length > 0 && ownLine(picture, this.#theme);
    if (line) items.push(rectItem(box.x, box.y, box.width, box.height, { stroke: strokeOf(line) }));
    this.#add(items, box);
  }

  #frame(frame: XmlElement, scope: Scope): void {
    const stated = boxOf(first(frame, 'xfrm'));
    if (!stated) return;
    const box = scope.map(stated);
    const data = first(frame, 'graphic', 'graphicData');
    const table = first(data, 'tbl');
    if (table) {
      if (hasTableStyle(table)) this.#deck.warnings.add('tableStyle');
      const parts = { theme: this.#theme, text: this.#text, styles: this.#plainStyles() };
      this.#add(tableItems(table, box, parts, this.#deck.budget));
      return;
    }
    if (attribute(data, 'uri')?.endsWith('diagram') && this.#diagram(box, scope)) return;
    const fallback = first(data, 'AlternateContent', 'Fallback');
    if (fallback) {
      // An embedded object keeps the picture of itself inside its `p:oleObj`.
      this.#children(first(fallback, 'oleObj') ?? fallback, scope);
      return;
    }
    this.#deck.warnings.add('charts');
    this.#add([rectItem(box.x, box.y, box.width, box.height, FRAME_BOX)]);
  }

  /** Draws the shapes that were stored with a diagram; false when there are none. */
  #diagram(frame: Box, scope: Scope): boolean {
    // A drawing that named itself would be followed without end.
    if (scope.isInDiagram) return false;
    const part = this.#deck.part(scope.part.related('diagramDrawing')[this.#diagrams]);
    this.#diagrams += 1;
    const tree = first(part.root, 'spTree');
    const map = (box: Box) => ({ ...box, x: frame.x + box.x, y: frame.y + box.y });
    this.#children(tree, { ...scope, part, map, isInDiagram: true });
    return (first(tree, 'sp') ?? first(tree, 'grpSp')) !== undefined;
  }
}
