import { OfficeArchive } from '../archive';
import type { XmlElement } from '../xml';
import { encode, write } from '../xml-writer';
import { listParagraphs, paragraphText } from './characters';
import { openDocument } from './document';

const SCHEMAS = 'http://schemas.openxmlformats.org';
const RELATION = `${SCHEMAS}/officeDocument/2006/relationships`;
const WORD_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml';
const NAMESPACES = `xmlns:w="${SCHEMAS}/wordprocessingml/2006/main" xmlns:r="${RELATION}"
  xmlns:m="${SCHEMAS}/officeDocument/2006/math"`;

type Relation = [id: string, type: string, target: string];

interface TestParts {
  /** What stands inside `w:styles`, `w:numbering` and `w:settings`. */
  styles?: string;
  numbering?: string;
  settings?: string;
  /** Further relationships of the main part, with targets relative to "word/". */
  relations?: Relation[];
  /** Whole parts by name. They add to the package and replace what it has. */
  parts?: Record<string, string | Uint8Array>;
}

function relationships(relations: Relation[]): string {
  const entries = relations.map(
    ([id, type, target]) => `<Relationship Id="${id}" Type="${RELATION}/${type}" Target="${target}"/>`,
  );
  return `<Relationships xmlns="${SCHEMAS}/package/2006/relationships">${entries.join('')}</Relationships>`;
}

/** A .docx file, given by what stands inside its `w:body`. */
export function docxOf(body: string, { relations = [], parts, ...inside }: TestParts = {}): Uint8Array {
  const kinds = Object.keys(inside);
  const override = (name: string, type = name) =>
    `<Override PartName="/word/${name}.xml" ContentType="${WORD_TYPE}.${type}+xml"/>`;
  const all: Record<string, string | Uint8Array> = {
    '[Content_Types].xml': `<Types xmlns="${SCHEMAS}/package/2006/content-types">
      <Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
      ${override('document', 'document.main')}${kinds.map((kind) => override(kind)).join('')}</Types>`,
    '_rels/.rels': relationships([['main', 'officeDocument', 'word/document.xml']]),
    'word/document.xml': `<w:document ${NAMESPACES}><w:body>${body}</w:body></w:document>`,
    'word/_rels/document.xml.rels': relationships([
      ...kinds.map((kind): Relation => [kind, kind, `${kind}.xml`]),
      ...relations,
    ]),
  };
  for (const [kind, xml] of Object.entries(inside)) {
    all[`word/${kind}.xml`] = `<w:${kind} ${NAMESPACES}>${xml}</w:${kind}>`;
  }
  const archive = new OfficeArchive();
  for (const [name, content] of Object.entries({ ...all, ...parts })) {
    archive.setBytes(name, typeof content === 'string' ? new TextEncoder().encode(content) : content);
  }
  return archive.save();
}

const wrapped = (name: string, inside: string) => inside && `<w:${name}>${inside}</w:${name}>`;

/** A run; `formats` is what stands inside its `w:rPr`. */
export function run(text: string, formats = ''): string {
  return `<w:r>${wrapped('rPr', formats)}<w:t xml:space="preserve">${encode(text)}</w:t></w:r>`;
}

/** A paragraph of markup, or of one plain run when `content` is no markup. */
export function paragraph(content = '', properties = ''): string {
  const inside = content === '' || content.startsWith('<') ? content : run(content);
  return `<w:p>${wrapped('pPr', properties)}${inside}</w:p>`;
}

/** A cell of blocks, or of one paragraph when `content` is no markup. */
export function cell(content = '', properties = ''): string {
  return `<w:tc>${wrapped('tcPr', properties)}${content.startsWith('<') ? content : paragraph(content)}</w:tc>`;
}

export function row(cells: string[], properties = ''): string {
  return `<w:tr>${wrapped('trPr', properties)}${cells.join('')}</w:tr>`;
}

/** `columns` are widths in twips. */
export function table(columns: number[], rows: string[], properties = ''): string {
  const grid = columns.map((width) => `<w:gridCol w:w="${width}"/>`).join('');
  return `<w:tbl><w:tblPr>${properties}</w:tblPr><w:tblGrid>${grid}</w:tblGrid>${rows.join('')}</w:tbl>`;
}

export function markupOf(node: XmlElement | undefined): string {
  const output = { text: '' };
  if (node) write(node, output);
  return output.text.replaceAll(' xml:space="preserve"', '');
}

/** The text of every paragraph of a file. */
export function textsOf(bytes: Uint8Array): string[] {
  return listParagraphs(openDocument(bytes).body).map(paragraphText);
}
