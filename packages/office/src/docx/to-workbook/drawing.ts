/*
 * Turns the placed pictures, shapes and lines of an arrangement into one drawing part and adds it
 * to the package. An item hangs from the cell that its top left corner lies in, found from the
 * column and row edges in pixels, and takes its size from its own width and height in points.
 * Image bytes go to media files, which the drawing reaches through relation ids, while shapes and
 * lines are markup alone. `addDrawing` looks up an image's type without a check, so items that
 * `isDrawable` refuses must be dropped before it is called.
 */
import { EMU_PER_PIXEL, EMU_PER_POINT, WHOLE } from '../../drawingml/markup';
import { DRAWINGML, type Link, type NewPackage, RELATIONSHIPS_NAMESPACE } from '../../new-package';
import type { Picture } from '../../page-items';
import type { Crop, Stroke } from '../../page-model';
import { element, type XmlElement } from '../../xml';
import type { Arrangement, PlacedPicture } from './geometry';

export const DRAWING_PATH = 'drawings/drawing1.xml';

/** The pictures that Excel shows, by extension. */
const IMAGE_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['emf', 'image/x-emf'],
  ['wmf', 'image/x-wmf'],
  ['tif', 'image/tiff'],
  ['tiff', 'image/tiff'],
]);
/** The id 1 is that of the drawing itself. */
const FIRST_ID = 2;

/**
 * A name without a dot is taken whole, since -1 + 1 starts the slice at 0.
 */
const extensionOf = ({ name }: Picture) => name.slice(name.lastIndexOf('.') + 1).toLowerCase();
const emu = (points: number) => String(Math.max(0, Math.round(points * EMU_PER_POINT)));
const group = (name: string, ...children: (XmlElement | string)[]) => element(name, {}, children);
const sizeOf = ({ width, height }: PlacedPicture) => ({ cx: emu(width), cy: emu(height) });

/**
 * A line has neither picture nor shape and passes through the second branch.
 */
export function isDrawable({ picture, shape }: PlacedPicture): boolean {
  return picture ? IMAGE_TYPES.has(extensionOf(picture)) : !shape?.letters;
}

function fillNode(color: string | null): XmlElement {
  return color ? group('a:solidFill', element('a:srgbClr', { val: color })) : element('a:noFill');
}

function outlineNode(stroke: Stroke | null): XmlElement {
  return element('a:ln', { w: stroke && emu(stroke.points) }, [fillNode(stroke?.color ?? null)]);
}

/**
 * The anchor gives the position, so the offset here stays 0. `look` follows the geometry in the
 * order that the format asks for: fill, then outline.
 */
function shapeProperties(item: PlacedPicture, geometry: string, ...look: XmlElement[]): XmlElement {
  // A line runs from the top left to the bottom right of its extent. One that rises has the same
  // width and height, so it needs the flip.
  const transform = element('a:xfrm', { flipV: item.line?.isFlipped ? '1' : undefined }, [
    element('a:off', { x: '0', y: '0' }),
    element('a:ext', sizeOf(item)),
  ]);
  return group(
    'xdr:spPr',
    transform,
    element('a:prstGeom', { prst: geometry }, [element('a:avLst')]),
    ...look,
  );
}

function cropNode({ left, top, right, bottom }: Crop): XmlElement {
  const share = (fraction: number) => String(Math.round(fraction * WHOLE));
  return element('a:srcRect', { l: share(left), t: share(top), r: share(right), b: share(bottom) });
}

/**
 * What is neither a shape nor a line is taken for a picture, the one kind that uses `relation`.
 */
function objectNode(item: PlacedPicture, id: number, relation: string | undefined): XmlElement {
  const named = (kind: string) => element('xdr:cNvPr', { id: String(id), name: `${kind} ${id}` });
  const { shape, line, crop } = item;
  if (shape) {
    return element('xdr:sp', { macro: '', textlink: '' }, [
      group('xdr:nvSpPr', named('Shape'), element('xdr:cNvSpPr')),
      shapeProperties(item, shape.preset ?? shape.geometry, fillNode(shape.fill), outlineNode(shape.outline)),
    ]);
  }
  if (line) {
    return element('xdr:cxnSp', { macro: '' }, [
      group('xdr:nvCxnSpPr', named('Line'), element('xdr:cNvCxnSpPr')),
      shapeProperties(item, 'line', outlineNode(line)),
    ]);
  }
  // The prefix `r` is declared here because the root element declares just `xdr` and `a`.
  const blip = element('a:blip', { 'xmlns:r': RELATIONSHIPS_NAMESPACE, 'r:embed': relation });
  return group(
    'xdr:pic',
    group('xdr:nvPicPr', named('Picture'), element('xdr:cNvPicPr')),
    group('xdr:blipFill', blip, ...(crop ? [cropNode(crop)] : []), group('a:stretch', element('a:fillRect'))),
    shapeProperties(item, 'rect'),
  );
}

/** The column or row that a position lies in, and how far into it. */
function anchorOn(axis: 'col' | 'row', edges: readonly number[], position: number): XmlElement[] {
  // The last edge closes the last cell and begins none, hence the - 2. With edges 0, 100 and 250,
  // position 120 gives cell 1 and 20 pixels into it; 300 also gives cell 1, with 200 pixels.
  // Before the first edge the search gives -1, which becomes 0.
  const index = Math.max(
    0,
    Math.min(
      edges.length - 2,
      edges.findLastIndex((edge) => edge <= position),
    ),
  );
  // A picture that begins left of or above the sheet is moved to its edge, as the offset cannot go
  // below 0.
  const offset = Math.max(0, position - edges[index]!) * EMU_PER_PIXEL;
  return [group(`xdr:${axis}`, String(index)), group(`xdr:${axis}Off`, String(offset))];
}

/** Adds the drawing part and its picture files. A picture that stands on every page is stored once. */
export function addDrawing(file: NewPackage, { pictures, columns, rows }: Arrangement): void {
  const links = new Map<string, Link>();
  function relationOf(picture: Picture, number: number): string | undefined {
    // Pictures are told apart by name alone: a second one with the same name gets the first one's
    // file and id.
    if (!links.has(picture.name)) {
      const path = `media/image${number}.${extensionOf(picture)}`;
      file.addMedia(`xl/${path}`, IMAGE_TYPES.get(extensionOf(picture))!, picture.bytes);
      // The target is relative to the folder of the drawing part, not to `xl`.
      links.set(picture.name, { id: `rId${number}`, type: 'image', target: `../${path}` });
    }
    return links.get(picture.name)!.id;
  }
  // Object ids and media numbers both come from the item's index, so media numbers may have gaps:
  // a picture, a shape and another picture give image1 and image3.
  const anchors = pictures.map((item, index) =>
    group(
      'xdr:oneCellAnchor',
      group('xdr:from', ...anchorOn('col', columns, item.left), ...anchorOn('row', rows, item.top)),
      element('xdr:ext', sizeOf(item)),
      objectNode(item, index + FIRST_ID, item.picture ? relationOf(item.picture, index + 1) : undefined),
      element('xdr:clientData'),
    ),
  );
  const namespaces = { 'xmlns:xdr': `${DRAWINGML}/spreadsheetDrawing`, 'xmlns:a': `${DRAWINGML}/main` };
  file.add(`xl/${DRAWING_PATH}`, 'drawing', element('xdr:wsDr', namespaces, anchors));
  if (links.size > 0) file.link(`xl/${DRAWING_PATH}`, [...links.values()]);
}
