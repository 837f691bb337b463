import type { Turn, VerticalAlignment } from '../../page-model';
import type { LayoutLine, LineAlignment } from '../../text-layout';
import type { GraphicPart, WordCell } from '../reading/blocks';
import type { Sides, WordFont } from '../reading/properties';

/*
 * What the layout makes of blocks, in points: x from the left edge of the room it was given, y down from the top.
 * Pages are drawn from it and worksheets are built from it, so a box carries the edges and the alignment of both.
 * Fragments are remembered and shared: nothing changes one once it is laid, and moving means copying.
 */

export interface Edges {
  x0: number;
  x1: number;
  y0: number;
  y1: number;
  /** Of what stands in a text box that is turned or whose lines run up or down. */
  turn?: Turn;
}

export interface LaidLine extends LayoutLine {
  /** The height with the paragraph's line spacing. */
  full: number;
}

export interface BoxRun {
  text: string;
  font: WordFont;
}

/** `x0` and `x1` are the edges of a worksheet cell that would print the text in the same place. */
interface Box extends Edges {
  runs: BoxRun[];
  font: WordFont;
  /** For a worksheet cell. */
  align: LineAlignment | 'distributed';
  lines: LaidLine[];
  paragraph: number | null;
  /** In a table, the grid column of its cell, from 0. */
  cell: number | undefined;
}

export interface LineBox extends Box {
  isSingle: true;
  /** The edges between which the pieces are placed, by `lineAlign`. */
  textX0: number;
  textX1: number;
  lineAlign: LineAlignment;
  baseline: number;
  /** The spacing leaves room under the text. */
  isTop: boolean;
  visible?: undefined;
}

/** All lines of a paragraph, for one worksheet cell that wraps them. */
interface ParagraphBox extends Box {
  isSingle: false;
  /** The bottom of the last line's text, without the spacing under it. */
  visible: number;
  isTop?: undefined;
}

export type LayoutBox = LineBox | ParagraphBox;

/** Rows and columns count from 1. */
interface CellPlace {
  table: number | null;
  row: number;
  column: number;
  rowSpan: number;
  columnSpan: number;
  vertical: VerticalAlignment;
  paragraphs: number[];
}

/** The lines and the fill of a paragraph or, with a `place`, of a table cell. */
export interface LayoutFrame extends Edges {
  borders: Sides;
  /** Of a table cell. */
  diagonals?: WordCell['diagonals'];
  fill: string | null;
  /** One frame with the paragraph above, if that is on the same page. */
  isJoined?: boolean;
  place?: CellPlace;
}

export interface LayoutPicture extends GraphicPart, Edges {
  isBehind: boolean;
}

export interface LayoutFragment {
  /** Where what follows begins. */
  height: number;
  boxes: LayoutBox[];
  frames: LayoutFrame[];
  pictures: LayoutPicture[];
  /** A paragraph of nothing but lines, which a page's end may cut. */
  isText?: boolean;
  /** A table row that a page's end may cut, and where its lines go on below the top of the next page. */
  canSplit?: boolean;
  paddingTop?: number;
}

export function emptyFragment(): LayoutFragment {
  return { height: 0, boxes: [], frames: [], pictures: [] };
}

export const movedTurn = ({ angle, x, y }: Turn, dx: number, dy: number): Turn => ({
  angle,
  x: x + dx,
  y: y + dy,
});

export function moveItem<T extends Edges>(item: T, dx: number, dy: number): T {
  const moved = { ...item, x0: item.x0 + dx, x1: item.x1 + dx, y0: item.y0 + dy, y1: item.y1 + dy };
  if (moved.turn) moved.turn = movedTurn(moved.turn, dx, dy);
  return moved;
}

export function moveBox(box: LayoutBox, dx: number, dy: number): LayoutBox {
  const moved = { ...box };
  moved.x0 += dx;
  moved.x1 += dx;
  moved.y0 += dy;
  moved.y1 += dy;
  if (moved.turn) moved.turn = movedTurn(moved.turn, dx, dy);
  if (moved.isSingle) {
    moved.textX0 += dx;
    moved.textX1 += dx;
    moved.baseline += dy;
  } else {
    moved.visible += dy;
  }
  return moved;
}

/** Adds moved copies of everything in a fragment. The target's height stays. */
export function append(target: LayoutFragment, fragment: LayoutFragment, dx: number, dy: number): void {
  for (const box of fragment.boxes) target.boxes.push(moveBox(box, dx, dy));
  for (const frame of fragment.frames) target.frames.push(moveItem(frame, dx, dy));
  for (const picture of fragment.pictures) target.pictures.push(moveItem(picture, dx, dy));
}

/** Adds a moved copy of a fragment whose items turn about one point of the target. */
export function appendTurned(
  target: LayoutFragment,
  fragment: LayoutFragment,
  dx: number,
  dy: number,
  turn: Turn,
): void {
  const moved = emptyFragment();
  append(moved, fragment, dx, dy);
  for (const item of [...moved.boxes, ...moved.frames, ...moved.pictures]) item.turn = turn;
  append(target, moved, 0, 0);
}

export function itemCount({ boxes, frames, pictures }: LayoutFragment): number {
  return boxes.length + frames.length + pictures.length;
}

/** The lowest bottom edge, and 0 when there is none. */
export function bottomOf(items: readonly Edges[]): number {
  return items.reduce((bottom, { y1 }) => Math.max(bottom, y1), 0);
}

/** How far content moves down in a box that leaves it `free` room. */
export function verticalShift(vertical: VerticalAlignment, free: number): number {
  if (vertical === 'top' || free < 0) return 0;
  return vertical === 'center' ? free / 2 : free;
}
