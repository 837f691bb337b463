import type { LineArea } from '../../text-layout';
import type { AnchorAxis, FloatingDrawing, WordSection } from '../reading/blocks';
import type { Edges } from './fragment';
import type { AreaFunction } from './lines';

/** The least room beside a wrapped object in which a line still stands. */
const MIN_TEXT_WIDTH = 36;
/** What VML keeps free left and right of a shape; it names no distances. */
const SIDE_DISTANCE = 9;
/** Every line is tried against all exclusions of its container, so further objects are drawn but not wrapped. */
const MAX_EXCLUSIONS = 100;

/** An area that text keeps out of; `type` is the object's kind of wrapping. */
export interface Exclusion extends Edges {
  type: string;
}

/** What blocks are laid in: a column, a cell, a text box. It tells floating objects where the page lies. */
export interface Container {
  section: WordSection | null;
  /** From the left edge of the page's text area to the container's. */
  originX: number;
  /** From the top of the page to the container's, where that is known. */
  top: number | null;
  exclusions: Exclusion[];
}

type Band = [start: number, room: number];

export function container(
  section: WordSection | null = null,
  originX = 0,
  top: number | null = null,
): Container {
  return { section, originX, top, exclusions: [] };
}

export const textWidthOf = ({ width, left, right }: WordSection) => width - left - right;

function horizontalBand(from: string | undefined, width: number, { section, originX }: Container): Band {
  if (!section) return [from === 'margin' ? -originX : 0, width];
  switch (from) {
    case 'margin':
      return [-originX, textWidthOf(section)];
    case 'page':
      return [-originX - section.left, section.width];
    case 'leftMargin':
    case 'insideMargin':
      return [-originX - section.left, section.left];
    case 'rightMargin':
    case 'outsideMargin':
      return [textWidthOf(section) - originX, section.right];
    default:
      return [0, width];
  }
}

function verticalBand(from: string | undefined, y: number, { section, top }: Container): Band {
  if (!section || top === null) return [y, 0];
  switch (from) {
    case 'page':
      return [-top, section.height];
    case 'margin':
      return [section.top - top, section.height - section.top - section.bottom];
    case 'topMargin':
      return [-top, section.top];
    case 'bottomMargin':
      return [section.height - section.bottom - top, section.bottom];
    default:
      return [y, 0];
  }
}

function along({ offset, align }: AnchorAxis, [start, room]: Band, size: number): number {
  if (align === null) return start + (offset ?? 0);
  if (align === 'center') return start + (room - size) / 2;
  return align === 'right' || align === 'bottom' || align === 'outside' ? start + room - size : start;
}

type Floating = Pick<FloatingDrawing, 'position' | 'wrap' | 'width' | 'height'>;

/** Where an object stands whose paragraph is `width` wide and begins `y` below the container's top. */
export function floatPosition(object: Floating, width: number, y: number, place: Container) {
  const { horizontal, vertical } = object.position;
  return {
    x: along(horizontal, horizontalBand(horizontal.from, width, place), object.width),
    y: along(vertical, verticalBand(vertical.from, y, place), object.height),
  };
}

/** Keeps the text of a container away from an object at (x, y), if the object asks for that. */
export function exclude(place: Container, { wrap, width, height }: Floating, x: number, y: number): void {
  if (wrap.type === 'none' || place.exclusions.length >= MAX_EXCLUSIONS) return;
  place.exclusions.push({
    type: wrap.type,
    x0: x - (wrap.left ?? SIDE_DISTANCE),
    x1: x + width + (wrap.right ?? SIDE_DISTANCE),
    y0: y - (wrap.top ?? 0),
    y1: y + height + (wrap.bottom ?? 0),
  });
}

/** The insets of a line beside the objects that it hits, or the bottom that it has to go below. */
function giveWay(hits: readonly Exclusion[], x0: number, x1: number) {
  let left = 0;
  let right = 0;
  const blocking: Exclusion[] = [];
  for (const hit of hits) {
    const roomLeft = hit.x0 - x0;
    const roomRight = x1 - hit.x1;
    if (hit.type === 'topAndBottom' || Math.max(roomLeft, roomRight) < MIN_TEXT_WIDTH) blocking.push(hit);
    else if (roomRight >= roomLeft) left = Math.max(left, hit.x1 - x0);
    else right = Math.max(right, x1 - hit.x0);
  }
  const isSqueezed = blocking.length === 0 && x1 - x0 - left - right < MIN_TEXT_WIDTH;
  const above = isSqueezed ? hits : blocking;
  return { left, right, below: above.length > 0 ? Math.max(...above.map(({ y1 }) => y1)) : null };
}

/** What narrows the lines of a paragraph whose top lies at `top` in the container; nothing when no object could. */
export function lineArea({ exclusions }: Container, top: number): AreaFunction | undefined {
  if (exclusions.length === 0) return undefined;
  return (y, height, x0, x1): LineArea => {
    // Every round leaves at least one exclusion above the line for good, so the rounds end.
    for (let y0 = top + y; ; ) {
      const hits = exclusions.filter(
        (area) => area.y0 < y0 + height && area.y1 > y0 && area.x0 < x1 && area.x1 > x0,
      );
      const { left, right, below } = giveWay(hits, x0, x1);
      if (below === null) return { left, right, skip: y0 - (top + y) };
      y0 = below;
    }
  };
}
