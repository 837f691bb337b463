import { isAscii } from 'node:buffer';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { MAX_TEMPLATE_BYTES } from '@qor/core/limits';
import { attribute, elements, invalidFile, type XmlElement } from './xml';
import { parseXml } from './xml-reader';
import { serializeXml } from './xml-writer';
import { bufferOf, unzipEntry, writeZip, type ZipEntry, zipEntries } from './zip';

const MEBIBYTE = 1024 * 1024;
const MAX_UNPACKED_BYTES = 80 * MEBIBYTE;
export const MAX_XML_BYTES = 8 * MEBIBYTE;
const MAX_ENTRIES = 2000;
/** Of all parts together: a tree takes some fifty times the room of the shortest elements that it can hold. */
const MAX_ELEMENTS = 5_000_000;

const LESS = 60;
const SLASH = 47;

/** The beginning of an Office file from before the zip packages. Password-protected new files are such files too. */
const OLE_HEADER = Uint8Array.of(0xd0, 0xcf, 0x11, 0xe0);
/** The name under which Office keeps a password-protected package inside such a file. */
const ENCRYPTED = Buffer.from('EncryptedPackage', 'utf16le');

const CONTENT_TYPES = '[Content_Types].xml';
const PACKAGE_RELATIONSHIPS = '_rels/.rels';

export interface ArchiveLimits {
  maxBytes?: number;
  maxUnpacked?: number;
  maxElements?: number;
}

export interface Relationship {
  /** The last word of the type's address: "worksheet", "image". */
  type: string;
  /** The name of the part, however the relationship spells it; for an external target not to be used. */
  target: string;
  isExternal: boolean;
}

interface ParsedPart {
  root: XmlElement;
  isChanged: boolean;
}

export function tooLarge(): DomainError {
  return new DomainError(ErrorCode.TEMPLATE_TOO_LARGE, 'The document is too large for a template');
}

function isEncrypted(bytes: Uint8Array): boolean {
  return bufferOf(bytes).includes(ENCRYPTED);
}

function startsWith(bytes: Uint8Array, expected: Uint8Array): boolean {
  return expected.every((byte, index) => bytes[index] === byte);
}

/** The part that a relationship of a part in `folder` leads to. */
export function resolvePath(folder: string, target: string): string {
  const steps = target.replaceAll('\\', '/');
  if (steps.startsWith('/')) return steps.slice(1);
  const path = folder.split('/').filter(Boolean);
  for (const segment of steps.split('/')) {
    if (segment === '..') path.pop();
    else if (segment !== '.') path.push(segment);
  }
  return path.join('/');
}

/** The same for all the ways in which programs write the name of one part: in other letters or with "%20". */
function plainName(name: string): string {
  try {
    return decodeURIComponent(name).toLowerCase();
  } catch {
    return name.toLowerCase();
  }
}

/** Lists what is to be unpacked, after the sizes of everything in the package were found small enough. */
function listParts(bytes: Uint8Array, maxUnpacked: number): ZipEntry[] {
  const parts: ZipEntry[] = [];
  let count = 0;
  let unpacked = 0;
  for (const entry of zipEntries(bytes)) {
    count += 1;
    unpacked += entry.size;
    if (count > MAX_ENTRIES || unpacked > maxUnpacked) throw tooLarge();
    if (!entry.name.endsWith('/')) parts.push(entry);
  }
  return parts;
}

function countElements(xml: Uint8Array): number {
  let count = 0;
  for (let place = 0; place < xml.length; place += 1) {
    if (xml[place] === LESS && xml[place + 1] !== SLASH) count += 1;
  }
  return count;
}

/** Parts are UTF-8, or begin with the mark of the wide encoding. Most sheets are plain ASCII, read in no time. */
function textOfPart(bytes: Uint8Array): string {
  if (isAscii(bytes)) return bufferOf(bytes).toString('latin1');
  const isWide = bytes[0] === 0xff && bytes[1] === 0xfe;
  return new TextDecoder(isWide ? 'utf-16le' : 'utf-8').decode(bytes);
}

/** An Office file in memory: its parts by name, parsed when asked for and written back untouched unless changed. */
export class OfficeArchive {
  readonly parts: Map<string, Uint8Array>;
  readonly trees = new Map<string, ParsedPart>();
  #elements = 0;
  /** Null for a package that is made from nothing, which the engine does not read again. */
  #limits: Required<ArchiveLimits> | null = null;
  /** The names of the parts that were read, by their plain form. */
  #names: Map<string, string> | null = null;

  constructor(parts = new Map<string, Uint8Array>()) {
    this.parts = parts;
  }

  static open(
    bytes: Uint8Array,
    {
      maxBytes = MAX_TEMPLATE_BYTES,
      maxUnpacked = MAX_UNPACKED_BYTES,
      maxElements = MAX_ELEMENTS,
    }: ArchiveLimits = {},
  ): OfficeArchive {
    if (bytes.length > maxBytes) throw tooLarge();
    if (startsWith(bytes, OLE_HEADER)) {
      const code = isEncrypted(bytes) ? ErrorCode.TEMPLATE_UNSUPPORTED : ErrorCode.TEMPLATE_OLD_FORMAT;
      throw new DomainError(code, 'Old or password-protected Office file');
    }
    try {
      const parts = new Map<string, Uint8Array>();
      for (const entry of listParts(bytes, maxUnpacked)) {
        parts.set(entry.name.replace(/^\//, ''), unzipEntry(bytes, entry));
      }
      const archive = new OfficeArchive(parts);
      archive.#limits = { maxBytes, maxUnpacked, maxElements };
      return archive;
    } catch (error) {
      throw error instanceof DomainError ? error : invalidFile();
    }
  }

  /** The name under which the package has a part. */
  #own(name: string): string {
    if (this.parts.has(name) || this.trees.has(name)) return name;
    this.#names ??= new Map([...this.parts.keys()].map((known) => [plainName(known), known]));
    const own = this.#names.get(plainName(name));
    return own !== undefined && this.parts.has(own) ? own : name;
  }

  has(name: string): boolean {
    const own = this.#own(name);
    return this.parts.has(own) || this.trees.has(own);
  }

  /** The bytes as read, set or last saved, without what was changed in the part's tree since. */
  bytes(name: string): Uint8Array | undefined {
    return this.parts.get(this.#own(name));
  }

  setBytes(name: string, bytes: Uint8Array): void {
    this.parts.set(this.#own(name), bytes);
  }

  remove(name: string): void {
    const own = this.#own(name);
    this.parts.delete(own);
    this.trees.delete(own);
  }

  /** The part's own tree: whoever changes it says so with `markChanged`. */
  xml(partName: string): XmlElement | undefined {
    const name = this.#own(partName);
    const held = this.trees.get(name);
    if (held) return held.root;
    const bytes = this.parts.get(name);
    if (!bytes) return undefined;
    if (bytes.length > MAX_XML_BYTES) throw tooLarge();
    const count = this.#elements + countElements(bytes);
    if (count > (this.#limits?.maxElements ?? MAX_ELEMENTS)) throw tooLarge();
    const root = parseXml(textOfPart(bytes));
    this.trees.set(name, { root, isChanged: false });
    this.#elements = count;
    return root;
  }

  setXml(name: string, root: XmlElement): void {
    this.trees.set(this.#own(name), { root, isChanged: true });
  }

  markChanged(name: string): void {
    const held = this.trees.get(this.#own(name));
    if (held) held.isChanged = true;
  }

  /** By relationship id. The empty name stands for the package itself. */
  relationships(name: string): Map<string, Relationship> {
    const folder = name.slice(0, name.lastIndexOf('/') + 1);
    const relationships = new Map<string, Relationship>();
    for (const node of elements(this.xml(relationshipsPart(name)), 'Relationship')) {
      const type = attribute(node, 'Type') ?? '';
      relationships.set(attribute(node, 'Id') ?? '', {
        type: type.slice(type.lastIndexOf('/') + 1),
        target: this.#own(resolvePath(folder, attribute(node, 'Target') ?? '')),
        isExternal: attribute(node, 'TargetMode') === 'External',
      });
    }
    return relationships;
  }

  /** The part of a type, such as "styles", that another one relates to first. */
  relatedPart(name: string, type: string): string | undefined {
    return [...this.relationships(name).values()].find((relationship) => relationship.type === type)?.target;
  }

  /** What was opened stays within the limits that it was opened under, so that it can be opened again. */
  save(): Uint8Array {
    for (const [name, { root, isChanged }] of this.trees) {
      if (isChanged) this.parts.set(name, serializeXml(root));
    }
    const leading = [CONTENT_TYPES, PACKAGE_RELATIONSHIPS]
      .map((name) => this.#own(name))
      .filter((name) => this.parts.has(name));
    const names = new Set([...leading, ...this.parts.keys()]);
    if (this.#limits && this.#isOverLimits(this.#limits)) throw tooLarge();
    const bytes = writeZip([...names].map((name) => [name, this.parts.get(name)!] as const));
    if (this.#limits && bytes.length > this.#limits.maxBytes) throw tooLarge();
    return bytes;
  }

  #isOverLimits({ maxUnpacked, maxElements }: Required<ArchiveLimits>): boolean {
    const parsed = [...this.trees.keys()].map((name) => this.parts.get(name)!);
    return (
      this.parts.size > MAX_ENTRIES ||
      [...this.parts.values()].reduce((sum, { length }) => sum + length, 0) > maxUnpacked ||
      parsed.some(({ length }) => length > MAX_XML_BYTES) ||
      parsed.reduce((sum, part) => sum + countElements(part), 0) > maxElements
    );
  }
}

export function relationshipsPart(name: string): string {
  const file = name.lastIndexOf('/') + 1;
  return `${name.slice(0, file)}_rels/${name.slice(file)}.rels`;
}
