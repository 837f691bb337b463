import { DomainError, ErrorCode } from '@qor/core/errors';
import { OfficeArchive } from '../archive';
import {
  attribute,
  copyOf,
  elements,
  first,
  invalidFile,
  isNamed,
  textOf,
  walk,
  type XmlElement,
} from '../xml';
import { watchContentControls } from './content-controls';

const MAIN_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml';
const DOCUMENT_OR_TEMPLATE = /wordprocessingml\.(document|template)\.main/;
/** The largest part that is read holds some 400,000 elements of real text or tables, and many more of empty ones. */
const LIMITS = Object.freeze({ maxElements: 650_000 });

export interface WordDocument {
  archive: OfficeArchive;
  /** Of the main part, whose `w:document` is `root`. */
  partName: string;
  root: XmlElement;
  body: XmlElement;
}

function contentTypes(archive: OfficeArchive): string[] {
  const overrides = elements(archive.xml('[Content_Types].xml'), 'Override');
  return overrides.map((node) => attribute(node, 'ContentType') ?? '');
}

/** By content, whatever the file is called. A .dotx counts too, so that it is refused as the Word file it is. */
export function isWordDocument(bytes: Uint8Array): boolean {
  return contentTypes(OfficeArchive.open(bytes)).some((type) => DOCUMENT_OR_TEMPLATE.test(type));
}

/** Opens a .docx file and refuses every other package, Word's templates and files with macros among them. */
export function openDocument(bytes: Uint8Array): WordDocument {
  const archive = OfficeArchive.open(bytes, LIMITS);
  const partName = archive.relatedPart('', 'officeDocument');
  const root = partName === undefined ? undefined : archive.xml(partName);
  const body = first(root, 'body');
  if (partName === undefined || !root || !body || !isNamed(root, 'document')) throw invalidFile();
  if (!contentTypes(archive).includes(MAIN_TYPE)) {
    throw new DomainError(ErrorCode.TEMPLATE_UNSUPPORTED, 'Only .docx documents are supported');
  }
  return { archive, partName, root, body };
}

/** The first part of a type, such as "styles", that the main part relates to. */
export function relatedPart(
  { archive, partName }: Pick<WordDocument, 'archive' | 'partName'>,
  type: string,
): XmlElement | undefined {
  return archive.xml(archive.relatedPart(partName, type) ?? '');
}

function textBoxesIn(container: XmlElement | undefined): XmlElement[] {
  const boxes: XmlElement[] = [];
  if (container) walk(container, (node) => isNamed(node, 'txbxContent') && boxes.push(node));
  return boxes;
}

/** Files hold text boxes twice (`mc:AlternateContent`), and the copy that older programs show has to say the same. */
function renewCopies(part: XmlElement): void {
  walk(part, (node) => {
    if (!isNamed(node, 'AlternateContent')) return;
    const [boxes, copies] = ['Choice', 'Fallback'].map((name) => textBoxesIn(first(node, name)));
    if (boxes!.length !== copies!.length) return;
    for (const [index, copy] of copies!.entries())
      if (textOf(copy) !== textOf(boxes![index])) copy.children = copyOf(boxes![index]!).children;
  });
}

export interface WritableDocument extends WordDocument {
  /** Comes before a change of another part than the main one, such as a header. */
  willChange(partName: string): void;
  /** The file with the main part and those that were to change as they are now. All other parts keep their bytes. */
  save(): Uint8Array;
}

export function openForWriting(bytes: Uint8Array): WritableDocument {
  const document = openDocument(bytes);
  const { archive, partName, body } = document;
  const releases = new Map([[partName, watchContentControls(body)]]);
  return {
    ...document,
    willChange(name) {
      const part = releases.has(name) ? undefined : archive.xml(name);
      if (part) releases.set(name, watchContentControls(part));
    },
    save() {
      for (const [name, releaseControls] of releases) {
        releaseControls();
        renewCopies(archive.xml(name)!);
        archive.markChanged(name);
      }
      return archive.save();
    },
  };
}
