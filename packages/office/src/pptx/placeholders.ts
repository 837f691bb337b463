/** A placeholder on a slide takes its place and its formats from its counterparts on the layout and the master. */
import { attribute, elements, first, localName, type XmlElement } from '../xml';

/** The date, the footer, the slide number and the header: shown only with a text of the slide's own. */
const HIDDEN = new Set(['dt', 'ftr', 'sldNum', 'hdr']);
const KINDS: ReadonlyMap<string, string> = new Map([
  ['ctrTitle', 'title'],
  ['subTitle', 'body'],
]);

/** The `p:nvSpPr` of a shape, or its like of a picture, group or frame. */
export function nonVisualOf(shape: XmlElement): XmlElement | undefined {
  return elements(shape).find((child) => localName(child).startsWith('nv'));
}

/** The `p:ph` that makes a shape a placeholder. */
export function placeholderOf(shape: XmlElement): XmlElement | undefined {
  return first(nonVisualOf(shape), 'nvPr', 'ph');
}

function kindOf(placeholder: XmlElement): string {
  const type = attribute(placeholder, 'type') ?? 'body';
  return KINDS.get(type) ?? type;
}

export function needsOwnText(placeholder: XmlElement): boolean {
  return HIDDEN.has(kindOf(placeholder));
}

/** Which of the master's `p:txStyles` a shape's text has. */
export function textStyleName(placeholder: XmlElement | undefined): string {
  if (!placeholder || needsOwnText(placeholder)) return 'otherStyle';
  return kindOf(placeholder) === 'title' ? 'titleStyle' : 'bodyStyle';
}

/** The placeholders of a layout or a master. Of several with one index or kind, the first counts. */
export class Placeholders {
  readonly #byIndex = new Map<string | undefined, XmlElement>();
  readonly #byKind = new Map<string, XmlElement>();

  constructor(root: XmlElement | undefined) {
    for (const shape of elements(first(root, 'cSld', 'spTree')).reverse()) {
      const placeholder = placeholderOf(shape);
      if (!placeholder) continue;
      this.#byIndex.set(attribute(placeholder, 'idx'), shape);
      this.#byKind.set(kindOf(placeholder), shape);
    }
  }

  /** The shape here that a placeholder inherits from: by its index, else by its kind. */
  counterpart(shape: XmlElement): XmlElement | undefined {
    const placeholder = placeholderOf(shape);
    if (!placeholder) return undefined;
    const index = attribute(placeholder, 'idx');
    return (
      (index === undefined ? undefined : this.#byIndex.get(index)) ?? this.#byKind.get(kindOf(placeholder))
    );
  }
}
