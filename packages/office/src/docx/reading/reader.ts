import type { OfficeArchive, Relationship } from '../../archive';
import { diagramPart } from '../../drawingml/markup';
import { Theme } from '../../drawingml/theme';
import type { Picture, Warnings } from '../../page-items';
import { attribute, elements, first, localName, type XmlElement } from '../../xml';
import { relatedPart } from '../document';
import { TRANSPARENT } from '../markup';
import type { AnchorAxis, TextFrame, WordBlock, WordParagraph, WordSection } from './blocks';
import { readContent } from './content';
import { DrawingReader } from './drawings';
import { Numbering } from './numbering';
import { readTheme } from './properties';
import { type MarginSettings, readSection } from './sections';
import { WordStyles } from './styles';
import { TableReader } from './tables';
import { isOn, type Node, numberOf, setKnown, twips, valOf } from './values';

/** A file that names no compatibility mode is one of Word 2007. */
const OLDEST_MODE = 12;
/** In points, also for a document whose setting is too small to move on by. */
const DEFAULT_TAB = 36;
/** Paragraphs, tables, rows and cells. Two hundred pages of dense tables have fewer. */
const MAX_ELEMENTS = 140_000;

/** What must be alike for one frame, or one shading, to go around neighbours; null where there is neither. */
function framingOf(paragraph: WordParagraph): string | null {
  const { borderTop, borderBottom, borderLeft, borderRight, borderBetween, fill } = paragraph;
  const { left = 0, right = 0, first = 0 } = paragraph;
  const borders = [borderTop, borderBottom, borderLeft, borderRight];
  if (borderBetween || !(fill || borders.some(Boolean))) return null;
  return JSON.stringify([borders, fill, left + Math.min(first, 0), right]);
}

function joinFrames(blocks: readonly WordBlock[]): void {
  let above: WordParagraph | null = null;
  for (const block of blocks) {
    const paragraph = block.type === 'paragraph' ? block : null;
    const framing = paragraph && framingOf(paragraph);
    if (above && paragraph && framing !== null && framing === framingOf(above)) {
      above.isFramedWithBelow = true;
      paragraph.isFramedWithAbove = true;
    }
    above = paragraph;
  }
}

/** A `w:framePr`. */
function readTextFrame(node: Node): TextFrame | undefined {
  if (!node) return undefined;
  const axis = (name: 'x' | 'y', anchor: string): AnchorAxis => ({
    from: attribute(node, anchor),
    offset: twips(node, name) ?? 0,
    align: attribute(node, `${name}Align`) ?? null,
  });
  const [across, down] = [twips(node, 'hSpace') ?? 0, twips(node, 'vSpace') ?? 0];
  return {
    width: twips(node, 'w'),
    position: { horizontal: axis('x', 'hAnchor'), vertical: axis('y', 'vAnchor') },
    wrap: { type: 'square', left: across, right: across, top: down, bottom: down },
  };
}

const numbered = (nodes: readonly XmlElement[]) => new Map(nodes.map((node, index) => [node, index + 1]));

/** Turns the parts of one document into blocks. Lists count on as it goes, so everything is read once, in order. */
export class WordReader {
  readonly warnings: Warnings;
  readonly styles: WordStyles;
  readonly drawings: DrawingReader;
  readonly compatibilityMode: number;
  readonly defaultTab: number;
  readonly hasEvenHeaders: boolean;
  /** The numbers of the body's `w:p` and `w:tbl` elements. */
  numbers: ReadonlyMap<XmlElement, number> = new Map();
  tableNumbers: ReadonlyMap<XmlElement, number> = new Map();
  /** The paragraphs that were read, by number. */
  readonly models = new Map<number, WordParagraph>();
  readonly #margins: MarginSettings;
  readonly #archive: OfficeArchive;
  readonly #numbering: Numbering;
  readonly #tables = new TableReader(this);
  readonly #mainRelations: ReadonlyMap<string, Relationship>;
  /** Those of the part being read. */
  #relations: ReadonlyMap<string, Relationship>;
  #elements = 0;

  constructor(archive: OfficeArchive, partName: string, warnings: Warnings) {
    this.#archive = archive;
    this.warnings = warnings;
    this.#mainRelations = archive.relationships(partName);
    this.#relations = this.#mainRelations;

    const related = (type: string) => relatedPart({ archive, partName }, type);
    const theme = readTheme(related('theme'));
    this.styles = new WordStyles(related('styles'), theme);
    this.#numbering = new Numbering(related('numbering'), theme);
    this.drawings = new DrawingReader({
      image: (id) => this.#image(id),
      blocks: (container) => this.blocks(container),
      diagram: (relIds) => archive.xml(diagramPart(relIds, archive, this.#relations) ?? ''),
      theme: new Theme(related('theme')),
      warnings,
    });

    const settings = related('settings');
    const mode = elements(first(settings, 'compat'), 'compatSetting').find(
      (setting) => attribute(setting, 'name') === 'compatibilityMode',
    );
    this.compatibilityMode = numberOf(valOf(mode)) ?? OLDEST_MODE;
    const tab = twips(first(settings, 'defaultTabStop'), 'val') ?? 0;
    this.defaultTab = tab >= 1 ? tab : DEFAULT_TAB;
    this.hasEvenHeaders = isOn(first(settings, 'evenAndOddHeaders'));
    this.#margins = {
      isMirrored: isOn(first(settings, 'mirrorMargins')),
      isBoundAtTop: isOn(first(settings, 'gutterAtTop')),
    };
  }

  numberParagraphs(paragraphs: readonly XmlElement[]): void {
    this.numbers = numbered(paragraphs);
  }

  numberTables(tables: readonly XmlElement[]): void {
    this.tableNumbers = numbered(tables);
  }

  /** The blocks of a body, cell, text box, header or footer. `tableStyle` is the style of a cell's table. */
  blocks(container: Node, tableStyle?: string): WordBlock[] {
    const blocks = elements(container).flatMap((node): WordBlock | WordBlock[] => {
      const kind = localName(node);
      if ((kind === 'p' || kind === 'tbl') && !this.admits(1)) return [];
      if (kind === 'p') return this.#paragraph(node, tableStyle);
      if (kind === 'tbl') return this.#tables.read(node, this.tableNumbers.get(node) ?? null);
      if (kind === 'sdt') return this.blocks(first(node, 'sdtContent'), tableStyle);
      return TRANSPARENT.has(kind) ? this.blocks(node, tableStyle) : [];
    });
    joinFrames(blocks);
    return blocks;
  }

  /** Counts elements that are about to be read. Once there are more than any pages could show, the rest is left out. */
  admits(count: number): boolean {
    this.#elements += count;
    if (this.#elements > MAX_ELEMENTS) this.warnings.add('truncated');
    return this.#elements <= MAX_ELEMENTS;
  }

  section(node: Node): WordSection {
    return readSection(node, this.#mainRelations, this.#margins);
  }

  /** The blocks of a header or footer part, whose pictures are found by its own relationships. */
  other(partName: string): WordBlock[] {
    this.#relations = this.#archive.relationships(partName);
    const blocks = this.blocks(this.#archive.xml(partName));
    this.#relations = this.#mainRelations;
    return blocks;
  }

  #image(id: string | undefined): Picture | null {
    const relation = id === undefined ? undefined : this.#relations.get(id);
    if (!relation || relation.isExternal) return null;
    const bytes = this.#archive.bytes(relation.target);
    return bytes ? { name: relation.target, bytes } : null;
  }

  #paragraph(node: XmlElement, tableStyle: string | undefined): WordParagraph {
    const properties = first(node, 'pPr');
    const { styleId, run, paragraph: format } = this.styles.paragraph(properties, tableStyle);
    // Counted before its content is read, which may hold the list paragraphs of a text box.
    const level =
      format.numberId === undefined ? null : this.#numbering.next(format.numberId, format.level ?? 0);
    if (level && !first(properties, 'ind')) {
      for (const indent of ['left', 'right', 'first'] as const)
        setKnown(format, indent, level.paragraph[indent]);
    }
    const markFont = this.styles.run(run, first(properties, 'rPr'));
    const section = first(properties, 'sectPr');
    const number = this.numbers.get(node) ?? null;
    const paragraph: WordParagraph = {
      type: 'paragraph',
      number,
      node,
      styleId,
      label: level?.text ? { ...level, font: { ...markFont, ...level.run } } : null,
      markFont,
      section: section ? this.section(section) : null,
      frame: number === null ? readTextFrame(first(properties, 'framePr')) : undefined,
      ...readContent(this, node, run),
      ...format,
    };
    if (paragraph.number !== null) this.models.set(paragraph.number, paragraph);
    return paragraph;
  }
}
