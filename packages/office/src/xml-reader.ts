import { element, invalidFile, type XmlElement, type XmlNode } from './xml';

/** The most elements that may be open at once, the document around the root counted too. */
const MAX_DEPTH = 200;

const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };
const REFERENCE = /&(?:#(\d+)|#[xX]([\dA-Fa-f]+)|(\w+));/g;
const LAST_CODE_POINT = 0x10ffff;
const COMMENT = '<!--';
const CDATA = '<![CDATA[';
const LINE_END = /\r\n?/g;
const WIDE_SPACE = /\s/;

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
const NAME_SLOTS = 0xff;

function decode(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(REFERENCE, (reference, decimal?: string, hexadecimal?: string, name?: string) => {
    if (name !== undefined) return Object.hasOwn(ENTITIES, name) ? ENTITIES[name]! : reference;
    const code = decimal === undefined ? Number.parseInt(hexadecimal!, 16) : Number(decimal);
    return code <= LAST_CODE_POINT ? String.fromCodePoint(code) : '';
  });
}

/**
 * The children of an element of which nothing was read yet. Most elements hold one child: a list of their own,
 * made empty and then grown, would take several times the room.
 */
const UNREAD: XmlNode[] = [];

function append(parent: XmlElement, child: XmlNode): void {
  if (parent.children === UNREAD) parent.children = [child];
  else parent.children.push(child);
}

export function parseXml(source: string): XmlElement {
  // XML 1.0, 2.11: every way to end a line reads as a line feed.
  const text = source.includes('\r') ? source.replace(LINE_END, '\n') : source;
  const document = element('', {}, UNREAD);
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
      const name = nameAt(text, position + 2, nameEnd, names);
      if (open.length === 1 || name !== current.name) throw invalidFile();
      if (current.children === UNREAD) current.children = [];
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
      const name = nameAt(text, position + 1, nameEnd, names);
      const isEmpty = text.charCodeAt(end - 1) === SLASH;
      const node = element(name, readAttributes(text, nameEnd, end, names), isEmpty ? [] : UNREAD);
      append(current, node);
      if (!isEmpty) {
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
