import type { XmlElement } from './xml';

const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
/** Characters that XML cannot carry, unpaired surrogates among them. */
const FORBIDDEN = /[\0-\x08\x0B\x0C\x0E-\x1F\uFFFE\uFFFF]|\p{Surrogate}/gu;
/** What `encode` may have to change; most texts hold none of it. */
const SPECIAL = /[&<>\0-\x08\x0B-\x1F\uD800-\uDFFF\uFFFE\uFFFF]/;
const SPECIAL_IN_ATTRIBUTE = /["\n\t]/;
const PIECE_LENGTH = 16_384;

export function encode(text: string): string {
  if (!SPECIAL.test(text)) return text;
  return text
    .replace(FORBIDDEN, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('\r', '&#13;');
}

function encodeAttribute(text: string): string {
  if (!SPECIAL_IN_ATTRIBUTE.test(text)) return encode(text);
  return encode(text).replaceAll('"', '&quot;').replaceAll('\n', '&#10;').replaceAll('\t', '&#9;');
}

/** Where text is written to. `flush` is offered what is there at the ends of elements. */
export interface XmlOutput {
  text: string;
  flush?(): void;
}

/**
 * Content that its maker has written and encoded itself, made piece by piece as it goes out: a million cells as
 * elements would fill the memory.
 */
interface Markup {
  pieces: Iterable<string>;
}

export interface WrittenElement extends Pick<XmlElement, 'name' | 'attributes'> {
  children: readonly (WrittenElement | Markup | string)[];
}

function writeMarkup({ pieces }: Markup, output: XmlOutput): void {
  for (const piece of pieces) {
    output.text += piece;
    if (output.text.length > PIECE_LENGTH) output.flush?.();
  }
}

export function write(node: WrittenElement | Markup | string, output: XmlOutput): void {
  if (typeof node === 'string') output.text += encode(node);
  else if ('pieces' in node) writeMarkup(node, output);
  else writeElement(node, output);
}

function writeElement(node: WrittenElement, output: XmlOutput): void {
  output.text += `<${node.name}`;
  for (const name in node.attributes) {
    const value = node.attributes[name];
    if (value != null) output.text += ` ${name}="${encodeAttribute(value)}"`;
  }
  if (node.children.length === 0) {
    output.text += '/>';
    return;
  }
  output.text += '>';
  for (const child of node.children) write(child, output);
  output.text += `</${node.name}>`;
  if (output.text.length > PIECE_LENGTH) output.flush?.();
}

/** The document as a file holds it, encoded piece by piece: a large sheet as a single text takes ten times as long. */
export function serializeXml(root: WrittenElement): Uint8Array {
  const encoder = new TextEncoder();
  const pieces: Uint8Array[] = [];
  const output = {
    text: DECLARATION,
    flush() {
      pieces.push(encoder.encode(output.text));
      output.text = '';
    },
  };
  write(root, output);
  output.flush();
  return Buffer.concat(pieces);
}
