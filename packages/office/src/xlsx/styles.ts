import { BUILT_IN_FORMATS, isDateCode } from '../formula/format';
import { attribute, elements, first, isYes, sibling, type XmlElement } from '../xml';
import { AUTOMATIC, type BorderChanges, type CellBorder, patchBorder, readBorder } from './borders';
import { readColor, readTheme } from './colors';
import { type CellFont, DEFAULT_FONT, type FontChanges, patchFont, readFont } from './fonts';
import { addList, completeLists, entriesOf, type StyleList, setCount, writtenForm } from './style-lists';

const GENERAL = 'General';
/** Spreadsheet programs take 255 characters. Reading a format takes the longer the more it holds, for every cell. */
const MAX_CODE = 1000;
/** Money has a built-in format; every other code that is asked for gets an entry of its own. */
const GROUPED = { code: '#,##0', id: 3 };
const LAST_BUILT_IN = 163;
/** Excel's short date, alone and with the time of day. */
const LOCAL_DATES: readonly number[] = [14, 22];

/** Only what is given changes. */
export interface AlignmentChanges {
  horizontal?: string;
  vertical?: string;
  wrap?: boolean;
  shrink?: boolean;
}

export interface CellAlignment {
  horizontal: string;
  vertical: string;
  wrap: boolean;
  indent: number;
  /** As the file states it (`textRotation`): up to 90 degrees upwards, from 91 on downwards, 255 for stacked letters. */
  rotation: number;
  /** A text that is too wide is written smaller (`shrinkToFit`). */
  shrinks: boolean;
}

/** How a cell looks. Colours are "#" and six hexadecimal digits. */
export interface CellStyle extends CellAlignment {
  font: CellFont;
  fill: string | null;
  border: CellBorder | null;
  numberFormat: string;
}

/**
 * The cell formats of a workbook. Cells name them by index; a changed format is added at the end, so whoever
 * formats many cells keeps the index that it got for the first.
 */
export class WorkbookStyles {
  readonly root: XmlElement;
  readonly theme: readonly string[];
  fonts: CellFont[] = [];
  fills: (string | null)[] = [];
  borders: CellBorder[] = [];
  formats: XmlElement[] = [];
  readonly #codes = new Map<number, string>();
  /** Where the entries of a list stand, by their written form. */
  readonly #places = new Map<StyleList, Map<string, number>>();

  constructor(root: XmlElement, theme?: XmlElement) {
    this.root = root;
    this.theme = readTheme(theme);
    for (const entry of elements(first(root, 'numFmts'))) {
      const id = Number(attribute(entry, 'numFmtId'));
      const code = attribute(entry, 'formatCode') ?? GENERAL;
      // Some programs write "GENERAL".
      const isGeneral = code.toLowerCase() === 'general' || code.length > MAX_CODE;
      if (!this.#codes.has(id)) this.#codes.set(id, isGeneral ? GENERAL : code);
    }
    this.#readLists();
  }

  #readLists(): void {
    this.fonts = entriesOf(this.root, 'fonts').map((node) => this.font(node));
    this.fills = entriesOf(this.root, 'fills').map((node) => this.#fill(node));
    this.borders = entriesOf(this.root, 'borders').map((node) => readBorder(node, this.theme));
    this.formats = entriesOf(this.root, 'cellXfs');
  }

  color(node: XmlElement | undefined): string | null {
    return readColor(node, this.theme);
  }

  /** Of a font of the workbook or of the properties of a run of rich text. */
  font(node: XmlElement | null | undefined): CellFont {
    return readFont(node, this.theme);
  }

  #fill(node: XmlElement): string | null {
    const pattern = first(node, 'patternFill');
    return attribute(pattern, 'patternType') === 'solid' ? this.color(first(pattern, 'fgColor')) : null;
  }

  #idOf(index: number, name: 'fontId' | 'fillId' | 'borderId' | 'numFmtId'): number {
    return Number(attribute(this.formats[index], name) ?? 0);
  }

  alignment(index: number): CellAlignment {
    const node = first(this.formats[index], 'alignment');
    return {
      horizontal: attribute(node, 'horizontal') ?? 'general',
      vertical: attribute(node, 'vertical') ?? 'bottom',
      wrap: isYes(attribute(node, 'wrapText')),
      indent: Number(attribute(node, 'indent') ?? 0),
      rotation: Number(attribute(node, 'textRotation') ?? 0),
      shrinks: isYes(attribute(node, 'shrinkToFit')),
    };
  }

  fontOf(index: number): CellFont {
    return this.fonts[this.#idOf(index, 'fontId')] ?? this.fonts[0] ?? DEFAULT_FONT;
  }

  formatCode(index: number): string {
    const id = this.#idOf(index, 'numFmtId');
    return this.#codes.get(id) ?? BUILT_IN_FORMATS.get(id) ?? GENERAL;
  }

  isDate(index: number): boolean {
    return isDateCode(this.formatCode(index));
  }

  /** Whether every computer shows it in its own order of day and month, as Excel's short date. */
  isLocalDate(index: number): boolean {
    return LOCAL_DATES.includes(this.#idOf(index, 'numFmtId'));
  }

  /** Whether what is typed stays a text, be it a number or a day. */
  keepsText(index: number): boolean {
    return this.formatCode(index) === '@' || isYes(attribute(this.formats[index], 'quotePrefix'));
  }

  describe(index: number): CellStyle {
    return {
      font: this.fontOf(index),
      fill: this.fills[this.#idOf(index, 'fillId')] ?? null,
      border: this.borders[this.#idOf(index, 'borderId')] ?? null,
      numberFormat: this.formatCode(index),
      ...this.alignment(index),
    };
  }

  /** Adds a changed copy of a format and gives its index. */
  #copyFormat(
    index: number,
    attributes: XmlElement['attributes'],
    alignment?: XmlElement['attributes'],
  ): number {
    if (completeLists(this.root)) this.#readLists();
    const source = this.formats[index] ?? this.formats[0]!;
    let children = [...source.children];
    if (alignment) {
      const old = first(source, 'alignment');
      children = children.filter((child) => child !== old);
      children.unshift(sibling(source, 'alignment', { ...old?.attributes, ...alignment }));
    }
    const copy = { name: source.name, attributes: { ...source.attributes, ...attributes }, children };
    const list = first(this.root, 'cellXfs')!;
    list.children.push(copy);
    this.formats.push(copy);
    setCount(list, this.formats.length);
    return this.formats.length - 1;
  }

  withNumberFormat(index: number, code: string): number {
    if (this.formatCode(index) === code) return index;
    const id = code === GROUPED.code ? GROUPED.id : this.#customFormat(code);
    return this.#copyFormat(index, { numFmtId: String(id), applyNumberFormat: '1' });
  }

  #customFormat(code: string): number {
    let list = first(this.root, 'numFmts');
    if (!list) {
      list = sibling(this.root, 'numFmts', { count: '0' });
      addList(this.root, list, 'numFmts');
    }
    let last = LAST_BUILT_IN;
    for (const [id, known] of this.#codes) {
      if (known === code) return id;
      last = Math.max(last, id);
    }
    const id = last + 1;
    list.children.push(sibling(list, 'numFmt', { numFmtId: String(id), formatCode: code }));
    setCount(list, elements(list).length);
    this.#codes.set(id, code);
    return id;
  }

  /** The place of an entry in its list, where it is added unless an equal one is there. */
  #placeOf(name: StyleList, entry: XmlElement, onAdd: () => void): number {
    const list = first(this.root, name)!;
    let places = this.#places.get(name);
    if (!places) {
      places = new Map(
        entriesOf(this.root, name)
          .map((node, place) => [writtenForm(node), place] as const)
          .reverse(),
      );
      this.#places.set(name, places);
    }
    const written = writtenForm(entry);
    const known = places.get(written);
    if (known !== undefined) return known;
    const place = entriesOf(this.root, name).length;
    list.children.push(entry);
    setCount(list, place + 1);
    places.set(written, place);
    onAdd();
    return place;
  }

  #entryOf(index: number, name: StyleList, id: 'fontId' | 'borderId'): XmlElement {
    if (completeLists(this.root)) this.#readLists();
    const entries = entriesOf(this.root, name);
    return entries[this.#idOf(index, id)] ?? entries[0]!;
  }

  withFont(index: number, changes: FontChanges): number {
    const font = patchFont(this.#entryOf(index, 'fonts', 'fontId'), changes, 'name');
    const place = this.#placeOf('fonts', font, () => this.fonts.push(this.font(font)));
    return this.#copyFormat(index, { fontId: String(place), applyFont: '1' });
  }

  /** The properties of a run of rich text with the same changes. */
  patchedRun(properties: XmlElement, changes: FontChanges): XmlElement {
    return patchFont(properties, changes, 'rFont');
  }

  withAlignment(index: number, { horizontal, vertical, wrap, shrink }: AlignmentChanges): number {
    const changes: XmlElement['attributes'] = {};
    if (horizontal) changes.horizontal = horizontal;
    if (vertical) changes.vertical = vertical;
    if (wrap !== undefined) changes.wrapText = wrap ? '1' : '0';
    if (shrink) changes.shrinkToFit = '1';
    return this.#copyFormat(index, { applyAlignment: '1' }, changes);
  }

  withWrap(index: number): number {
    return this.alignment(index).wrap ? index : this.withAlignment(index, { wrap: true });
  }

  /** Six hexadecimal digits, or null for no fill. */
  withFill(index: number, color: string | null): number {
    if (completeLists(this.root)) this.#readLists();
    const list = first(this.root, 'fills')!;
    const colors = color && [
      sibling(list, 'fgColor', { rgb: `FF${color.toUpperCase()}` }),
      sibling(list, 'bgColor', { indexed: AUTOMATIC }),
    ];
    const pattern = sibling(list, 'patternFill', { patternType: color ? 'solid' : 'none' }, colors || []);
    const fill = sibling(list, 'fill', {}, [pattern]);
    const place = this.#placeOf('fills', fill, () => this.fills.push(this.#fill(fill)));
    return this.#copyFormat(index, { fillId: String(place), applyFill: '1' });
  }

  /** With the border and the fill of another format. */
  withFrameOf(index: number, other: number): number {
    const [borderId, fillId] = [this.#idOf(other, 'borderId'), this.#idOf(other, 'fillId')].map(String);
    return this.#copyFormat(index, { borderId, fillId, applyBorder: '1', applyFill: '1' });
  }

  withBorder(index: number, changes: BorderChanges): number {
    const border = patchBorder(this.#entryOf(index, 'borders', 'borderId'), changes);
    const place = this.#placeOf('borders', border, () => this.borders.push(readBorder(border, this.theme)));
    return this.#copyFormat(index, { borderId: String(place), applyBorder: '1' });
  }
}
