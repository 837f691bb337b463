import type { Profile } from '@qor/core/account';
import { type FieldValues, isAsked, MAX_EXTRA_ROWS, type TemplateField } from '@qor/core/template-fields';
import { sourceValue } from '@qor/core/template-forms';
import { type EnteredValues, type FieldList, listsOf } from '@qor/core/template-values';
import { useMemo } from 'react';
import { useKeptState } from '../../../client/use-kept-state';

/** Names one input of the form, and the mark of its value in the preview: the field's id and the line of its list. */
export type EntryKey = `${string}:${number}`;

export const entryKey = (fieldId: string, line: number): EntryKey => `${fieldId}:${line}`;

/** One line of a list. The first line of every list is a part of the form's own values. */
interface Line {
  key: string;
  values: FieldValues;
}

interface Entered {
  values: FieldValues;
  /** The further lines of all lists. A line belongs to the list whose fields it names. */
  extraLines: Line[];
}

export type TemplateEntries = ReturnType<typeof useTemplateEntries>;

/**
 * What the user has entered for a document. It starts from the profile and from an earlier document, and outlives
 * every reload of the template. The functions in `change` stay the same while the template does.
 */
export function useTemplateEntries(
  fields: readonly TemplateField[],
  profile: Profile,
  earlier: EnteredValues | null,
) {
  const [start] = useKeptState('starting entries', () => startingEntries(fields, profile, earlier));
  const [entered, setEntered] = useKeptState('entries', () => start);
  const { values, extraLines } = entered;
  const lists = useMemo(() => askedLists(fields), [fields]);

  const change = useMemo(
    () => ({
      setValue: (id: string, text: string) =>
        setEntered((before) => ({ ...before, values: { ...before.values, [id]: text } })),
      addLine(list: FieldList) {
        const line = { key: crypto.randomUUID(), values: startingValues(list.fields, profile) };
        setEntered((before) => ({ ...before, extraLines: [...before.extraLines, line] }));
      },
      setLine: (list: FieldList, index: number, line: FieldValues) =>
        setEntered((before) => withLine(before, list, index, line)),
      removeLine: (list: FieldList, index: number) =>
        setEntered((before) => withoutLine(before, list, index)),
    }),
    [profile, setEntered],
  );

  return {
    values,
    lists,
    change,
    isTouched: entered !== start,
    isFull: extraLines.length >= MAX_EXTRA_ROWS,
    isInList: ({ id }: TemplateField) => lists.some((list) => list.fields.some((field) => field.id === id)),
    /** The further lines that name one of these fields, as they are sent. */
    rowsFor: (named: readonly TemplateField[]) => linesNaming(extraLines, named).map((line) => line.values),
    linesOf: (list: FieldList): Line[] => [{ key: 'first', values }, ...linesNaming(extraLines, list.fields)],
  };
}

/** The lists as the form shows them: with their asked fields alone, and none without any. */
function askedLists(fields: readonly TemplateField[]): FieldList[] {
  return listsOf(fields.filter(isAsked));
}

function startingValues(fields: readonly TemplateField[], profile: Profile): FieldValues {
  return Object.fromEntries(fields.map((field) => [field.id, sourceValue(field, profile)]));
}

function startingEntries(
  fields: readonly TemplateField[],
  profile: Profile,
  earlier: EnteredValues | null,
): Entered {
  const asked = fields.filter(isAsked);
  const ids = new Set(asked.map(({ id }) => id));
  const stillAsked = (values: FieldValues = {}) => Object.entries(values).filter(([id]) => ids.has(id));
  const rows = (earlier?.extraRows ?? []).map((row) => stillAsked(row)).filter((row) => row.length > 0);
  return {
    values: { ...startingValues(asked, profile), ...Object.fromEntries(stillAsked(earlier?.values)) },
    extraLines: rows.map((row) => ({ key: crypto.randomUUID(), values: Object.fromEntries(row) })),
  };
}

function linesNaming(lines: readonly Line[], fields: readonly TemplateField[]): Line[] {
  return lines.filter(({ values }) => fields.some(({ id }) => id in values));
}

function withLine(
  { values, extraLines }: Entered,
  list: FieldList,
  index: number,
  line: FieldValues,
): Entered {
  const own = Object.fromEntries(list.fields.map(({ id }) => [id, line[id] ?? '']));
  if (index === 0) return { values: { ...values, ...own }, extraLines };
  const changed = linesNaming(extraLines, list.fields)[index - 1];
  return {
    values,
    extraLines: extraLines.map((other) => (other === changed ? { ...other, values: own } : other)),
  };
}

/** When the first line goes, the second moves up into the form's own values. */
function withoutLine(entered: Entered, list: FieldList, index: number): Entered {
  const removed = linesNaming(entered.extraLines, list.fields)[Math.max(index - 1, 0)];
  if (!removed) return entered;
  const { values, extraLines } = index === 0 ? withLine(entered, list, 0, removed.values) : entered;
  return { values, extraLines: extraLines.filter((line) => line !== removed) };
}
