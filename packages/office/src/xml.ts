import { DomainError, ErrorCode } from '@qor/core/errors';

/** The most elements that may be open at once, the document around the root counted too. */
const MAX_DEPTH = 200;

const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };
const REFERENCE = /&(?:#(\d+)|#[xX]([\dA-Fa-f]+)|(\w+));/g;
const LAST_CODE_POINT = 0x10ffff;
/** Characters that XML cannot carry, unpaired surrogates among them. */
const FORBIDDEN = /[\0-\x08\x0B\x0C\x0E-\x1F\uFFFE\uFFFF]|\p{Surrogate}/gu;

/** What `encode` may have to change; most texts hold none of it. */
const SPECIAL = /[&<>\0-\x08\x0B\x0C\x0E-\x1F\uD800-\uDFFF\uFFFE\uFFFF]/;
const SPECIAL_IN_ATTRIBUTE = /["\n\r\t]/;

const TAB = 9;
const CARRIAGE_RETURN = 13;
const SPACE = 32;
const EXCLAMATION = 33;
const DOUBLE_QUOTE = 34;
const SINGLE_QUOTE = 39;
const SLASH = 47;
const LESS = 60;
const EQUALS = 61;
const GREATER = 62;
const QUESTION = 63;
const NO_BREAK_SPACE = 0xa0;
const BYTE_ORDER_MARK = 0xfeff;
const WIDE_SPACE = /\s/;
const COMMENT = '<!--';
const CDATA = '<![CDATA[';
const NAME_SLOTS = 0xff;
const PIECE_LENGTH = 16_384;

export type XmlNode = XmlElement | string;

export interface XmlElement {
  /** As written in the file, prefix included: "w:p". */
  name: string;
  /** By the name as written. An absent value is not written. */
  attributes: Record<string, string | null | undefined>;
  children: XmlNode[];
  /** Set while rows or columns move: nothing is left of what the element spoke of. Never written. */
  isGone?: boolean;
}

export function invalidFile(message = 'The file is not a valid Office document'): DomainError {
  return new DomainError(ErrorCode.TEMPLATE_INVALID, message);
}

export function element(
  name: string,
  attributes: XmlElement['attributes'] = {},
  children: XmlNode[] = [],
): XmlElement {
  return { name, attributes, children };
}

/** A new element in the namespace of an existing one. */
export function sibling(
  like: XmlElement,
  name: string,
  attributes?: XmlElement['attributes'],
  children?: XmlNode[],
): XmlElement {
  return element(prefixOf(like) + name, attributes, children);
}

export function copyOf(node: XmlElement): XmlElement {
  const children = node.children.map((child) => (typeof child === 'string' ? child : copyOf(child)));
  return { name: node.name, attributes: { ...node.attributes }, children };
}

export function localName(node: XmlElement): string {
  return node.name.slice(node.name.indexOf(':') + 1);
}

export function prefixOf(node: XmlElement): string {
  return node.name.slice(0, node.name.indexOf(':') + 1);
}

/** By local name, whatever the prefix. */
export function isNamed(node: XmlElement, name: string): boolean {
  return node.name === name || (node.name.endsWith(name) && localName(node) === name);
}

export function elements(node: XmlElement | null | undefined, name?: string): XmlElement[] {
  const found: XmlElement[] = [];
  for (const child of node?.children ?? []) {
    if (typeof child !== 'string' && (name === undefined || isNamed(child, name))) found.push(child);
  }
  return found;
}

function child(node: XmlElement, name: string): XmlElement | undefined {
  for (const candidate of node.children) {
    if (typeof candidate !== 'string' && isNamed(candidate, name)) return candidate;
  }
  return undefined;
}

/** Follows a path of local names, taking the first child of each name. */
export function first(node: XmlElement | null | undefined, ...names: string[]): XmlElement | undefined {
  let found = node ?? undefined;
  for (const name of names) found = found && child(found, name);
  return found;
}

/** The attribute of exactly that name, else the first one that has it behind a prefix: "id" finds "r:id". */
export function attribute(node: XmlElement | null | undefined, name: string): string | undefined {
  if (!node) return undefined;
  const value = node.attributes[name];
  if (value != null) return value;
  for (const key in node.attributes) {
    if (key.endsWith(name) && key.endsWith(`:${name}`)) return node.attributes[key] ?? undefined;
  }
  return undefined;
}

export function textOf(node: XmlNode | null | undefined): string {
  if (!node) return '';
  if (typeof node === 'string') return node;
  let text = '';
  for (const child of node.children) text += typeof child === 'string' ? child : textOf(child);
  return text;
}

/** Visits an element and everything below it, parents before children. */
export function walk(node: XmlElement, visit: (node: XmlElement) => void): void {
  visit(node);
  for (const child of node.children) if (typeof child !== 'string') walk(child, visit);
}

export function decode(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(REFERENCE, (reference, decimal?: string, hexadecimal?: string, name?: string) => {
    if (name !== undefined) return Object.hasOwn(ENTITIES, name) ? ENTITIES[name]! : reference;
    const code = decimal === undefined ? Number.parseInt(hexadecimal!, 16) : Number(decimal);
    return code <= LAST_CODE_POINT ? String.fromCodePoint(code) : '';
  });
}

/** An array that grows from empty reserves room for many; most elements hold one child. */
function append(parent: XmlElement, child: XmlNode): void {
  if (parent.children.length === 0) parent.children = [child];
  else parent.children.push(child);
}

export function parseXml(text: string): XmlElement {
  const document = element('');
  const open = [document];
  const names: string[] = [];
  let current = document;
  let position = text.charCodeAt(0) === BYTE_ORDER_MARK ? 1 : 0;

  while (position < text.length) {
    if (text.charCodeAt(position) !== LESS) {
      const end = find(text, LESS, position);
      if (current !== document) append(current, decode(text.slice(position, end)));
      position = end;
      continue;
    }
    const kind = text.charCodeAt(position + 1);
    if (kind === SLASH) {
      const nameEnd = endOfName(text, position + 2);
      if (nameAt(text, position + 2, nameEnd, names) !== current.name || open.length === 1)
        throw invalidFile();
      open.pop();
      current = open[open.length - 1]!;
      position = endOfTag(text, nameEnd) + 1;
    } else if (kind === QUESTION) {
      position = endOfMarkup(text, '?>', position + 2);
    } else if (kind === EXCLAMATION) {
      position = readMarked(text, position, current);
    } else {
      const nameEnd = endOfName(text, position + 1);
      const end = endOfTag(text, nameEnd);
      const node = element(
        nameAt(text, position + 1, nameEnd, names),
        readAttributes(text, nameEnd, end, names),
      );
      append(current, node);
      if (text.charCodeAt(end - 1) !== SLASH) {
        open.push(node);
        current = node;
        if (open.length > MAX_DEPTH) throw invalidFile();
      }
      position = end + 1;
    }
  }
  const root = document.children[0];
  if (current !== document || root === undefined || typeof root === 'string') throw invalidFile();
  return root;
}

/** The position of the next such character, or the end. For the short texts of a sheet faster than indexOf. */
function find(text: string, code: number, from: number): number {
  let position = from;
  while (position < text.length && text.charCodeAt(position) !== code) position += 1;
  return position;
}

function endOfMarkup(text: string, marker: string, from: number): number {
  const start = text.indexOf(marker, from);
  if (start < 0) throw invalidFile();
  return start + marker.length;
}

/** Passes over a comment and takes the text of a CDATA section as it stands; nothing else begins with "<!". */
function readMarked(text: string, from: number, parent: XmlElement): number {
  if (text.startsWith(COMMENT, from)) return endOfMarkup(text, '-->', from + COMMENT.length);
  if (!text.startsWith(CDATA, from)) throw invalidFile();
  const start = from + CDATA.length;
  const end = endOfMarkup(text, ']]>', start);
  append(parent, text.slice(start, end - 3));
  return end;
}

function isSpace(code: number): boolean {
  if (code <= SPACE) return code === SPACE || (code >= TAB && code <= CARRIAGE_RETURN);
  return code >= NO_BREAK_SPACE && WIDE_SPACE.test(String.fromCharCode(code));
}

function endOfName(text: string, from: number): number {
  let end = from;
  for (; end < text.length; end += 1) {
    const code = text.charCodeAt(end);
    if (code === GREATER || code === SLASH || code === EXCLAMATION || code === QUESTION || isSpace(code))
      break;
  }
  if (end === from) throw invalidFile();
  return end;
}

/** The position of the ">" that ends a tag; one inside a quoted value does not. */
function endOfTag(text: string, from: number): number {
  for (let end = from; end < text.length; end += 1) {
    const code = text.charCodeAt(end);
    if (code === GREATER) return end;
    if (code === DOUBLE_QUOTE || code === SINGLE_QUOTE) end = find(text, code, end + 1);
  }
  throw invalidFile();
}

/** Takes what has the form name="value" and passes over the rest. */
function readAttributes(text: string, from: number, end: number, names: string[]): XmlElement['attributes'] {
  const attributes: XmlElement['attributes'] = {};
  let position = skipSpaces(text, from, end);
  while (position < end) {
    const name = position;
    while (position < end && text.charCodeAt(position) !== EQUALS && !isSpace(text.charCodeAt(position))) {
      position += 1;
    }
    const nameEnd = position;
    position = skipSpaces(text, position, end);
    if (text.charCodeAt(position) !== EQUALS) continue;
    position = skipSpaces(text, position + 1, end);
    const quote = text.charCodeAt(position);
    if (nameEnd === name || (quote !== DOUBLE_QUOTE && quote !== SINGLE_QUOTE)) continue;
    const close = find(text, quote, position + 1);
    attributes[nameAt(text, name, nameEnd, names)] = decode(text.slice(position + 1, close));
    position = skipSpaces(text, close + 1, end);
  }
  return attributes;
}

function skipSpaces(text: string, from: number, end: number): number {
  let position = from;
  while (position < end && isSpace(text.charCodeAt(position))) position += 1;
  return position;
}

/**
 * The name between two positions. A part repeats a few names a million times: the one string that stands for
 * a name is found by a hash of its characters, which costs far less than cutting it out anew.
 */
function nameAt(text: string, from: number, end: number, names: string[]): string {
  let hash = 0;
  for (let position = from; position < end; position += 1) {
    hash = (hash * 31 + text.charCodeAt(position)) & NAME_SLOTS;
  }
  const known = names[hash];
  if (known !== undefined && isAt(text, known, from, end)) return known;
  const name = text.slice(from, end);
  names[hash] = name;
  return name;
}

function isAt(text: string, name: string, from: number, end: number): boolean {
  if (name.length !== end - from) return false;
  for (let index = 0; index < name.length; index += 1) {
    if (name.charCodeAt(index) !== text.charCodeAt(from + index)) return false;
  }
  return true;
}

export function encode(text: string): string {
  if (!SPECIAL.test(text)) return text;
  return text.replace(FORBIDDEN, '').replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

export function encodeAttribute(text: string): string {
  if (!SPECIAL_IN_ATTRIBUTE.test(text)) return encode(text);
  return encode(text)
    .replaceAll('"', '&quot;')
    .replaceAll('\n', '&#10;')
    .replaceAll('\r', '&#13;')
    .replaceAll('\t', '&#9;');
}

/** Where text is written to. `flush` is offered what is there at the ends of elements. */
export interface XmlOutput {
  text: string;
  flush?(): void;
}

export function write(node: XmlNode, output: XmlOutput): void {
  if (typeof node === 'string') {
    output.text += encode(node);
    return;
  }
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

export function serializeXml(root: XmlElement): string {
  const output = { text: DECLARATION };
  write(root, output);
  return output.text;
}

/** The document as a file holds it, encoded piece by piece: a large sheet as a single text takes ten times as long. */
export function xmlBytes(root: XmlElement): Uint8Array {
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
