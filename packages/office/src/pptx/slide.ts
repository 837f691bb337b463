/*
 * Draws one slide as a flat list of items, back to front: the background, the master's shapes, the
 * layout's, then its own. A walk over each tree sends every node to the method for its kind and
 * hands down a `Scope`, which says where pictures are looked up and how boxes map to the slide.
 * Places, fills and text formats that a placeholder leaves out are sought on its counterparts.
 * Finished items go through `#add`, which charges them to the budget of the whole deck.
 */
import type { OfficeArchive, Relationship } from '../archive';
import { embeddedPicture } from '../drawingml/markup';
import { type Box, boxOf, rectOf, stretch, textBoxOf } from '../drawingml/outlines';
import { nearest, type TextStyles } from '../drawingml/paragraphs';
import { type Graphic, graphicItems, turned } from '../drawingml/placed-drawing';
import { pictureGraphics, shapeGraphics } from '../drawingml/shapes';
import { TextBox } from '../drawingml/text-box';
import { Theme } from '../drawingml/theme';
import type { FontMetrics } from '../font-metrics';
import type { PageBudget } from '../page-budget';
import { type ImageTable, rectItem, type Warnings } from '../page-items';
import type { PageItem, PageRect } from '../page-model';
import { attribute, elements, first, isYes, localName, type XmlElement } from '../xml';
import { needsOwnText, nonVisualOf, type Placeholders, placeholderOf, textStyleName } from './placeholders';
import { hasTableStyle, tableItems } from './table';

/**
 * The text colour when the theme gives none for `tx1`.
 */
const BLACK = '000000';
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
  /**
   * The size of every page, in points.
   */
  width: number;
  height: number;
  substitutes: ReadonlyMap<string, string>;
  warnings: Warnings;
  images: ImageTable;
  /**
   * Shared by all slides, so a costly one leaves less for those after it.
   */
  budget: PageBudget;
  part(name: string | undefined): DeckPart;
}

/** Handed down a tree of shapes. */
interface Scope {
  /** Its relationships lead to the pictures. */
  part: DeckPart;
  /** The shapes are the master's or the layout's. */
  isBehind: boolean;
  /**
   * Set below a diagram's drawing, where no further drawing is followed.
   */
  isInDiagram?: boolean;
  /** From the tree's own coordinates to the points of the slide. */
  map(box: Box): Box;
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

  /**
   * The parts are found along a chain, slide to layout to master to theme. A missing link gives a
   * part without a root, and the slide is still drawn with what remains.
   */
  constructor(deck: Deck, slide: DeckPart, number: number) {
    this.#deck = deck;
    this.#slide = slide;
    this.#layout = deck.part(slide.related('slideLayout')[0]);
    this.#master = deck.part(this.#layout.related('slideMaster')[0]);
    // The slide's own colour mapping replaces the master's as a whole; the two are not merged.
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
    // A missing attribute, or a missing root, counts as shown.
    const showsBehind = ({ root }: DeckPart) => attribute(root, 'showMasterSp') !== '0';
    this.#background();
    // The master needs the consent of both the slide and the layout, the layout only that of the
    // slide.
    if (showsBehind(this.#slide) && showsBehind(this.#layout)) this.#tree(this.#master);
    if (showsBehind(this.#slide)) this.#tree(this.#layout);
    this.#tree(this.#slide);
    return this.#items;
  }

  #add(items: readonly PageItem[]): void {
    // All or nothing: when the budget refuses, none of these items is added.
    if (!this.#deck.budget.spendOnItems(items.length)) return;
    for (const item of items) {
      // A path also costs the length of its outline, since one item can hold a very long one.
      if (item.type === 'path') this.#deck.budget.spend(item.d.length);
      this.#items.push(item);
    }
  }

  #place(graphics: readonly Graphic[], box: PageRect, angle = 0): void {
    for (const graphic of graphics)
      this.#add(turned(graphicItems(graphic, box, this.#deck.images), box, angle));
  }

  #background(): void {
    const backgroundOf = ({ root }: DeckPart) => first(root, 'cSld', 'bg');
    // The nearest part with a `bg` decides alone; backgrounds further back are not mixed in.
    const part = [this.#slide, this.#layout, this.#master].find(backgroundOf);
    if (!part) return;
    const { width, height } = this.#deck;
    const properties = first(backgroundOf(part), 'bgPr');
    const fill = properties
      ? this.#theme.fill(properties)
      : this.#theme.color(first(backgroundOf(part), 'bgRef'));
    // The relationships must be those of the part that states the background: the same id can mean
    // another picture on the slide.
    if (properties) this.#place(this.#pictures(properties, part), { x: 0, y: 0, width, height });
    if (fill) this.#add([rectItem(0, 0, width, height, { fill })]);
  }

  #tree(part: DeckPart): void {
    this.#children(first(part.root, 'cSld', 'spTree'), {
      part,
      isBehind: part !== this.#slide,
      // The top level of a tree is already in the slide's points; groups build on this map.
      map: (box) => box,
    });
  }

  #children(parent: XmlElement | undefined, scope: Scope): void {
    for (const node of elements(parent)) {
      // Every element is charged, hidden ones too, so a tree of hidden shapes also comes to an
      // end.
      if (!this.#deck.budget.spendOnShape()) return;
      if (!isYes(attribute(first(nonVisualOf(node), 'cNvPr'), 'hidden'))) this.#draw(node, scope);
    }
  }

  #draw(node: XmlElement, scope: Scope): void {
    // Nodes of other kinds, such as the properties that stand among the shapes, fall through and
    // draw nothing.
    const kind = localName(node);
    if (kind === 'sp' || kind === 'cxnSp') this.#shape(node, scope);
    else if (kind === 'pic') this.#picture(node, scope);
    else if (kind === 'grpSp') this.#group(node, scope);
    else if (kind === 'graphicFrame') this.#frame(node, scope);
    else if (kind === 'AlternateContent')
      this.#children(first(node, 'Fallback') ?? first(node, 'Choice'), scope);
  }

  /**
   * Members are placed in the group's child coordinates. The new map stretches them from `inner`
   * to `outer` and then applies the parent's map, so nested groups work from the inside out. With
   * a child area 100 wide shown 200 wide at 100, a member at x 10 lands at 120.
   */
  #group(group: XmlElement, scope: Scope): void {
    const transform = first(group, 'grpSpPr', 'xfrm');
    const outer = boxOf(transform);
    const inner = rectOf(first(transform, 'chOff'), first(transform, 'chExt'));
    if (!outer || !inner) {
      // Without both rectangles there is nothing to stretch by, so the members use the parent's
      // coordinates.
      this.#children(group, scope);
      return;
    }
    // The members are moved and stretched but not turned with the group, hence the warning.
    if (outer.angle) this.#deck.warnings.add('rotation');
    this.#children(group, { ...scope, map: (box) => scope.map(stretch(box, inner, outer)) });
  }

  #shape(shape: XmlElement, scope: Scope): void {
    const placeholder = placeholderOf(shape);
    const body = first(shape, 'txBody');
    // Placeholders of a layout or a master only lend their place and formats. On the slide itself,
    // a date, footer, number or header without a body is left out.
    if (placeholder && (scope.isBehind || (needsOwnText(placeholder) && !body))) return;
    const onLayout = this.#layout.placeholders.onLayout(shape);
    // The layout's counterpart leads to the master where there is one, as its kind may be the more
    // telling: a slide may state just an index, which alone would count as a body.
    const inherited = [onLayout, this.#master.placeholders.onMaster(onLayout ?? shape)];
    const chain = [shape, ...inherited];
    // The first of shape, layout and master that states a place gives all of it. With none, the
    // shape is not drawn, nor is its text.
    const stated = nearest(chain, (link) => boxOf(first(link, 'spPr', 'xfrm')));
    if (!stated) return;
    const box = scope.map(stated);
    const pictures = this.#pictures(shape, scope.part);
    const { warnings } = this.#deck;
    const source = { theme: this.#theme, warnings, inherited };
    // A picture that fills the shape takes the place of its usual graphics.
    this.#place(pictures.length > 0 ? pictures : shapeGraphics(shape, box, source), box, box.angle);

    const plain = this.#plainStyles();
    // The text has a box and an angle of its own, so it is turned apart from the shape.
    const room = textBoxOf(shape, box);
    // The order is that of precedence: the shape before the layout before the master, and the
    // master's text style before the presentation's defaults. `bases` must come after the spread,
    // or the plain ones would replace it.
    const text = this.#text.items(body, room, {
      ...plain,
      bodies: chain.map((link) => first(link, 'txBody', 'bodyPr')),
      lists: chain.map((link) => first(link, 'txBody', 'lstStyle')),
      bases: [first(this.#master.root, 'txStyles', textStyleName(placeholder)), ...plain.bases],
      strong: this.#theme.color(first(shape, 'style', 'fontRef')),
    });
    this.#add(turned(text, room, room.angle));
  }

  /** What every text of the slide inherits in the end. */
  #plainStyles(): TextStyles {
    const color = this.#theme.schemeColor('tx1') ?? BLACK;
    return { lists: [], bases: [first(this.#deck.root, 'defaultTextStyle')], color, strong: null };
  }

  /** The picture that a node is filled with, unless the package has lost it. */
  #pictures(node: XmlElement, part: DeckPart): Graphic[] {
    const picture = embeddedPicture(node, this.#deck.archive, part.relationships);
    return picture ? pictureGraphics(node, picture, this.#theme) : [];
  }

  #picture(picture: XmlElement, scope: Scope): void {
    // A picture looks for its place on the layout only, not on the master.
    const chain = [picture, this.#layout.placeholders.onLayout(picture)];
    const stated = nearest(chain, (link) => boxOf(first(link, 'spPr', 'xfrm')));
    if (!stated) return;
    const box = scope.map(stated);
    this.#place(this.#pictures(picture, scope.part), box, box.angle);
  }

  #frame(frame: XmlElement, scope: Scope): void {
    // A frame has its `xfrm` as a direct child, not inside an `spPr`.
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
    // A diagram without stored shapes does not end here: it goes on to the fallback and at last to
    // the grey box.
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
    // The nth diagram takes the nth drawing among the relationships. Past the last one the part
    // has no root, and the result is false.
    const part = this.#deck.part(scope.part.related('diagramDrawing')[this.#diagrams]);
    this.#diagrams += 1;
    const tree = first(part.root, 'spTree');
    // The drawing counts from the frame's corner, so its shapes are moved but not scaled. `frame`
    // is already in slide points, so the outer map must not be applied again.
    const map = (box: Box) => ({ ...box, x: frame.x + box.x, y: frame.y + box.y });
    this.#children(tree, { ...scope, part, map, isInDiagram: true });
    return (first(tree, 'sp') ?? first(tree, 'grpSp')) !== undefined;
  }
}
