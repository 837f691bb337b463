import { displayText } from './cell-content';
import { parseCell } from './cells';
import { isAcceptable } from './field-checks';
import { isYearAlone, parseMoment } from './moments';
import type { TextRange } from './placement';
import { contextValue, fillPattern, type SourceContext } from './source-context';
import {
  type FieldType,
  type FieldValues,
  isAsked,
  isAutomatic,
  type TemplateField,
} from './template-fields';
import { normalizeBatchValue } from './template-forms';
import { isFilledPattern, isRepeat, nameFinder } from './template-patterns';

/** What the user entered for one document, by field id. Every extra row is one further line of one list. */
export interface EnteredValues {
  values: Readonly<FieldValues>;
  extraRows?: readonly Readonly<FieldValues>[];
}

interface ResolvedValue {
  field: TemplateField;
  value: string;
}

/** A value to write. `offset` counts the lines of a list: 0 for its first line and for fields outside lists. */
export interface FillItem extends ResolvedValue {
  offset: number;
  /** Where it is known which words of the cell give way, and to what. They are written instead of the value. */
  changes?: readonly (TextRange & { text: string })[];
}

/** The repeated fields of one worksheet row. */
export interface FieldList {
  key: string;
  fields: TemplateField[];
}

type Entered = (field: TemplateField) => string;

interface Names {
  findNamed: ReturnType<typeof nameFinder>;
  /** The fields that others only repeat, by the ids of the repeats. */
  repeated: ReadonlyMap<string, TemplateField | undefined>;
}

/** The value of a field that nobody types. Patterns are filled later, from the values of the other fields. */
function automaticValue(field: TemplateField, context: Partial<SourceContext>): string {
  const value = contextValue(context, field.source);
  if (value === '' || field.type !== 'dateTime' || field.source !== 'documentDate') return value;
  // A document has a date only; written with a clock, it shows the time at which it is made.
  const [, clock = '00:00'] = contextValue(context, 'now').split('T');
  return `${value}T${clock}`;
}

function ownValue(field: TemplateField, entered: Entered, context: Partial<SourceContext>): string {
  if (field.isFixed) return field.fixedValue;
  if (isAutomatic(field)) return automaticValue(field, context);
  const value = entered(field);
  // The form's own inputs give moments as they are stored. Elsewhere days are written as people write them.
  return field.type === 'dateTime' && !parseMoment(value) ? normalizeBatchValue(field, value) : value;
}

const WRITTEN_TYPES: readonly FieldType[] = ['text', 'multiline', 'choice'];

function namesIn(fields: readonly TemplateField[]): Names {
  const findNamed = nameFinder(fields);
  const repeats = fields.filter((field) => isFilledPattern(field) && isRepeat(field));
  return {
    findNamed,
    repeated: new Map(repeats.map((field) => [field.id, findNamed(field, field.pattern.slice(1, -1))])),
  };
}

/**
 * What stands in the line of a list and repeats a field of it belongs to the line. The marks of a list that were copied
 * down are its further lines, though templates may have a repeat for each.
 */
function joinLists(fields: readonly TemplateField[], { repeated }: Names): TemplateField[] {
  const lines = new Set<string>();
  return fields.flatMap((field) => {
    const first = repeated.get(field.id) ?? field;
    const [place, start] = [parseCell(field.cell), parseCell(first.cell)];
    if (!first.isRepeated || !place || !start || field.sheet !== first.sheet) return field;
    const lineAt = (row: number) => `${first.id}:${place.column}:${row}`;
    const isCopy = !field.isRepeated && lines.has(lineAt(place.row - 1));
    if (isCopy || place.row === start.row) lines.add(lineAt(place.row));
    if (isCopy) return [];
    return place.row === start.row ? { ...field, isRepeated: true } : field;
  });
}

/** Resolves fields on one line, `offset` lines below the first. */
function resolveLine(
  fields: readonly TemplateField[],
  { findNamed, repeated }: Names,
  entered: Entered,
  context: Partial<SourceContext>,
  offset: number,
): { items: FillItem[]; invalid: string[] } {
  const textsFor = (field: TemplateField) => ({
    get: (label: string) => {
      const named = findNamed(field, label);
      return named && displayText(named, ownValue(named, entered, context));
    },
  });
  const writtenValue = (field: TemplateField) =>
    isFilledPattern(field)
      ? fillPattern(field.pattern, textsFor(field), context)
      : ownValue(field, entered, context);
  /** A pattern that only names a field writes what that one gets, which in a cell may be a number or a date. */
  const repeatedItem = (field: TemplateField): FillItem | undefined => {
    const named = repeated.get(field.id);
    const isMark = field.placement === 'placeholder';
    const isText = WRITTEN_TYPES.includes(field.type);
    if (!named || (isText && !isMark)) return undefined;
    const { type, time } = isText ? named : field;
    const value = ownValue(named, entered, context);
    // The places of a day and a month stay empty where only the year is known.
    const isWritten = time.parts.includes('year') || !isYearAlone(value, named.time);
    return { field: { ...field, type, time }, value: isWritten ? value : '', offset };
  };
  const invalid: string[] = [];
  const items = fields.map((field) => {
    const item = repeatedItem(field) ?? { field, value: writtenValue(field), offset };
    const isMissing = field.isRequired && isAsked(field) && item.value.trim() === '';
    // It stands on the paper as it was typed.
    const isYear = item.field.type === 'dateTime' && isYearAlone(item.value, item.field.time);
    if (isMissing || !(isYear || isAcceptable(field, item.value))) invalid.push(field.id);
    return isYear ? { ...item, field: { ...item.field, type: 'text' as const } } : item;
  });
  return { items, invalid };
}

function listKey({ sheet, cell }: Pick<TemplateField, 'sheet' | 'cell'>): string {
  return `${sheet}!${parseCell(cell)?.row}`;
}

export function listsOf(fields: readonly TemplateField[]): FieldList[] {
  const lists = new Map<string, FieldList>();
  for (const field of fields) {
    if (!field.isRepeated || !parseCell(field.cell)) continue;
    const key = listKey(field);
    const list = lists.get(key);
    if (list) list.fields.push(field);
    else lists.set(key, { key, fields: [field] });
  }
  return [...lists.values()];
}

function emptyRow(list: FieldList): FieldValues {
  return Object.fromEntries(list.fields.map(({ id }) => [id, '']));
}

/** Every value of a document: the first line of all fields, then the further lines of its lists. */
export function resolveDocument(
  all: readonly TemplateField[],
  { values, extraRows = [] }: EnteredValues,
  context: Partial<SourceContext>,
): { items: FillItem[]; invalid: string[]; invalidRows: string[][] } {
  const names = namesIn(all);
  const fields = joinLists(all, names);
  const onFirstLine: Entered = ({ id }) => values[id] ?? '';
  const first = resolveLine(fields, names, onFirstLine, { ...context, rowNumber: '1' }, 0);
  const lines = [first.items];

  const lists = extraRows.length === 0 ? [] : listsOf(fields);
  const growing = lists.map((list) => ({ fields: list.fields, empty: emptyRow(list), extraLines: 0 }));
  const invalidRows = extraRows.map((row) => {
    const list = growing.find(({ empty }) => Object.keys(row).some((id) => Object.hasOwn(empty, id)));
    if (!list) return [];
    list.extraLines += 1;
    // What a line leaves out stays empty in its list. Fields outside the list keep the values of the first line.
    const entered: Entered = ({ id }) => row[id] ?? list.empty[id] ?? values[id] ?? '';
    const rowNumber = String(list.extraLines + 1);
    const line = resolveLine(list.fields, names, entered, { ...context, rowNumber }, list.extraLines);
    lines.push(line.items);
    return line.invalid;
  });
  return { items: lines.flat(), invalid: first.invalid, invalidRows };
}

/** Never refuses: a value that is still being typed is shown as typed. */
export function previewDocument(
  fields: readonly TemplateField[],
  entered: EnteredValues,
  context: Partial<SourceContext>,
): FillItem[] {
  return resolveDocument(fields, entered, context).items.map((item) =>
    isAcceptable(item.field, item.value) ? item : { ...item, field: { ...item.field, type: 'text' } },
  );
}
