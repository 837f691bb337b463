import { type OfficeArchive, relationshipsPart } from '../archive';
import { attribute, first, type XmlElement } from '../xml';
import { readParagraph } from './characters';
import type { WritableDocument } from './document';
import { isMergeRule, mergedColumn, settleField, type WordField } from './fields';
import { mergePlaces } from './form-places';
import { setProperty } from './markup';
import type { FileText } from './texts';

/*
 * A letter that was made for a list of people has a merge field for each column. Filled for one of them, it is a letter like
 * any other.
 */

const isMerged = (field: WordField) => mergedColumn(field) !== undefined || isMergeRule(field);

/** Few texts have any. */
export const mergePlacesIn = ({ items, fields }: FileText) => (fields.length > 0 ? mergePlaces(items) : []);

/** "IF «Giới tính» = …" goes on saying what it said for somebody else: nobody can type what it asks for. */
export const columnsAskedIn = ({ fields }: FileText) =>
  fields.flatMap((field) => {
    const isAsked = field.outer?.marks.some(({ node }) => node === field.node);
    return (isAsked && mergedColumn(field)) || [];
  });

function remove(parent: XmlElement, isGone: (node: XmlElement) => boolean): void {
  parent.children = parent.children.filter((child) => typeof child === 'string' || !isGone(child));
}

/** Word would ask for the list again, and whoever gets the letter need not know where it lies. */
function forgetList(archive: OfficeArchive, partName: string): void {
  const name = archive.relatedPart(partName, 'settings') ?? '';
  const settings = archive.xml(name);
  if (!settings || !first(settings, 'mailMerge')) return;
  setProperty(settings, 'mailMerge', null);
  archive.markChanged(name);
  const links = relationshipsPart(name);
  const sources = archive.xml(links);
  if (sources) remove(sources, (node) => /\/mailMerge\w+$/.test(attribute(node, 'Type') ?? ''));
  archive.markChanged(links);
}

/** Makes text of the merge fields: without a list, LibreOffice leaves out the whole line of an empty one. */
export function endMerge(
  { archive, partName, willChange }: WritableDocument,
  texts: readonly FileText[],
): void {
  forgetList(archive, partName);
  for (const { paragraph, part, fields } of texts) {
    if (!fields.some(isMerged)) continue;
    willChange(part);
    const left = readParagraph(paragraph);
    const merged = new Set(left.fields.filter(isMerged).map(({ node }) => node));
    const asks = ({ node, marks }: WordField) =>
      merged.has(node) || marks.some((mark) => merged.has(mark.node));
    // "«Next Record»" is no text of the letter.
    for (const { node, parent, field } of left.items)
      if (field && isMergeRule(field)) remove(parent, (child) => child === node);
    for (const field of left.fields.toReversed())
      if (field.isClosed && asks(field)) settleField(paragraph, field);
  }
}
