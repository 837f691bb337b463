import { lastCellOf, parseCell } from '@qor/core/cells';
import { DEFAULT_TIME } from '@qor/core/moments';
import { MAX_LABEL, type TemplateField } from '@qor/core/template-fields';
import { hasDatePhrase } from '@qor/core/template-forms';
import { cutText } from '@qor/core/text';
import type { FillTarget } from '@qor/office/page-model';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { uiTexts } from '../../texts/ui-texts';
import { blankCell, cellAt, styleOf } from '../sheet/grid';

/** More than this before a colon is a sentence, not a label. */
const MAX_GUESS_LABEL = 40;

const LEADER = /[.…_]{2,}/g;
const ENDS_IN_COLON = /:[\s.…_]*$/;
const CLAUSE_END = /[,;.]\s/;

/** What a field at a place is likely to be, read from the text around it, so that most fields need no typing. */
interface Proposal
  extends Pick<TemplateField, 'label' | 'placement'>,
    Partial<Pick<TemplateField, 'type' | 'time' | 'source'>> {
  /** In a numbered row of a table: the heading alone, which is the label once the row is a list. */
  column?: string;
}

export type PlacedProposal = Proposal & Pick<TemplateField, 'sheet' | 'cell'>;

const DOCUMENT_DATE_PRESET: Proposal = {
  label: uiTexts.template.documentDate,
  placement: 'replace',
  type: 'dateTime',
  time: { ...DEFAULT_TIME, dateStyle: 'words' },
  source: 'documentDate',
};

function cleanFieldLabel(text: string): string {
  const words = text.replace(LEADER, ' ').replace(/[\s:.]+$/, '');
  return cutText(words.replace(/\s+/g, ' ').trim(), MAX_LABEL);
}

const isNumericText = (text: string) => /^[\d.,\s%/-]*$/.test(text);

function labelBeforeColon(text: string): string | undefined {
  const colon = text.indexOf(':');
  return colon >= 0 && colon <= MAX_GUESS_LABEL ? cleanFieldLabel(text.slice(0, colon)) : undefined;
}

/** The nearest bold text above a cell, in one of its columns. */
function boldHeaderAbove(view: SheetGrid, cell: GridCell): GridCell | undefined {
  return view.cells.findLast(
    (above) =>
      above.row < cell.row &&
      above.column <= lastCellOf(cell).column &&
      lastCellOf(above).column >= cell.column &&
      styleOf(view, above).font.bold &&
      !isNumericText(above.text),
  );
}

export function guessFieldFromCell(view: SheetGrid, ref: string): Proposal {
  const position = parseCell(ref)!;
  const cell = cellAt(view, position) ?? blankCell(position);
  const { text } = cell;
  if (hasDatePhrase(text)) return DOCUMENT_DATE_PRESET;
  if (ENDS_IN_COLON.test(text)) {
    return { label: cleanFieldLabel(text), placement: text.endsWith(':') ? 'after' : 'colon' };
  }
  const named = labelBeforeColon(text);
  if (named !== undefined) return { label: named, placement: 'colon' };

  const left = view.cells
    .filter((other) => other.row === cell.row && other.column < cell.column)
    .map((other) => other.text.trim())
    .filter(Boolean);
  const [rowNumber] = left;
  const header = rowNumber && isNumericText(rowNumber) && boldHeaderAbove(view, cell);
  if (header) {
    const column = cleanFieldLabel(header.text);
    const label = cutText(uiTexts.template.rowLabel(column, rowNumber), MAX_LABEL);
    return { label, column, placement: 'replace' };
  }
  return { label: cleanFieldLabel(left.at(-1) ?? '') || cleanFieldLabel(text), placement: 'replace' };
}

export function guessFieldFromText({
  kind,
  text,
  before,
}: Pick<FillTarget, 'kind' | 'text' | 'before'>): Proposal {
  if (kind === 'blank') {
    const label = cleanFieldLabel(before.split(CLAUSE_END).at(-1)!) || cleanFieldLabel(before);
    return { label, placement: 'replace' };
  }
  if (hasDatePhrase(text)) return DOCUMENT_DATE_PRESET;
  const named = labelBeforeColon(text);
  if (named !== undefined) return { label: named, placement: text.trim().endsWith(':') ? 'after' : 'colon' };
  return { label: cutText(cleanFieldLabel(text), MAX_GUESS_LABEL), placement: 'replace' };
}

/** The blanks that no field stands on, each once, although one that runs over a page break is listed for both pages. */
export function unboundBlanks(
  targets: readonly FillTarget[],
  fields: readonly TemplateField[],
): FillTarget[] {
  const taken = new Set(fields.map(({ cell }) => cell));
  return targets.filter(({ kind, address }) => kind === 'blank' && !taken.has(address) && taken.add(address));
}
