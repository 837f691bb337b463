/*
 * Turns a table element into a `WordTable` with its grid, rows, cells and merged formatting.
 * `read` resolves the chain of table styles, builds the admitted rows through `#row` and `#cell`,
 * and then lays the styles' conditional formats over the finished cells in place. The formats of
 * the chain and the table's own are folded with `overlay`, where a later one wins, so the order of
 * the chain matters. Parsed styles are kept in a map for the life of a `TableReader` and shared
 * between tables, so they must not be changed after reading.
 */
import { attribute, elements, first, isYes, type XmlElement } from '../../xml';
import { type GridCell, type GridRow, readGrid } from '../table-grid';
import type { Insets, WordCell, WordRow, WordTable } from './blocks';
import { type RunFormat, readBorder, readRunProperties, readSides, type WordTheme } from './properties';
import type { WordReader } from './reader';
import { fillOf, isOn, limited, type Node, setKnown, twips, valOf } from './values';

/**
 * A side is taken from here only when neither the styles nor the table state it. The object is
 * shared by all tables, hence frozen; `read` spreads it into a new one.
 */
const DEFAULT_MARGINS: Insets = Object.freeze({ left: 5.4, right: 5.4, top: 0, bottom: 0 });

/** The kinds of `w:tblStylePr` that are applied. */
const CONDITIONS = ['firstRow', 'lastRow', 'firstCol', 'lastCol', 'band1Horz'] as const;

type ConditionKind = (typeof CONDITIONS)[number];

interface Condition {
  fill: string | undefined;
  run: RunFormat;
}

type Conditions = Partial<Record<ConditionKind, Condition>>;

/** What one `w:tblPr` says of the properties that a table inherits. */
interface TableFormat {
  align?: string;
  indent?: number;
  borders: WordTable['borders'];
  margins: Partial<Insets>;
}

/** What one `w:style` states, without what it inherits. */
interface TableStyle {
  format: TableFormat;
  conditions: Conditions;
  /** It has conditions of other kinds too: vertical bands, corner cells. */
  isPartial: boolean;
}

const isCondition = (kind: string): kind is ConditionKind => CONDITIONS.some((known) => known === kind);

/**
 * Spreading a key whose value is undefined would still overwrite the inherited one. Dropping such
 * keys lets `overlay` keep the base's line for a side that the extra format does not mention.
 */
function withoutUnknown<T extends object>(record: T): Partial<T> {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Partial<T>;
}

function readMargins(node: Node): Partial<Insets> {
  const margins: Partial<Insets> = {};
  if (!node) return margins;
  setKnown(margins, 'left', twips(first(node, 'left') ?? first(node, 'start'), 'w'));
  setKnown(margins, 'right', twips(first(node, 'right') ?? first(node, 'end'), 'w'));
  setKnown(margins, 'top', twips(first(node, 'top'), 'w'));
  setKnown(margins, 'bottom', twips(first(node, 'bottom'), 'w'));
  return margins;
}

function readFormat(properties: Node): TableFormat {
  const lines = first(properties, 'tblBorders');
  return {
    align: valOf(properties, 'jc'),
    indent: twips(first(properties, 'tblInd'), 'w'),
    borders: withoutUnknown({
      ...readSides(lines),
      insideH: readBorder(first(lines, 'insideH')),
      insideV: readBorder(first(lines, 'insideV')),
    }),
    margins: readMargins(first(properties, 'tblCellMar')),
  };
}

/** The properties of `extra` override those of `base`. A side that it gives no line has none. */
function overlay(base: TableFormat, extra: TableFormat): TableFormat {
  // Zero is a statement and survives `??`, and margins merge side by side: a base of left 5 and
  // top 2 under an extra left 0 gives left 0 and top 2.
  return {
    align: extra.align ?? base.align,
    indent: extra.indent ?? base.indent,
    borders: { ...base.borders, ...extra.borders },
    margins: { ...base.margins, ...extra.margins },
  };
}

function readTableStyle(style: XmlElement, theme: WordTheme): TableStyle {
  const conditions: Conditions = {};
  let isPartial = false;
  for (const node of elements(style, 'tblStylePr')) {
    const kind = attribute(node, 'type') ?? '';
    if (isCondition(kind)) {
      conditions[kind] = {
        fill: fillOf(first(node, 'tcPr')),
        run: readRunProperties(first(node, 'rPr'), theme),
      };
    } else if (kind !== 'band2Horz') {
      // Reached for a missing type as well, which is read as an empty kind. `read` turns the flag
      // into a warning.
      isPartial = true;
    }
  }
  return { format: readFormat(first(style, 'tblPr')), conditions, isPartial };
}

/** The conditions that a `w:tblLook` switches on. Older files have only its bit mask. */
function readLook(node: Node): Record<ConditionKind, boolean> {
  // The mask is hexadecimal: "04A0" contains 0x20 and 0x80, so the first row and first column are
  // on, and as 0x200 is missing the row bands are on too. Text that is no number gives NaN, which
  // counts as 0 in `&`.
  const mask = Number.parseInt(valOf(node) ?? '0', 16);
  const flag = (name: string, bit: number) => {
    const written = attribute(node, name);
    return written === undefined ? (mask & bit) !== 0 : isYes(written);
  };
  // The file states the absence of bands, so that flag is turned round. A table without any look
  // therefore has row bands and no other condition.
  return {
    firstRow: flag('firstRow', 0x20),
    lastRow: flag('lastRow', 0x40),
    firstCol: flag('firstColumn', 0x80),
    lastCol: flag('lastColumn', 0x100),
    band1Horz: !flag('noHBand', 0x200),
  };
}

/** The conditional formats that the table's look switches on, each from the last style of the chain that has it. */
function readConditions(chain: readonly TableStyle[], look: Record<ConditionKind, boolean>): Conditions {
  // The empty object is the target, so the conditions of the cached styles stay as they were read.
  const conditions: Conditions = Object.assign({}, ...chain.map((style) => style.conditions));
  return Object.fromEntries(CONDITIONS.filter((kind) => look[kind]).map((kind) => [kind, conditions[kind]]));
}

/** The first fill that a cell gets stays; of run formats the last one wins, even over the text's own. */
function applyCondition(cell: WordCell, condition: Condition | undefined): void {
  if (!condition) return;
  // A cell's own fill is already set here, so it beats every condition. Between conditions the
  // order of the calls decides: where first row and first column meet, the row's fill stays.
  cell.fill ??= condition.fill ?? null;
  for (const block of cell.blocks) {
    if (block.type !== 'paragraph') continue;
    for (const item of block.content) {
      if ('font' in item) item.font = { ...item.font, ...condition.run };
    }
  }
}

function applyConditions(rows: readonly WordRow[], conditions: Conditions): void {
  const { firstRow, lastRow, firstCol, lastCol, band1Horz } = conditions;
  rows.forEach(({ cells }, index) => {
    // A table of one row takes the first row's format, and the last row's only if there is no
    // other.
    const ofRow = (index === 0 ? firstRow : undefined) ?? (index === rows.length - 1 ? lastRow : undefined);
    // Bands are counted from below a formatted first row: with one, rows 1 and 3 are banded,
    // without one, rows 0 and 2. A row that has a format of its own is never banded.
    const isBanded = !ofRow && (index - (firstRow ? 1 : 0)) % 2 === 0;
    cells.forEach((cell, position) => {
      const isLast = position === cells.length - 1;
      applyCondition(cell, ofRow);
      applyCondition(cell, (position === 0 ? firstCol : undefined) ?? (isLast ? lastCol : undefined));
      if (isBanded) applyCondition(cell, band1Horz);
    });
  });
}

type Document = Pick<WordReader, 'styles' | 'warnings' | 'blocks' | 'admits'>;

/** Reads the tables of one document, and each table style once. */
export class TableReader {
  readonly #document: Document;
  readonly #styles = new Map<XmlElement, TableStyle>();

  constructor(document: Document) {
    this.#document = document;
  }

  read(node: XmlElement, number: number | null): WordTable {
    const { styles, warnings } = this.#document;
    const properties = first(node, 'tblPr');
    const styleId = valOf(properties, 'tblStyle') ?? styles.defaultTable;
    // Both merges below let later entries win, so the list of bases is turned round before it is
    // read.
    const chain = styles
      .style(styleId)
      .bases.toReversed()
      .map((base) => this.#style(base));
    if (chain.some(({ isPartial }) => isPartial)) warnings.add('tableStyle');
    if (first(properties, 'tblpPr')) warnings.add('floatingTable');

    const grid = readGrid(node);
    // The document is asked for one unit per row and one per cell, 7 for a row of six cells. A
    // refused row is dropped before its content is read.
    const rows = grid.rows.flatMap((row) =>
      this.#document.admits(1 + row.cells.length) ? this.#row(row, styleId) : [],
    );
    // This has to wait until all rows exist, because the last row is found by the number of
    // admitted rows.
    applyConditions(rows, readConditions(chain, readLook(first(properties, 'tblLook'))));

    const formats = [...chain.map(({ format }) => format), readFormat(properties)];
    // Folding without a start value cannot fail, as the table's own format is always in the list,
    // if only with nothing set.
    const { align, indent = 0, borders, margins } = formats.reduce(overlay);
    return {
      type: 'table',
      number,
      align,
      indent,
      grid: grid.columns.map(limited),
      isFixed: attribute(first(properties, 'tblLayout'), 'type') === 'fixed',
      borders,
      margins: { ...DEFAULT_MARGINS, ...margins },
      rows,
    };
  }

  #style(node: XmlElement): TableStyle {
    const style = this.#styles.get(node) ?? readTableStyle(node, this.#document.styles.theme);
    this.#styles.set(node, style);
    return style;
  }

  #row({ node, skip, cells }: GridRow, styleId: string | undefined): WordRow {
    const properties = first(node, 'trPr');
    const height = first(properties, 'trHeight');
    // Negative and unreadable heights become 0; a `trHeight` of 400 is 20 points.
    return {
      skip,
      height: Math.max(0, twips(height, 'val') ?? 0),
      isExact: attribute(height, 'hRule') === 'exact',
      cantSplit: isOn(first(properties, 'cantSplit')),
      isHeader: isOn(first(properties, 'tblHeader')),
      cells: cells.map((cell) => this.#cell(cell, styleId)),
    };
  }

  #cell({ node, span, merge }: GridCell, styleId: string | undefined): WordCell {
    const properties = first(node, 'tcPr');
    const vertical = valOf(properties, 'vAlign');
    const borders = first(properties, 'tcBorders');
    const [down, up] = ['tl2br', 'tr2bl'].map((name) => readBorder(first(borders, name)));
    if (first(properties, 'textDirection')) this.#document.warnings.add('textDirection');
    return {
      span,
      merge,
      vertical: vertical === 'center' || vertical === 'bottom' ? vertical : 'top',
      fill: fillOf(properties) ?? null,
      borders: readSides(borders),
      ...((down || up) && { diagonals: { down, up } }),
      margins: readMargins(first(properties, 'tcMar')),
      blocks: this.#document.blocks(node, styleId),
    };
  }
}
