import { insertionRange } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';
import type { CellRun } from '../cell-texts';

/** Wide and fixed spaces, with which a paragraph that comes from a Word document is indented. */
const INDENT = /^[\u2000-\u200a\u00a0]+/;

/** The parts of runs that stand between two places of their joined text. */
function slice(runs: readonly CellRun[], start: number, end: number): CellRun[] {
  let offset = 0;
  return runs.flatMap(({ text, properties }) => {
    const part = text.slice(Math.max(start - offset, 0), Math.max(end - offset, 0));
    offset += text.length;
    return part ? { text: part, properties } : [];
  });
}

/** Puts a value among the text of a cell, in the look of the place that it takes. */
export function insertText(
  runs: readonly CellRun[],
  field: Pick<TemplateField, 'placement' | 'type' | 'time' | 'token'>,
  value: string,
): CellRun[] {
  const text = runs.map((run) => run.text).join('');
  const { start, end, gap } = insertionRange(field, text, value);
  const isWhole = start === 0 && end === text.length;
  const indent = isWhole && value !== '' ? (INDENT.exec(text)?.[0] ?? '') : '';
  const [place = runs.at(-1)] = slice(runs, start, text.length);
  return [
    ...slice(runs, 0, start),
    { text: indent + gap + value, properties: place?.properties ?? null },
    ...slice(runs, end, text.length),
  ];
}
