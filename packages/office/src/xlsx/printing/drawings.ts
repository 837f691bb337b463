import { MAX_COLUMN, MAX_ROW } from '@qor/core/cells';
import { HEX_COLOR } from '@qor/core/hex-colors';
import { clamp } from '@qor/core/numbers';
import {
  cropOf,
  DEFAULT_LINE_POINTS,
  EMU_PER_POINT,
  embeddedPicture,
  pointsAt,
} from '../../drawingml/markup';
import type { PlacedDrawing, Warnings } from '../../page-items';
import type { Stroke } from '../../page-model';
import { attribute, elements, first, localName, textOf, type XmlElement } from '../../xml';
import type { Sheet } from '../sheet';

const DRAWN = new Set(['pic', 'sp', 'cxnSp', 'graphicFrame', 'grpSp']);
const BLACK = '000000';

/** A picture, shape or line in sheet points: from the top-left corner of A1, before any scaling. */
export interface SheetDrawing extends PlacedDrawing {
  x1: number;
  y1: number;
  /** Of a shape. */
  text?: string | null;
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
  const index = (name: string, count: number) => clamp(Math.trunc(read(name)), 0, count) + 1;
  return {
    x: positions.x(index('col', MAX_COLUMN)) + read('colOff') / EMU_PER_POINT,
    y: positions.y(index('row', MAX_ROW)) + read('rowOff') / EMU_PER_POINT,
  };
}

function boxOf(anchor: XmlElement, positions: Positions): SheetDrawing {
  const [from, to, pos, ext] = ['from', 'to', 'pos', 'ext'].map((name) => first(anchor, name));
  const { x, y } = from
    ? cornerOf(from, positions)
    : { x: pointsAt(pos, 'x') ?? 0, y: pointsAt(pos, 'y') ?? 0 };
  const end = to && cornerOf(to, positions);
  const width = end ? end.x - x : (pointsAt(ext, 'cx') ?? 0);
  const height = end ? end.y - y : (pointsAt(ext, 'cy') ?? 0);
  return { x0: x, y0: y, x1: x + width, y1: y + height, width, height };
}

/** Colours of the theme are not looked up. */
function literalColor(node: XmlElement | undefined): string | null {
  const value = attribute(first(node, 'solidFill', 'srgbClr'), 'val');
  return value && HEX_COLOR.test(value) ? value : null;
}

function outlineOf(properties: XmlElement | undefined): Stroke | null {
  const line = first(properties, 'ln');
  if (!line || first(line, 'noFill')) return null;
  return { color: literalColor(line) ?? BLACK, points: pointsAt(line, 'w') ?? DEFAULT_LINE_POINTS };
}

function shapeOf(node: XmlElement, kind: string): Pick<SheetDrawing, 'line' | 'shape' | 'text'> {
  const properties = first(node, 'spPr');
  const preset = attribute(first(properties, 'prstGeom'), 'prst');
  const outline = outlineOf(properties);
  if (kind === 'cxnSp' || preset === 'line') {
    const isFlipped = attribute(first(properties, 'xfrm'), 'flipV') === '1';
    return { line: { ...(outline ?? { color: BLACK, points: DEFAULT_LINE_POINTS }), isFlipped } };
  }
  const geometry = preset === 'ellipse' || preset === 'roundRect' ? preset : 'rect';
  const paragraphs = elements(first(node, 'txBody'), 'p').map((paragraph) =>
    elements(paragraph, 'r')
      .map((run) => textOf(first(run, 't')))
      .join(''),
  );
  return {
    shape: { fill: literalColor(properties), outline, geometry },
    text: paragraphs.join('\n').trim() || null,
  };
}

/** What the sheet's drawing part holds, in its order. Charts and groups only leave a warning. */
export function readDrawings(sheet: Sheet, positions: Positions, warnings: Warnings): SheetDrawing[] {
  const { archive } = sheet.workbook;
  const id = attribute(first(sheet.root, 'drawing'), 'id');
  const part = id && archive.relationships(sheet.partName).get(id)?.target;
  if (!part) return [];
  const relationships = archive.relationships(part);

  return elements(archive.xml(part)).flatMap((anchor) => {
    const node = elements(anchor).find((child) => DRAWN.has(localName(child)));
    if (!node) return [];
    const kind = localName(node);
    if (kind === 'graphicFrame' || kind === 'grpSp') {
      warnings.add(kind === 'grpSp' ? 'shapes' : 'charts');
      return [];
    }
    if (kind !== 'pic') return { ...boxOf(anchor, positions), ...shapeOf(node, kind) };
    const fill = first(node, 'blipFill');
    const picture = embeddedPicture(fill, archive, relationships);
    return picture ? { ...boxOf(anchor, positions), picture, crop: cropOf(fill) } : [];
  });
}
