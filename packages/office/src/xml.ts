import { DomainError, ErrorCode } from '@qor/core/errors';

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

/** Nothing when the attribute is absent, empty or no finite number. */
export function numberAttribute(node: XmlElement | null | undefined, name: string): number | undefined {
  const value = Number(attribute(node, name)?.trim() || Number.NaN);
  return Number.isFinite(value) ? value : undefined;
}

/** Whether an attribute says yes: some programs write "1" and others "true". */
export function isYes(value: string | null | undefined): boolean {
  return value === '1' || value === 'true';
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
