import {
  type CellAddress,
  type CellRange,
  cellName,
  MAX_COLUMN,
  MAX_ROW,
  parseRange,
  rangeContains,
} from '@qor/core/cells';
import { type FormulaNode, nodesOf, parseFormula } from '../../formula/parse';
import type { Corner } from '../../formula/references';
import { movedReference } from '../../formula/rewrite';
import type { Warnings } from '../../page-items';
import { attribute, elements, first, isYes, numberAttribute, textOf, type XmlElement } from '../../xml';
import { type CellBorder, readBorder } from '../borders';
import { formulaReader } from '../calculation/calculate';
import { readable } from '../calculation/cell-readers';
import type { CellFont } from '../fonts';
import type { Sheet } from '../sheet';
import type { CellStyle } from '../styles';

/** What a rule changes of a cell's look (`dxf`). */
interface Look {
  font: Partial<CellFont>;
  border: Partial<CellBorder>;
  other: Partial<Pick<CellStyle, 'fill' | 'numberFormat'>>;
}

interface Rule {
  ranges: CellRange[];
  /** The cell for which the condition is written, the first of the leftmost range. For others its references move. */
  base: CellAddress;
  condition: FormulaNode;
  look: Look;
  /** Where it holds, no later rule counts (`stopIfTrue`). */
  isLast: boolean;
}

const COMPARISONS: Readonly<Record<string, string>> = {
  lessThan: '<',
  lessThanOrEqual: '<=',
  equal: '=',
  notEqual: '<>',
  greaterThanOrEqual: '>=',
  greaterThan: '>',
};

/** By the `type` of a rule, for programs that write no formula with it. */
const CONDITIONS: Readonly<Record<string, (cell: string, text: string) => string>> = {
  containsText: (cell, text) => `ISNUMBER(SEARCH(${text},${cell}))`,
  notContainsText: (cell, text) => `ISERROR(SEARCH(${text},${cell}))`,
  beginsWith: (cell, text) => `LEFT(${cell},LEN(${text}))=${text}`,
  endsWith: (cell, text) => `RIGHT(${cell},LEN(${text}))=${text}`,
  containsBlanks: (cell) => `LEN(TRIM(${cell}))=0`,
  notContainsBlanks: (cell) => `LEN(TRIM(${cell}))>0`,
  containsErrors: (cell) => `ISERROR(${cell})`,
  notContainsErrors: (cell) => `NOT(ISERROR(${cell}))`,
};

/** The formula that tells whether a rule holds for a cell; nothing for kinds of rules that are not drawn. */
function conditionOf(rule: XmlElement, cell: string): string | undefined {
  const [formula, end] = [...elements(rule, 'formula'), ...elements(rule, 'f')].map(textOf);
  const type = attribute(rule, 'type') ?? '';
  if (type !== 'cellIs') {
    const text = (attribute(rule, 'text') ?? '').replaceAll('"', '""');
    return formula ?? CONDITIONS[type]?.(cell, `"${text}"`);
  }
  const operator = attribute(rule, 'operator') ?? '';
  const isBetween = `AND(${cell}>=(${formula}),${cell}<=(${end}))`;
  if (operator === 'between') return isBetween;
  return operator === 'notBetween' ? `NOT(${isBetween})` : `${cell}${COMPARISONS[operator]}(${formula})`;
}

const FONT_PARTS = { b: 'bold', i: 'italic', u: 'underline', strike: 'strike', color: 'color' } as const;

const onlyGiven = <T extends object>(record: T) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value)) as Partial<T>;

function readLook({ workbook: { styles } }: Sheet, node: XmlElement | undefined): Look {
  const [font, border] = [first(node, 'font'), first(node, 'border')];
  const whole = styles.font(font);
  const parts = Object.entries(FONT_PARTS).filter(([tag]) => first(font, tag));
  return {
    font: Object.fromEntries(parts.map(([, part]) => [part, whole[part]])),
    border: border ? onlyGiven(readBorder(border, styles.theme)) : {},
    // Unlike that of a cell, the colour of a plain fill is the one behind the pattern.
    other: onlyGiven({
      fill: styles.color(first(node, 'fill', 'patternFill', 'bgColor')),
      numberFormat: attribute(first(node, 'numFmt'), 'formatCode') ?? '',
    }),
  };
}

/** The priority of a rule that states none. */
const LAST = Number.MAX_SAFE_INTEGER;

/** The rules of a sheet by their `priority`; those that look at other sheets stand among its extensions. */
function readRules(sheet: Sheet, warnings: Warnings): Rule[] {
  const extensions = elements(first(sheet.root, 'extLst'), 'ext');
  const groups = [sheet.root, ...extensions.flatMap((node) => elements(node, 'conditionalFormattings'))];
  const looks = elements(first(sheet.workbook.styles.root, 'dxfs'), 'dxf');
  const rules: { rule: Rule; priority: number }[] = [];
  for (const group of groups.flatMap((node) => elements(node, 'conditionalFormatting'))) {
    const names = attribute(group, 'sqref') ?? textOf(first(group, 'sqref'));
    const ranges = names.split(/\s+/).flatMap((name) => parseRange(name) ?? []);
    const [base] = ranges.map(({ from }) => from).sort((a, b) => a.column - b.column || a.row - b.row);
    if (!base) continue;
    for (const node of elements(group, 'cfRule')) {
      const formula = conditionOf(node, cellName(base));
      const condition = formula === undefined ? null : readable(() => parseFormula(formula));
      if (!condition) {
        warnings.add('conditions');
        continue;
      }
      const look = readLook(sheet, first(node, 'dxf') ?? looks[numberAttribute(node, 'dxfId') ?? -1]);
      const isLast = isYes(attribute(node, 'stopIfTrue'));
      const priority = numberAttribute(node, 'priority') ?? LAST;
      rules.push({ rule: { ranges, base, condition, look, isLast }, priority });
    }
  }
  return rules.sort((a, b) => a.priority - b.priority).map(({ rule }) => rule);
}

/** Beyond the end of the sheet references go on at its beginning. */
function wrapped(corner: Corner): Corner {
  const within = (value: number | null, max: number) =>
    value === null ? null : ((value - 1 + max) % max) + 1;
  return { ...corner, row: within(corner.row, MAX_ROW), column: within(corner.column, MAX_COLUMN) };
}

/** The formula as it reads that many rows and columns away. Reading its text anew for every cell takes too long. */
function moved(node: FormulaNode, rows: number, columns: number): FormulaNode {
  const move = (part: FormulaNode) => moved(part, rows, columns);
  switch (node.type) {
    case 'range': {
      const { from, to, ...rest } = movedReference(node.reference, rows, columns);
      return { ...node, reference: { ...rest, from: wrapped(from), to: to && wrapped(to) } };
    }
    case 'call':
      return { ...node, args: node.args.map(move) };
    case 'binary':
      return { ...node, left: move(node.left), right: move(node.right) };
    case 'unary':
    case 'percent':
      return { ...node, value: move(node.value) };
    default:
      return node;
  }
}

/** Whether a condition may hold in one row, or in one column, and not in the next. */
function variesBy(part: 'row' | 'column', condition: FormulaNode): boolean {
  const isFixed = part === 'row' ? 'isRowFixed' : 'isColumnFixed';
  const moves = (corner: Corner | null) => corner !== null && corner[part] !== null && !corner[isFixed];
  for (const node of nodesOf(condition)) {
    if (node.type === 'range' && (moves(node.reference.from) || moves(node.reference.to))) return true;
    if (node.type === 'name' || (node.type === 'call' && node.name === part.toUpperCase())) return true;
  }
  return false;
}

type Holds = (address: CellAddress) => boolean;

/** Most rules look at one cell of a row for all of its cells, or the other way round, and are worked out once for these. */
function checkOf(
  { condition, base }: Rule,
  sheet: Sheet,
  read: ReturnType<typeof formulaReader>,
  warnings: Warnings,
): Holds {
  const results = new Map<number, boolean>();
  const varies = { row: variesBy('row', condition), column: variesBy('column', condition) };
  return (address) => {
    const key = (varies.row ? address.row * MAX_COLUMN : 0) + (varies.column ? address.column - 1 : 0);
    let result = results.get(key);
    if (result === undefined) {
      const formula = moved(condition, address.row - base.row, address.column - base.column);
      try {
        const value = read(formula, sheet, address);
        result = value === true || (typeof value === 'number' && value !== 0);
      } catch {
        // Whatever it is that a rule can't work out, the page matters more than its colour.
        warnings.add('conditions');
        result = false;
      }
      results.set(key, result);
    }
    return result;
  };
}

function changed(style: CellStyle, { font, border, other }: Look): CellStyle {
  const lines = { left: null, right: null, top: null, bottom: null, ...style.border, ...border };
  return { ...style, ...other, font: { ...style.font, ...font }, border: lines };
}

/** Gives the looks of cells as the sheet's rules change them. `format` describes a style by its index. */
export function conditionalStyles(
  sheet: Sheet,
  format: (styleIndex: number) => CellStyle,
  { warnings, now }: { warnings: Warnings; now: Date },
): (address: CellAddress) => CellStyle {
  const plain = (address: CellAddress) => format(sheet.styleIndex(address));
  const rules = readRules(sheet, warnings);
  if (rules.length === 0) return plain;

  const read = formulaReader(sheet.workbook, { now });
  const checks = rules.map((rule) => checkOf(rule, sheet, read, warnings));
  const byRow = new Map<number, number[]>();
  function rulesIn(row: number): number[] {
    let found = byRow.get(row);
    if (!found) {
      const isIn = ({ from, to }: CellRange) => from.row <= row && row <= to.row;
      found = [...rules.keys()].filter((index) => rules[index]!.ranges.some(isIn));
      byRow.set(row, found);
    }
    return found;
  }

  // Cells that look alike share their style, as the items of a page then share its font.
  const styles = new Map<string, CellStyle>();
  function styleOf(address: CellAddress): CellStyle {
    const held: number[] = [];
    for (const index of rulesIn(address.row)) {
      const isMeant = rules[index]!.ranges.some((range) => rangeContains(range, address));
      if (!isMeant || !checks[index]!(address)) continue;
      held.push(index);
      if (rules[index]!.isLast) break;
    }
    if (held.length === 0) return plain(address);
    const key = `${sheet.styleIndex(address)}:${held}`;
    let style = styles.get(key);
    if (!style) {
      // Of two rules that change the same, the first one counts.
      style = held.reduceRight((look, index) => changed(look, rules[index]!.look), plain(address));
      styles.set(key, style);
    }
    return style;
  }
  // Whoever draws a cell asks for the look of each of its sides.
  let last = { row: 0, column: 0, style: plain({ row: 1, column: 1 }) };
  return ({ row, column }) => {
    if (last.row !== row || last.column !== column) last = { row, column, style: styleOf({ row, column }) };
    return last.style;
  };
}
