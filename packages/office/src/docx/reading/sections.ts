/*
 * Reads page setups from `w:sectPr` elements, in points, and cuts the blocks of a body into
 * sections. `readSection` fills gaps and unusable values with defaults and resolves header
 * references to part names. Its results stand on the paragraphs that end a section, where
 * `splitSections` finds them. That second step completes the headers and footers in place, so they
 * are not final before it has run.
 */
import { clamp } from '@qor/core/numbers';
import { A4 } from '@qor/core/units';
import type { Relationship } from '../../archive';
import { attribute, elements, first, isYes } from '../../xml';
import type { HeaderParts, SectionColumns, WordBlock, WordSection } from './blocks';
import { readSides } from './properties';
import { isOn, type Node, numberOf, twips, valOf } from './values';

const MARGIN = 72;
const HEADER_DISTANCE = 36;
const COLUMN_SPACE = 36;
/**
 * Limits both the count and the number of `w:col` elements that are read.
 */
const MAX_COLUMNS = 45;

/** A page setup and what is laid out with it. */
export interface DocumentSection {
  section: WordSection;
  blocks: WordBlock[];
}

function readColumns(node: Node): SectionColumns {
  // A count that is missing or not whole becomes 1, and others are brought into range: 0 gives 1,
  // 60 gives 45.
  const count = numberOf(attribute(node, 'num')) ?? 1;
  const widths = elements(node, 'col')
    .slice(0, MAX_COLUMNS)
    .map((column) => ({ width: twips(column, 'w') ?? 0, space: twips(column, 'space') ?? 0 }));
  // Columns are equal unless the attribute says otherwise, so only an explicit "off" counts.
  const isUnequal = ['0', 'false', 'off'].includes(attribute(node, 'equalWidth') ?? '');
  // `widths` is null for equal columns, and also if there are fewer than two or one has no
  // positive width. `count` comes from `w:num` alone and may differ from the length of `widths`.
  return {
    count: Number.isInteger(count) ? clamp(count, 1, MAX_COLUMNS) : 1,
    space: twips(node, 'space') ?? COLUMN_SPACE,
    widths: isUnequal && widths.length > 1 && widths.every(({ width }) => width > 0) ? widths : null,
    hasLines: isYes(attribute(node, 'sep')),
  };
}

function readReferences(node: Node, name: string, relations: ReadonlyMap<string, Relationship>): HeaderParts {
  const parts: HeaderParts = {};
  // A reference without a type is the default one. Unknown types and ids without a relationship
  // are skipped, which leaves that kind to be inherited; of two with the same type the later wins.
  for (const reference of elements(node, name)) {
    const kind = attribute(reference, 'type') ?? 'default';
    const target = relations.get(attribute(reference, 'id') ?? '')?.target;
    if (target !== undefined && (kind === 'default' || kind === 'first' || kind === 'even'))
      parts[kind] = target;
  }
  return parts;
}

/** What the settings of a document say of the margins of all its sections. */
export interface MarginSettings {
  isMirrored: boolean;
  /** Whether the pages are bound at their top. */
  isBoundAtTop: boolean;
}

/** A `w:sectPr`; `relations` are those of the main part. */
export function readSection(
  node: Node,
  relations: ReadonlyMap<string, Relationship>,
  { isMirrored, isBoundAtTop }: MarginSettings,
): WordSection {
  const paper = first(node, 'pgSz');
  const margins = first(node, 'pgMar');
  const borders = first(node, 'pgBorders');
  const numbers = first(node, 'pgNumType');
  const gutter = Math.max(0, twips(margins, 'gutter') ?? 0);
  // Zero, negative, unreadable and missing sizes all end up as `absent`.
  const side = (name: string, absent: number) => Math.max(0, twips(paper, name) ?? 0) || absent;
  // The gutter goes to the top or the left, never both: with 18 points of it and default margins,
  // `left` is 90, or `top` is 90 if bound there. Top and bottom lose their sign, left and right
  // keep it.
  return {
    width: side('w', A4.width),
    height: side('h', A4.height),
    isLandscape: attribute(paper, 'orient') === 'landscape',
    top: Math.abs(twips(margins, 'top') ?? MARGIN) + (isBoundAtTop ? gutter : 0),
    bottom: Math.abs(twips(margins, 'bottom') ?? MARGIN),
    left: (twips(margins, 'left') ?? MARGIN) + (isBoundAtTop ? 0 : gutter),
    right: twips(margins, 'right') ?? MARGIN,
    headerDistance: twips(margins, 'header') ?? HEADER_DISTANCE,
    footerDistance: twips(margins, 'footer') ?? HEADER_DISTANCE,
    columns: readColumns(first(node, 'cols')),
    type: valOf(node, 'type') ?? 'nextPage',
    hasTitlePage: isOn(first(node, 'titlePg')),
    firstNumber: numberOf(attribute(numbers, 'start')),
    numberFormat: attribute(numbers, 'fmt'),
    headers: readReferences(node, 'headerReference', relations),
    footers: readReferences(node, 'footerReference', relations),
    borders: borders && {
      fromPage: attribute(borders, 'offsetFrom') === 'page',
      sides: readSides(borders),
      display: attribute(borders, 'display'),
    },
    isMirrored,
  };
}

/**
 * Cuts a body at its section breaks; `last` describes what follows the last one. Every section inherits the
 * kinds of header and footer that it does not name, and gets records of its own for them.
 */
export function splitSections(blocks: readonly WordBlock[], last: WordSection): DocumentSection[] {
  const sections: DocumentSection[] = [];
  let open: WordBlock[] = [];
  // `before` has already been completed the same way, so a header carries on through any number of
  // sections that do not name it.
  const close = (section: WordSection) => {
    const before = sections.at(-1)?.section;
    section.headers = { ...before?.headers, ...section.headers };
    section.footers = { ...before?.footers, ...section.footers };
    sections.push({ section, blocks: open });
    open = [];
  };
  for (const block of blocks) {
    // Added before the check, because the paragraph that holds a break belongs to the section it
    // ends.
    open.push(block);
    if (block.type === 'paragraph' && block.section) close(block.section);
  }
  // After a break at the very end nothing is left open and `last` is unused. An empty body still
  // gets one section, without blocks.
  if (open.length > 0 || sections.length === 0) close(last);
  return sections;
}
