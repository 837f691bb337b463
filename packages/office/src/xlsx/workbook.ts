import { PIXELS_PER_INCH, POINTS_PER_INCH } from '@qor/core/units';
import { OfficeArchive } from '../archive';
import type { Font } from '../font-metrics';
import { dateToSerial } from '../formula/date-serials';
import { formatNumber } from '../formula/format';
import { attribute, elements, first, isYes, localName, sibling, type XmlElement } from '../xml';
import { Sheet } from './sheet';
import { WorkbookStyles } from './styles';
import { findParts, removeRelatedPart } from './workbook-parts';

/** The width of a digit as a share of the font size. */
const DIGIT_RATIO: ReadonlyMap<string, number> = new Map([
  ['times new roman', 0.5],
  ['arial', 0.556],
  ['calibri', 0.507],
  ['tahoma', 0.546],
  ['cambria', 0.554],
]);
const OTHER_RATIO = 0.52;

/** In whole pixels: the unit in which a workbook with this default font counts the widths of its columns. */
function digitWidthOf({ name, size }: Font): number {
  const ratio = DIGIT_RATIO.get(name.toLowerCase()) ?? OTHER_RATIO;
  return Math.max(1, Math.round((size * PIXELS_PER_INCH * ratio) / POINTS_PER_INCH));
}

/** Hides all but the named sheets and opens the first of them. Nothing is removed: formulas may look at any sheet. */
function showSheets(workbook: Workbook, names: readonly string[]): void {
  const shown = new Set(workbook.sheets.filter((sheet) => !sheet.isHidden && names.includes(sheet.name)));
  const [selected] = shown;
  if (!selected) return;
  const entries = elements(first(workbook.root, 'sheets'), 'sheet');
  for (const sheet of workbook.sheets) {
    if (!shown.has(sheet) && !sheet.isHidden) {
      entries[sheet.index]!.attributes.state = 'hidden';
      sheet.isHidden = true;
    }
    for (const view of elements(first(sheet.root, 'sheetViews'), 'sheetView')) {
      if (isYes(view.attributes.tabSelected) === (sheet === selected)) continue;
      if (sheet === selected) view.attributes.tabSelected = '1';
      else delete view.attributes.tabSelected;
      sheet.markChanged();
    }
  }
  for (const view of elements(first(workbook.root, 'bookViews'), 'workbookView')) {
    view.attributes.activeTab = String(selected.index);
    view.attributes.firstSheet = '0';
  }
  workbook.archive.markChanged(workbook.partName);
}

/** The children of a workbook that stand before its calculation settings. */
const BEFORE_CALCULATION = new Set(['sheets', 'functionGroups', 'externalReferences', 'definedNames']);

/** An .xlsx file for one operation: opened from bytes, read and changed in place, saved to new bytes, dropped. */
export class Workbook {
  readonly archive: OfficeArchive;
  readonly partName: string;
  readonly root: XmlElement;
  readonly stylesPart: string;
  readonly styles: WorkbookStyles;
  readonly sharedStringsPart: string | undefined;
  /** Whether days count from 1904 on, as in workbooks from older Macs. */
  readonly uses1904: boolean;
  /** In pixels, of the default font. The file counts the widths of columns in digits. */
  readonly digitWidth: number;
  /** The worksheets, hidden ones too, in the order of their tabs. */
  readonly sheets: readonly Sheet[];
  sharedStrings: readonly XmlElement[] | null = null;

  constructor(archive: OfficeArchive) {
    const parts = findParts(archive);
    this.archive = archive;
    this.partName = parts.partName;
    this.root = parts.root;
    this.stylesPart = parts.stylesPart;
    this.styles = new WorkbookStyles(parts.styles, parts.theme);
    this.sharedStringsPart = parts.sharedStringsPart;
    this.digitWidth = digitWidthOf(this.styles.fontOf(-1));
    this.uses1904 = isYes(attribute(first(parts.root, 'workbookPr'), 'date1904'));
    this.sheets = parts.sheets.map((entry) => new Sheet(this, entry));
  }

  static open(bytes: Uint8Array): Workbook {
    return new Workbook(OfficeArchive.open(bytes));
  }

  sheet(name: string): Sheet | null {
    return this.sheets.find((sheet) => sheet.name === name) ?? null;
  }

  showOnly(names: readonly string[]): void {
    showSheets(this, names);
  }

  sharedString(index: number): XmlElement | undefined {
    this.sharedStrings ??= elements(this.archive.xml(this.sharedStringsPart ?? ''), 'si');
    return this.sharedStrings[index];
  }

  /** The number of a day, "YYYY-MM-DD", in the workbook's date system. */
  dateSerial(dateKey: string): number {
    return Math.round(dateToSerial(new Date(`${dateKey}T00:00:00Z`), this.uses1904));
  }

  formatNumber(value: number, styleIndex: number): string {
    return formatNumber(value, this.styles.formatCode(styleIndex), { uses1904: this.uses1904 });
  }

  /** Removes a part that the workbook relates to, such as "calcChain", if there is one. */
  removePart(type: string): void {
    removeRelatedPart(this.archive, this.partName, type);
  }

  /** The program that opens the file next works out every formula anew. */
  save(): Uint8Array {
    let settings = first(this.root, 'calcPr');
    if (!settings) {
      settings = sibling(this.root, 'calcPr');
      const { children } = this.root;
      const before = children.findLastIndex(
        (node) => typeof node !== 'string' && BEFORE_CALCULATION.has(localName(node)),
      );
      children.splice(before + 1, 0, settings);
    }
    settings.attributes.fullCalcOnLoad = '1';
    this.archive.markChanged(this.partName);
    return this.archive.save();
  }
}
