import { placeholdersIn } from '@qor/core/placeholders';
import type { FontMetrics } from '../../font-metrics';
import type { Warnings } from '../../page-items';
import type { WarningCode } from '../../page-model';
import { isObject, type LayoutLine } from '../../text-layout';
import { hasSamePaper } from '../layout/flow';
import { append, bottomOf, type Edges, emptyFragment, type LayoutFragment } from '../layout/fragment';
import { type LayoutPage, layoutWord } from '../layout/pages';
import type { ContentItem, DrawingPart, WordBlock } from '../reading/blocks';
import { buildWorkbook } from './build';
import { hasText } from './geometry';

/** Excel takes 255 characters, codes included. */
const MAX_HEADER_LENGTH = 250;
/** Excel's codes for the sides of a header, by a paragraph's alignment. Any other is left. */
const SECTIONS: ReadonlyMap<string | undefined, string> = new Map([
  ['center', '&C'],
  ['right', '&R'],
  ['end', '&R'],
]);

interface ConversionOptions {
  metrics: FontMetrics;
  /** A row for every line; otherwise a paragraph of several lines becomes one merged cell. */
  isExact?: boolean;
}

interface ConvertedDocument {
  bytes: Uint8Array;
  /** What could not be carried over. */
  warnings: WarningCode[];
  missingFonts: string[];
}

/** A "{{token}}" that lay in two cells could never be filled. */
function splitsMark(lines: readonly LayoutLine[]): boolean {
  const texts = lines.map(({ pieces }) =>
    pieces.map((piece) => (isObject(piece) ? '' : piece.text)).join(''),
  );
  return placeholdersIn(texts.join('')).length > texts.flatMap(placeholdersIn).length;
}

/** Excel has no letters that fill a shape. */
const isWatermark = (part: DrawingPart) => 'shape' in part && part.shape?.letters !== undefined;

const hasWatermark = (blocks: readonly WordBlock[]) =>
  blocks.some(
    (block) => block.type === 'paragraph' && block.floats.some(({ parts }) => parts.some(isWatermark)),
  );

function hasMoreThanText(blocks: readonly WordBlock[]): boolean {
  return blocks.some(
    (block) =>
      block.type !== 'paragraph' ||
      block.floats.some(({ parts }) => !parts.every(isWatermark)) ||
      block.content.some(({ kind }) => kind === 'object'),
  );
}

function headerPiece(item: ContentItem): string {
  if (item.kind !== 'text' && item.kind !== 'field') return '';
  const { name, size, bold, italic } = item.font;
  const style = [bold && 'Bold', italic && 'Italic'].filter(Boolean).join(' ') || 'Regular';
  const value =
    item.kind === 'text' ? item.text.replaceAll('&', '&&') : { PAGE: '&P', NUMPAGES: '&N' }[item.code];
  // A digit would be read as part of the size.
  return `&"${name},${style}"&${Math.round(size)}${/^\d/.test(value) ? ' ' : ''}${value}`;
}

/** The text of a header or footer in Excel's notation, which has room for nothing else. */
function toHeaderText(blocks: readonly WordBlock[], warnings: Warnings): string {
  const sides = new Map<string, string[]>(['&L', '&C', '&R'].map((code) => [code, []]));
  for (const block of blocks) {
    if (block.type !== 'paragraph') continue;
    const line = block.content.map(headerPiece).join('');
    const align = block.frame?.position.horizontal.align ?? block.align;
    if (line !== '') sides.get(SECTIONS.get(align) ?? '&L')!.push(line);
  }
  const text = [...sides].map(([code, lines]) => (lines.length > 0 ? code + lines.join('\n') : '')).join('');
  if (hasMoreThanText(blocks) || text.length > MAX_HEADER_LENGTH) warnings.add('headers');
  return text.length > MAX_HEADER_LENGTH ? '' : text;
}

/** The page from the top of its header on. */
function withHeader(page: LayoutPage): LayoutFragment {
  const shift = Math.max(page.header.height, page.section.top - page.section.headerDistance);
  const whole = emptyFragment();
  append(whole, page.header, 0, 0);
  append(whole, page, 0, shift);
  return { ...whole, height: page.height + shift };
}

function visibleOn({ boxes, frames, pictures }: LayoutFragment): Edges[] {
  return [...boxes.filter(hasText), ...frames, ...pictures];
}

/** Drops the empty pages at the end, judged without their headers, and the empty lines at the end of each page. */
function withoutBlankEnds(
  pages: readonly LayoutFragment[],
  bodies: readonly LayoutFragment[],
): LayoutFragment[] {
  const count = Math.max(1, bodies.findLastIndex((body) => visibleOn(body).length > 0) + 1);
  return pages.slice(0, count).map((page) => {
    const visible = visibleOn(page);
    if (visible.length === 0) return page;
    const height = bottomOf(visible);
    return { ...page, height, boxes: page.boxes.filter(({ y0 }) => y0 < height) };
  });
}

/** A workbook that prints like the Word document. A sheet has one page setup, which is the first section's. */
export function convertWordToExcel(
  bytes: Uint8Array,
  { metrics, isExact = true }: ConversionOptions,
): ConvertedDocument {
  const sharesBox = isExact ? splitsMark : () => true;
  const { pages, sections, margins, warnings } = layoutWord(bytes, { metrics, sharesBox });
  const first = sections[0]!.section;
  if (sections.some(({ section }) => !hasSamePaper(first, section))) warnings.add('sections');
  if (first.borders) warnings.add('pageBorders');

  const header = margins.blocks(first.headers.default);
  const isDrawn = hasMoreThanText(header);
  if (hasWatermark(header)) warnings.add('shapes');
  const { section } = pages[0]!;
  const workbook = buildWorkbook({
    pages: withoutBlankEnds(isDrawn ? pages.map(withHeader) : pages, pages),
    section: isDrawn ? { ...section, top: first.headerDistance } : section,
    header: isDrawn ? '' : toHeaderText(header, warnings),
    footer: toHeaderText(margins.blocks(first.footers.default), warnings),
    warnings,
  });
  return { bytes: workbook, warnings: warnings.list(), missingFonts: [...metrics.missing].filter(Boolean) };
}
