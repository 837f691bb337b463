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

  /** The shape of a layout that a placeholder of a slide inherits from: by its index, else by its kind. */
  onLayout(shape: XmlElement): XmlElement | undefined {
    const placeholder = placeholderOf(shape);
    const index = placeholder && attribute(placeholder, 'idx');
    const shared = index === undefined ? undefined : this.#byIndex.get(index);
    return shared ?? (placeholder && this.#byKind.get(kindOf(placeholder)));
  }

  /**
   * The shape of a master that a placeholder of a layout inherits from. The indexes of a master are its own: "2" is
   * its date, and the second text of many layouts. Pictures, tables and charts inherit from its body.
   */
  onMaster(shape: XmlElement): XmlElement | undefined {
    const placeholder = placeholderOf(shape);
    if (!placeholder) return undefined;
    const kind = kindOf(placeholder);
    return this.#byKind.get(kind === 'title' || HIDDEN.has(kind) ? kind : 'body');
  }
}
