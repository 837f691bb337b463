import {
  type CellAddress,
  type CellRange,
  cellName,
  MAX_COLUMN,
  MAX_ROW,
  parseRange,
  rangeContains,
} from '@qor/core/cells';
import { areaOf } from '../../formula/areas';
import { showsDay } from '../../formula/format-code';
import { FormulaError } from '../../formula/formula-error';
import { type FormulaNode, type InfixOperator, parseFormula } from '../../formula/parse';
import { type CellReference, parseReference } from '../../formula/references';
import { Failure, readNumber } from '../../formula/values';
import { attribute, elements, first, localName, textOf, walk, type XmlElement } from '../../xml';
import { readableFormula } from '../cell-formulas';
import { chartParts } from '../charts';
import { RangeIndex } from '../range-index';
import { cellsOf } from '../ranges';
import type { Sheet } from '../sheet';
import type { Workbook } from '../workbook';
import { DefinedNames } from './defined-names';
import { sheetNamed } from './sheet-names';
import { storedValue } from './stored-value';
import { TableReferences } from './table-references';

interface Area {
  sheet: Sheet;
  range: CellRange;
  /** The texts in its cells, once somebody has asked for them. */
  texts?: ReadonlySet<string>;
}

/** What an expression may give as it is: cells that it names, and texts that stand in it. */
interface Given {
  areas: Area[];
  texts: readonly string[];
}

const NOTHING: Given = Object.freeze({ areas: [], texts: [] });

/** Where a formula stands. The rules of a sheet stand for as many rows and columns more. */
interface Place {
  sheet: Sheet;
  address: CellAddress;
  rows: number;
  columns: number;
}

const END: CellAddress = { row: MAX_ROW, column: MAX_COLUMN };
const WHOLE: CellRange = { from: { row: 1, column: 1 }, to: END };
const MAX_NAMES = 8;
const MAX_COPIES = 50;
/** Lists of values in a formula, which hold no cells, and texts, in which nothing is looked for. */
const TEXT_OR_LIST = /"(?:[^"]|"")*"|\{[^{}]*\}/g;
const REFERENCE =
  /(?:(?:'(?:[^']|'')+'|(?<![\p{L}\p{N}_.:])[\p{L}\p{N}_.:]+)!)?\$?[A-Z]{1,3}\$?[1-9]\d*(?::\$?[A-Z]{1,3}\$?[1-9]\d*)?(?![\p{L}\p{N}_(])/gu;
const COMPARISON_END = /[<>=]$/;

/** They join texts or cut them. */
const TEXT_FUNCTIONS = new Set(
  `CONCAT CONCATENATE TEXTJOIN LEFT RIGHT MID UPPER LOWER PROPER TRIM CLEAN SUBSTITUTE REPLACE FIND SEARCH EXACT REPT T
  HYPERLINK DATEVALUE TIMEVALUE`.split(/\s+/),
);
/** They write a typed amount in words, whether it is a number or a text. */
const SPELLING_FUNCTIONS = new Set(['VND', 'TF']);
/** They ask only where a cell stands, or whether it holds anything. */
const BLIND_FUNCTIONS = new Set('LEN COUNTA COUNTBLANK ISBLANK ROW ROWS COLUMN COLUMNS'.split(' '));

type Places = (index: number, count: number) => boolean;

const afterFirst: Places = (index) => index > 0;

/** The arguments that a function may give back as they are. */
const GIVEN: Readonly<Record<string, Places>> = {
  IF: afterFirst,
  IFS: (index) => index % 2 === 1,
  SWITCH: afterFirst,
  CHOOSE: afterFirst,
  IFERROR: () => true,
  IFNA: () => true,
  INDEX: (index) => index === 0,
  LOOKUP: (index, count) => index > 0 && index === count - 1,
  VLOOKUP: (index) => index === 1,
  HLOOKUP: (index) => index === 1,
  XLOOKUP: (index) => index === 2 || index === 3,
};

const LOOKUPS = new Set(['MATCH', 'LOOKUP', 'VLOOKUP', 'HLOOKUP', 'XLOOKUP']);

/** Where a function has criteria, each right behind the cells that must meet it. */
const CRITERIA: Readonly<Record<string, Places>> = {
  COUNTIF: (index) => index === 1,
  SUMIF: (index) => index === 1,
  AVERAGEIF: (index) => index === 1,
  COUNTIFS: (index) => index % 2 === 1,
  SUMIFS: (index) => index > 0 && index % 2 === 0,
  AVERAGEIFS: (index) => index > 0 && index % 2 === 0,
};

/** The rules of conditional formats and of data validations that compare numbers. */
const NUMBER_RULES = new Set(
  'cellIs colorScale dataBar iconSet top10 aboveAverage timePeriod whole decimal date time'.split(' '),
);
/** What a chart draws; the names beside it may be texts. */
const CHARTED = new Set(['val', 'xVal', 'yVal', 'bubbleSize', 'numDim']);

/**
 * How the readers of a cell take it: some calculate with it, taking it for a time of day or not, or they only join it to
 * texts, or show it as it is.
 */
export type CellUse = 'timed' | 'calculated' | 'joined' | 'copied';

/** Cells may also be looked for among others, or taken for per cents: "=B1*B2/100". */
type Note = CellUse | 'sought' | 'divided';

/** What makes hours or minutes of a part of a day. */
const TIMED = /\*\s*(?:24|1440)(?![\d.])|(?<![\w$.])(?:24|1440)\s*\*|\b(?:HOUR|MINUTE)\(/i;

/** Null where a formula says what cannot be read. */
export function readable<T>(read: () => T): T | null {
  try {
    return read();
  } catch (error) {
    if (error instanceof FormulaError || error instanceof Failure) return null;
    throw error;
  }
}

const isHundred = (node: FormulaNode) => node.type === 'value' && node.value === 100;

/** The cells in which a table is searched. */
function firstLine({ sheet, range: { from, to } }: Area, name: string): Area {
  const end = name === 'VLOOKUP' ? { ...to, column: from.column } : { ...to, row: from.row };
  return { sheet, range: { from, to: end } };
}

/** One sheet, or those from one to another, as 'Q1:Q4' names them. */
export function sheetsOf(workbook: Workbook, name: string | null, own: Sheet): Sheet[] {
  if (name === null) return [own];
  const ends = name.split(':').flatMap((end) => sheetNamed(workbook, end)?.index ?? []);
  return workbook.sheets.filter(({ index }) => index >= Math.min(...ends) && index <= Math.max(...ends));
}

/** A formula that may give one of these cells as it is. */
interface Copy {
  sheet: Sheet;
  address: CellAddress;
  areas: readonly Area[];
}

/**
 * Knows what formulas, charts and conditional formats make of the cells that they read. A formula that gives a cell as it
 * is hands on what its own readers do, so that a copy of an amount may be added up.
 */
export class CellReaders {
  readonly #workbook: Workbook;
  readonly #names: DefinedNames;
  readonly #tables: TableReferences;
  readonly #indexes: Readonly<Record<Note, Map<Sheet, RangeIndex>>> = {
    timed: new Map(),
    calculated: new Map(),
    joined: new Map(),
    copied: new Map(),
    sought: new Map(),
    divided: new Map(),
  };
  readonly #copies: Copy[] = [];
  /** What must be a text where it is one of others. */
  readonly #searches: (readonly [sought: Given, among: Given])[] = [];
  /** By sheet and range, since many formulas search the same one. */
  readonly #texts = new Map<string, ReadonlySet<string>>();

  #isRead = false;

  /** The formulas are read when it is first asked. */
  constructor(workbook: Workbook) {
    this.#workbook = workbook;
    this.#names = new DefinedNames(workbook);
    this.#tables = new TableReferences(workbook);
  }

  #readAll(): void {
    this.#isRead = true;
    for (const sheet of this.#workbook.sheets) {
      for (const address of sheet.formulaCells()) {
        const formula = readableFormula(sheet, address) ?? '';
        const place = { sheet, address, rows: 0, columns: 0 };
        if (TIMED.test(formula) || this.#showsTime(place)) this.#noteAll('timed', formula, place);
        const { areas } = this.#formula(formula, place);
        if (areas.length === 0) continue;
        this.#copies.push({ sheet, address, areas });
        this.#note('copied', areas);
      }
      this.#readRules(sheet);
      // Small charts in cells, and the younger kinds of conditional formats.
      this.#readNames(first(sheet.root, 'extLst'), sheet);
    }
    this.#readCharts();
    this.#handOn('timed');
    this.#handOn('calculated');
    this.#handOn('joined');
    this.#handOn('divided');
    this.#followCopies();
  }

  get copies(): readonly Copy[] {
    if (!this.#isRead) this.#readAll();
    return this.#copies;
  }

  readingOf(sheet: Sheet, address: CellAddress): CellUse | null {
    if (!this.#isRead) this.#readAll();
    for (const use of ['timed', 'calculated', 'joined', 'copied'] as const) {
      if (this.#isNoted(use, sheet, address)) return use;
    }
    return null;
  }

  /** Whether what is typed into a cell is compared with, looked up in or found among texts that are the same. */
  isAmongTexts(sheet: Sheet, address: CellAddress, text: string): boolean {
    if (!this.#isRead) this.#readAll();
    // A report has thousands of values, and its workbook may have as many searches, mostly for other cells.
    if (!this.#isNoted('sought', sheet, address)) return false;
    return this.#searches.some(
      ([sought, among]) =>
        sought.areas.some((area) => area.sheet === sheet && rangeContains(area.range, address)) &&
        (among.texts.includes(text) || among.areas.some((area) => this.#textsOf(area).has(text))),
    );
  }

  /** Whether a formula makes a rate of the cell itself, so that it holds 8 for 8 %. */
  isDivided(sheet: Sheet, address: CellAddress): boolean {
    if (!this.#isRead) this.#readAll();
    return this.#isNoted('divided', sheet, address);
  }

  #isNoted(use: Note, sheet: Sheet, address: CellAddress): boolean {
    return this.#indexes[use].get(sheet)?.find(address) !== undefined;
  }

  #note(use: Note, areas: readonly Area[]): void {
    const indexes = this.#indexes[use];
    for (const { sheet, range } of areas) {
      const index = indexes.get(sheet);
      if (index) index.add(range);
      else indexes.set(sheet, new RangeIndex([range]));
    }
  }

  /** Copies mostly stand below what they copy, so that going up settles a chain of them at once. */
  #handOn(use: Note): void {
    let waiting = this.#copies.toReversed();
    for (let count = -1; count !== waiting.length; ) {
      count = waiting.length;
      waiting = waiting
        .filter(({ sheet, address, areas }) => {
          const isUsed = this.#isNoted(use, sheet, address);
          if (isUsed) this.#note(use, areas);
          return !isUsed;
        })
        .reverse();
    }
  }

  /** What is looked for may stand in a copy of the cell into which it is typed. */
  #followCopies(): void {
    const nameOf = (sheet: Sheet, address: CellAddress) => `${sheet.index}!${cellName(address)}`;
    const copied = new Map(this.#copies.map(({ sheet, address, areas }) => [nameOf(sheet, address), areas]));
    for (const [sought] of this.#searches) {
      for (const { sheet, range } of sought.areas) {
        if (sought.areas.length > MAX_COPIES || cellName(range.from) !== cellName(range.to)) continue;
        sought.areas.push(...(copied.get(nameOf(sheet, range.from)) ?? []));
      }
      this.#note('sought', sought.areas);
    }
  }

  #textsOf(area: Area): ReadonlySet<string> {
    if (area.texts) return area.texts;
    const { sheet, range } = area;
    const key = `${sheet.index}!${JSON.stringify(range)}`;
    let texts = this.#texts.get(key);
    if (!texts) {
      const last = sheet.lastCell();
      const row = Math.min(range.to.row, last.row);
      const column = Math.min(range.to.column, last.column);
      const values = [...cellsOf({ from: range.from, to: { row, column } })].map((cell) =>
        storedValue(sheet, cell),
      );
      texts = new Set(values.filter((value) => typeof value === 'string'));
      this.#texts.set(key, texts);
    }
    area.texts = texts;
    return texts;
  }

  /** What a formula may give as it is. Where it cannot be read, it may calculate with every cell that it names. */
  #formula(text: string, place: Place): Given {
    const plain = text.replace(TEXT_OR_LIST, (piece) => (piece.startsWith('{') ? '0' : piece));
    const given = readable(() => this.#read(parseFormula(plain), place, 0));
    if (given) return given;
    this.#noteAll('calculated', text, place);
    return NOTHING;
  }

  #noteAll(use: CellUse, formula: string, place: Place): void {
    for (const [name] of formula.replace(TEXT_OR_LIST, '').matchAll(REFERENCE)) {
      const reference = readable(() => parseReference(name));
      if (reference) this.#note(use, this.#areasOf(reference, place));
    }
  }

  #showsTime({ sheet, address }: Place): boolean {
    const { styles } = this.#workbook;
    const index = sheet.styleIndex(address);
    return styles.isDate(index) && !showsDay(styles.formatCode(index));
  }

  #areasOf(reference: CellReference, { sheet: own, rows, columns }: Place): Area[] {
    const { top, left, bottom, right } = areaOf(reference, END);
    const end = reference.to ?? reference.from;
    const to = {
      row: Math.min(MAX_ROW, bottom + (end.isRowFixed ? 0 : rows)),
      column: Math.min(MAX_COLUMN, right + (end.isColumnFixed ? 0 : columns)),
    };
    const range = { from: { row: top, column: left }, to };
    return sheetsOf(this.#workbook, reference.sheet, own).map((sheet) => ({ sheet, range }));
  }

  #read(node: FormulaNode, place: Place, names: number): Given {
    switch (node.type) {
      case 'value':
        return typeof node.value === 'string' ? { areas: [], texts: [node.value] } : NOTHING;
      case 'range':
        return { areas: this.#areasOf(node.reference, place), texts: [] };
      case 'name':
        return this.#named(node.name, place, names);
      case 'call':
        return this.#call(node, place, names);
      case 'binary':
      case 'percent':
        return this.#operations(node, place, names);
      case 'unary': {
        const given = this.#read(node.value, place, names);
        if (node.operator === '+') return given;
        this.#note('calculated', given.areas);
        return NOTHING;
      }
      default:
        return NOTHING;
    }
  }

  #named(name: string, place: Place, names: number): Given {
    if (names > MAX_NAMES) return NOTHING;
    const formula = this.#names.textOf(name, place.sheet);
    if (formula !== undefined) return this.#read(parseFormula(formula), place, names + 1);
    const reference = this.#tables.find(name, place);
    return { areas: reference ? this.#areasOf(reference, place) : [], texts: [] };
  }

  /** Goes through a row of operators in a loop: a long sum leans to the left thousands of nodes deep. */
  #operations(
    node: Extract<FormulaNode, { type: 'binary' | 'percent' }>,
    place: Place,
    names: number,
  ): Given {
    const waiting = [node];
    let start = node.type === 'binary' ? node.left : node.value;
    while (start.type === 'binary' || start.type === 'percent') {
      waiting.push(start);
      start = start.type === 'binary' ? start.left : start.value;
    }
    let left = this.#read(start, place, names);
    let factors = [...left.areas];
    let isDivided = false;
    for (const [index, operation] of waiting.reverse().entries()) {
      if (operation.type === 'percent') {
        this.#note('calculated', left.areas);
        this.#note('divided', factors.splice(0));
      } else {
        const right = this.#read(operation.right, place, names);
        this.#operate(operation.operator, left, right);
        // "B1*B2/100", but also "B1*(100-B2)/100"
        if (!/[*/]/.test(operation.operator)) [factors, isDivided] = [[], index === 0 && isHundred(start)];
        factors.push(...right.areas);
        isDivided ||= operation.operator === '/' && isHundred(operation.right);
        if (isDivided) this.#note('divided', factors.splice(0));
      }
      left = NOTHING;
    }
    return NOTHING;
  }

  #operate(operator: InfixOperator, left: Given, right: Given): void {
    const isEqual = operator === '=' || operator === '<>';
    // Whether a cell is empty says nothing about what it holds.
    const isEmptyText = ({ areas, texts }: Given) => areas.length === 0 && texts[0] === '';
    if (isEqual && (isEmptyText(left) || isEmptyText(right))) return;
    if (isEqual) this.#searches.push([left, right], [right, left]);
    // A criterion such as ">="&B4 compares numbers.
    const isJoined = operator === '&' && !COMPARISON_END.test(left.texts[0] ?? '');
    for (const { areas } of [left, right]) this.#note(isJoined ? 'joined' : 'calculated', areas);
  }

  #call({ name, args }: Extract<FormulaNode, { type: 'call' }>, place: Place, names: number): Given {
    const given = args.map((argument) => this.#read(argument, place, names));
    if (BLIND_FUNCTIONS.has(name)) return NOTHING;
    if (name === 'INDIRECT' || name === 'OFFSET') return this.#anyCell(name, given, place);
    if (TEXT_FUNCTIONS.has(name) || SPELLING_FUNCTIONS.has(name)) {
      const use = TEXT_FUNCTIONS.has(name) ? 'joined' : 'copied';
      for (const { areas } of given) this.#note(use, areas);
      return NOTHING;
    }
    const [sought, among] = given;
    if (LOOKUPS.has(name) && sought && among) {
      const isTable = name === 'VLOOKUP' || name === 'HLOOKUP';
      const keys = isTable ? { ...among, areas: among.areas.map((area) => firstLine(area, name)) } : among;
      this.#searches.push([sought, keys], [keys, sought]);
      this.#note('calculated', keys.areas);
    }
    const isCriterion = CRITERIA[name];
    for (const [index, criterion] of given.entries()) {
      if (!isCriterion?.(index, args.length)) continue;
      const searched = given[index - 1]!;
      // What reads as a number finds numbers, too.
      const texts = criterion.texts.filter((text) => readNumber(text) === null);
      this.#searches.push([criterion, searched], [searched, { areas: [], texts }]);
    }
    const isGiven = GIVEN[name];
    const results = given.filter((_, index) => isGiven?.(index, args.length));
    for (const { areas } of given.filter((one) => !results.includes(one))) this.#note('calculated', areas);
    return { areas: results.flatMap(({ areas }) => areas), texts: results.flatMap(({ texts }) => texts) };
  }

  /** These name their cells only once they are worked out. */
  #anyCell(name: string, [start = NOTHING, ...counts]: readonly Given[], place: Place): Given {
    for (const { areas } of counts) this.#note('calculated', areas);
    const [text] = start.texts;
    const range = text === undefined ? null : parseRange(text);
    if (range) return { areas: [{ sheet: place.sheet, range }], texts: [] };
    const sheets = name === 'OFFSET' ? start.areas.map(({ sheet }) => sheet) : this.#workbook.sheets;
    return { areas: sheets.map((sheet) => ({ sheet, range: WHOLE })), texts: [] };
  }

  #readRules(sheet: Sheet): void {
    const rules = [
      ...elements(sheet.root, 'conditionalFormatting').flatMap((node) =>
        elements(node, 'cfRule').map((rule) => ({ node, rule })),
      ),
      ...elements(first(sheet.root, 'dataValidations'))
        .filter((rule) => attribute(rule, 'type') !== 'list')
        .map((rule) => ({ node: rule, rule })),
    ];
    for (const { node, rule } of rules) {
      const ranges = (attribute(node, 'sqref') ?? '').split(/\s+/).flatMap((text) => parseRange(text) ?? []);
      if (NUMBER_RULES.has(attribute(rule, 'type') ?? '')) {
        this.#note(
          'calculated',
          ranges.map((range) => ({ sheet, range })),
        );
      }
      const [top] = ranges;
      if (!top) continue;
      const place = {
        ...{ sheet, address: top.from },
        rows: Math.max(...ranges.map(({ to }) => to.row)) - top.from.row,
        columns: Math.max(...ranges.map(({ to }) => to.column)) - top.from.column,
      };
      for (const formula of elements(rule))
        this.#note('calculated', this.#formula(textOf(formula), place).areas);
    }
  }

  #readNames(root: XmlElement | undefined, sheet: Sheet): void {
    if (!root) return;
    const place = { sheet, address: WHOLE.from, rows: 0, columns: 0 };
    walk(root, (node) => {
      if (localName(node) === 'f') this.#note('calculated', this.#formula(textOf(node), place).areas);
    });
  }

  #readCharts(): void {
    const { archive, sheets } = this.#workbook;
    for (const part of chartParts(this.#workbook)) {
      walk(archive.xml(part)!, (node) => {
        if (CHARTED.has(localName(node))) this.#readNames(node, sheets[0]!);
      });
    }
  }
}
