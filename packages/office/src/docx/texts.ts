import type { XmlElement } from '../xml';
import { listParagraphs, type ParagraphReading, readParagraph } from './characters';
import type { WordDocument } from './document';

/** A paragraph of a file in which marks are filled. */
export interface FileText extends ParagraphReading {
  paragraph: XmlElement;
  /** As `listParagraphs` counts those of the body; 0 around it, where fields have no places. */
  number: number;
  /** The name of the part that holds it. */
  part: string;
  text: string;
}

const AROUND: ReadonlySet<string> = new Set(['header', 'footer', 'footnotes', 'endnotes']);

/** Those of the body, whose paragraphs are given, then those around it. */
export function readTexts(
  { archive, partName }: Pick<WordDocument, 'archive' | 'partName'>,
  paragraphs: readonly XmlElement[],
): FileText[] {
  const read = (paragraph: XmlElement, number: number, part: string): FileText => {
    const reading = readParagraph(paragraph);
    return { ...reading, paragraph, number, part, text: reading.items.map((item) => item.text).join('') };
  };
  const own = paragraphs.map((paragraph, index) => read(paragraph, index + 1, partName));
  const parts = new Set<string>();
  for (const { type, target } of archive.relationships(partName).values())
    if (AROUND.has(type)) parts.add(target);
  const around = [...parts].flatMap((part) => {
    const root = archive.xml(part);
    return root ? listParagraphs(root).map((paragraph) => read(paragraph, 0, part)) : [];
  });
  return [...own, ...around];
}
