/*
 * Builds an Office package in memory. Parts, pictures and relationships go straight into one
 * archive, while the list of content types grows beside it with each new part or picture
 * extension. That list becomes an entry of its own only when the package is saved, so saving comes
 * after all additions. Relationship targets are written just as the caller gives them.
 */
import { OfficeArchive, relationshipsPart } from './archive';
import { element } from './xml';
import { serializeXml, type WrittenElement } from './xml-writer';

export const SPREADSHEET_NAMESPACE = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
export const RELATIONSHIPS_NAMESPACE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
export const DRAWINGML = 'http://schemas.openxmlformats.org/drawingml/2006';

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const OFFICE_TYPE = 'application/vnd.openxmlformats-officedocument';
const CONTENT_TYPES = Object.freeze({
  workbook: `${OFFICE_TYPE}.spreadsheetml.sheet.main+xml`,
  styles: `${OFFICE_TYPE}.spreadsheetml.styles+xml`,
  worksheet: `${OFFICE_TYPE}.spreadsheetml.worksheet+xml`,
  drawing: `${OFFICE_TYPE}.drawing+xml`,
  chart: `${OFFICE_TYPE}.drawingml.chart+xml`,
});

export interface Link {
  type: 'officeDocument' | 'worksheet' | 'styles' | 'drawing' | 'chart' | 'image';
  target: string;
  /** Without it "rId" and the link's place, from 1. */
  id?: string;
}

/** A package made from nothing, in which no part can be without its content type. */
export class NewPackage {
  readonly #archive = new OfficeArchive();
  /**
   * Defaults go by extension. Relationship parts count on the first one, as linking adds no type
   * of its own.
   */
  readonly #types = [
    element('Default', {
      Extension: 'rels',
      ContentType: 'application/vnd.openxmlformats-package.relationships+xml',
    }),
    element('Default', { Extension: 'xml', ContentType: 'application/xml' }),
  ];

  add(name: string, type: keyof typeof CONTENT_TYPES, content: WrittenElement | string): void {
    // Part names in the content types begin with a slash, names in the archive don't. The Override
    // outranks the Default for "xml".
    this.#types.push(element('Override', { PartName: `/${name}`, ContentType: CONTENT_TYPES[type] }));
    const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : serializeXml(content);
    this.#archive.setBytes(name, bytes);
  }

  /** A picture, whose type goes by its extension. */
  addMedia(name: string, type: string, bytes: Uint8Array): void {
    const extension = name.slice(name.lastIndexOf('.') + 1);
    // One Default serves all pictures of an extension, so the type given with the first one
    // stands. At the front it keeps the Defaults ahead of the Overrides.
    if (!this.#types.some(({ attributes }) => attributes.Extension === extension)) {
      this.#types.unshift(element('Default', { Extension: extension, ContentType: type }));
    }
    this.#archive.setBytes(name, bytes);
  }

  /** The empty name stands for the package itself. */
  link(name: string, links: readonly Link[]): void {
    const nodes = links.map(({ type, target, id }, index) =>
      element('Relationship', {
        Id: id ?? `rId${index + 1}`,
        Type: `${RELATIONSHIPS_NAMESPACE}/${type}`,
        Target: target,
      }),
    );
    const root = element('Relationships', { xmlns: `${PACKAGE}/relationships` }, nodes);
    this.#archive.setXml(relationshipsPart(name), root);
  }

  save(): Uint8Array {
    const types = element('Types', { xmlns: `${PACKAGE}/content-types` }, this.#types);
    this.#archive.setXml('[Content_Types].xml', types);
    return this.#archive.save();
  }
}
