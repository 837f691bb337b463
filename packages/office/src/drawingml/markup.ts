/** The units, pictures and diagrams of DrawingML: the same in documents, in sheets and on slides. */
import type { OfficeArchive, Relationship } from '../archive';
import type { Picture } from '../page-items';
import type { Crop } from '../page-model';
import { attribute, elements, first, numberAttribute, type XmlElement } from '../xml';

export const EMU_PER_POINT = 12_700;
export const EMU_PER_PIXEL = 9525;
/** Shares are written in thousandths of a percent. */
export const WHOLE = 100_000;
/** Of a line whose `a:ln` states no width. */
export const DEFAULT_LINE_POINTS = 0.75;

/** A length in EMU as points; nothing when it is absent or no number. */
export function pointsAt(node: XmlElement | null | undefined, name: string): number | undefined {
  const emu = numberAttribute(node, name);
  return emu === undefined ? undefined : emu / EMU_PER_POINT;
}

/** A percentage as a share of 1; nothing when it is absent or no number. Strict files write it as "62.5%". */
export function shareAt(node: XmlElement | null | undefined, name: string): number | undefined {
  const percent = /^-?\d{1,9}(\.\d+)?(?=%$)/.exec(attribute(node, name) ?? '');
  if (percent) return Number(percent[0]) / 100;
  const share = numberAttribute(node, name);
  return share === undefined ? undefined : share / WHOLE;
}

/** What the `a:srcRect` of a `blipFill` cuts off its picture, if it does. */
export function cropOf(blipFill: XmlElement | undefined): Crop | null {
  const side = (name: string) => shareAt(first(blipFill, 'srcRect'), name) ?? 0;
  const crop = { left: side('l'), top: side('t'), right: side('r'), bottom: side('b') };
  return Object.values(crop).some(Boolean) ? crop : null;
}

/** The `blipFill` of a picture, or of a shape or background that has one for its fill. */
export const pictureFillOf = (node: XmlElement) => first(node, 'blipFill') ?? first(node, 'spPr', 'blipFill');

/** The picture in a node, unless it is only linked or the package has lost it. */
export function embeddedPicture(
  node: XmlElement,
  archive: OfficeArchive,
  relationships: ReadonlyMap<string, Relationship>,
): Picture | null {
  const relationship = relationships.get(attribute(first(pictureFillOf(node), 'blip'), 'embed') ?? '');
  if (!relationship || relationship.isExternal) return null;
  const bytes = archive.bytes(relationship.target);
  return bytes ? { name: relationship.target, bytes } : null;
}

/** The part with the shapes of a diagram as they were last drawn. Its data, which `dgm:relIds` leads to, name that part. */
export function diagramPart(
  relIds: XmlElement | undefined,
  archive: OfficeArchive,
  relationships: ReadonlyMap<string, Relationship>,
): string | undefined {
  const data = relationships.get(attribute(relIds, 'dm') ?? '');
  const extensions = elements(first(data && archive.xml(data.target), 'extLst'), 'ext');
  const names = extensions.map((extension) => attribute(first(extension, 'dataModelExt'), 'relId'));
  return relationships.get(names.find(Boolean) ?? '')?.target;
}
