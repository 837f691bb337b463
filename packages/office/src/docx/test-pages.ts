import type { FontMetrics } from '../font-metrics';
import type { RenderedPage, TextItem } from '../page-model';
import { docxOf } from './test-file';

/** A made-up face: at the default size of 10 every character is a square of 10 points with its baseline at 8. */
export const metrics: FontMetrics = {
  missing: new Set(),
  width: (text, { size }) => text.length * size,
  line: ({ size }) => ({ height: size, ascent: size * 0.8 }),
};

/** A `w:sectPr` for paper of that size in points, without margins unless `inside` names some. */
export function paper(width: number, height: number, inside = ''): string {
  const margins = '<w:pgMar w:top="0" w:bottom="0" w:left="0" w:right="0" w:header="0" w:footer="0"/>';
  return `<w:sectPr>${inside}<w:pgSz w:w="${width * 20}" w:h="${height * 20}"/>${margins}</w:sectPr>`;
}

/** A file with header and footer parts. `reference` names them in a section. */
export function docxWithMargins(body: string, margins: Record<string, string>, settings = ''): Uint8Array {
  const entries = Object.entries(margins);
  return docxOf(body, {
    settings,
    relations: entries.map(([id]) => [id, 'header', `${id}.xml`]),
    parts: Object.fromEntries(entries.map(([id, blocks]) => [`word/${id}.xml`, `<w:hdr>${blocks}</w:hdr>`])),
  });
}

export const reference = (margin: 'header' | 'footer', id: string, kind = 'default') =>
  `<w:${margin}Reference w:type="${kind}" r:id="${id}"/>`;

export const inRun = (markup: string) => `<w:r>${markup}</w:r>`;

/** A VML rectangle with that CSS style, and `inside` it its wrapping or its text box. */
export const rectangle = (style: string, inside = '') =>
  inRun(`<w:pict><v:rect style="${style}">${inside}</v:rect></w:pict>`);

export function textItemsOf({ items }: RenderedPage): TextItem[] {
  return items.filter((item): item is TextItem => item.type === 'text' && item.text.trim() !== '');
}

/** The words of a page as "word@x,top", for text of the default size. */
export function wordsOf(page: RenderedPage): string {
  return textItemsOf(page)
    .flatMap(({ text, x, y, width }) =>
      Array.from(
        text.matchAll(/[^ ]+/g),
        (word) => `${word}@${x + (word.index * width) / text.length},${y - 8}`,
      ),
    )
    .join(' ');
}
