import { DomainError, ErrorCode } from '@qor/core/errors';
import { type OfficeArchive, relationshipsPart } from '../archive';
import { attribute, elements, first, invalidFile, localName, type XmlElement } from '../xml';
import type { SheetEntry } from './sheet';

const CONTENT_TYPES = '[Content_Types].xml';
const MAIN_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml';
const ANY_MAIN_TYPE = /main\+xml$/;
const OTHER_KIND = /macroEnabled|template|wordprocessing|presentation/;
const DEFAULT_PART = 'xl/workbook.xml';

export interface WorkbookParts {
  partName: string;
  root: XmlElement;
  stylesPart: string;
  styles: XmlElement;
  theme: XmlElement | undefined;
  sharedStringsPart: string | undefined;
  sheets: SheetEntry[];
}

/** Many programs give the workbook its type as the default of all ".xml" parts, so every entry is looked at. */
function assertPlainWorkbook(archive: OfficeArchive): void {
  const types = elements(archive.xml(CONTENT_TYPES))
    .map((node) => attribute(node, 'ContentType') ?? '')
    .filter((type) => ANY_MAIN_TYPE.test(type));
  if (types.includes(MAIN_TYPE)) return;
  if (types.some((type) => OTHER_KIND.test(type))) {
    throw new DomainError(ErrorCode.TEMPLATE_UNSUPPORTED, 'Only .xlsx workbooks are supported');
  }
  throw invalidFile();
}

function targetOf(archive: OfficeArchive, partName: string, type: string): string | undefined {
  for (const relationship of archive.relationships(partName).values()) {
    if (relationship.type === type) return relationship.target;
  }
  return undefined;
}

function listSheets(archive: OfficeArchive, partName: string, root: XmlElement): SheetEntry[] {
  const relationships = archive.relationships(partName);
  const listed = new Set<string>();
  return elements(first(root, 'sheets'), 'sheet').flatMap((entry, index) => {
    const relationship = relationships.get(attribute(entry, 'id') ?? '');
    // A part is one sheet: under hundreds of tabs a small one would take gigabytes.
    if (relationship?.type !== 'worksheet' || listed.has(relationship.target)) return [];
    listed.add(relationship.target);
    const isHidden = (attribute(entry, 'state') ?? 'visible') !== 'visible';
    return { name: attribute(entry, 'name') ?? '', partName: relationship.target, isHidden, index };
  });
}

/** Finds what a workbook is made of, and refuses every package that is none or lacks a part that it needs. */
export function findParts(archive: OfficeArchive): WorkbookParts {
  assertPlainWorkbook(archive);
  const partName = targetOf(archive, '', 'officeDocument') ?? DEFAULT_PART;
  const root = archive.xml(partName);
  if (!root || localName(root) !== 'workbook') throw invalidFile();

  const stylesPart = targetOf(archive, partName, 'styles') ?? '';
  const styles = archive.xml(stylesPart);
  const sheets = listSheets(archive, partName, root);
  if (!styles || sheets.length === 0) throw invalidFile();
  return {
    partName,
    root,
    stylesPart,
    styles,
    theme: archive.xml(targetOf(archive, partName, 'theme') ?? ''),
    sharedStringsPart: targetOf(archive, partName, 'sharedStrings'),
    sheets,
  };
}

function removeWhere(archive: OfficeArchive, partName: string, name: string, value: string): void {
  const root = archive.xml(partName);
  if (!root) return;
  const wanted = value.toLowerCase();
  root.children = root.children.filter(
    (node) => typeof node === 'string' || attribute(node, name)?.toLowerCase() !== wanted,
  );
  archive.markChanged(partName);
}

/** Takes a part that another one relates to out of the package, with everything that names it. */
export function removeRelatedPart(archive: OfficeArchive, partName: string, type: string): void {
  for (const [id, relationship] of archive.relationships(partName)) {
    if (relationship.type !== type) continue;
    removeWhere(archive, relationshipsPart(partName), 'Id', id);
    removeWhere(archive, CONTENT_TYPES, 'PartName', `/${relationship.target}`);
    archive.remove(relationship.target);
    return;
  }
}
