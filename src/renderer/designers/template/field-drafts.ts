import { parseCell } from '@qor/core/cells';
import { fieldProblem } from '@qor/core/field-checks';
import { fieldsFromPlaceholders } from '@qor/core/placeholders';
import type { SheetSettings } from '@qor/core/sheet-settings';
import {
  fieldsSchema,
  MAX_FIELDS,
  MAX_LABEL,
  MAX_OPTION_LENGTH,
  MAX_OPTIONS,
  MAX_PATTERN_LENGTH,
  newField,
  normalizeAddress,
  type TemplateField,
} from '@qor/core/template-fields';
import { isFilledPattern, isRepeat, nameFinder, replaceNames } from '@qor/core/template-patterns';
import { cutText } from '@qor/core/text';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { FieldProblems } from '../../../shared/records/designs';
import type { TemplateDesign, TemplatePreview } from '../../../shared/records/templates';
import { ipcClient } from '../../client/ipc-client';
import { uiTexts } from '../../texts/ui-texts';
import type { DesignAdapter, DesignSession } from '../session/design-session';
import { guessFieldAt, type PlacedProposal } from './proposals';

/** A field as it is edited: `cell` and `label` are as typed, and `optionText` stands in for `options`. */
export interface FieldDraft extends TemplateField {
  optionText: string;
}

interface TemplateDesignState {
  name: string;
  typeId: string | null;
  isActive: boolean;
  sheetSettings: SheetSettings;
  drafts: FieldDraft[];
}

export type TemplateSession = DesignSession<TemplateDesignState>;

const toFieldDraft = (field: TemplateField): FieldDraft => ({
  ...field,
  optionText: field.options.join('\n'),
});

/** What would be saved of a draft. */
export function fromFieldDraft({ optionText, ...draft }: FieldDraft): TemplateField {
  const lines = optionText.split('\n').map((line) => cutText(line.trim(), MAX_OPTION_LENGTH));
  const options = [...new Set(lines.filter(Boolean))].slice(0, MAX_OPTIONS);
  return { ...draft, options, cell: normalizeAddress(draft.cell) ?? '', label: draft.label.trim() };
}

export function newTemplateField(sheet: string, properties: Partial<TemplateField> = {}): FieldDraft {
  return toFieldDraft(newField({ id: crypto.randomUUID(), sheet, ...properties }));
}

export const templateDesignAdapter: DesignAdapter<
  TemplateDesign,
  TemplateDesignState,
  IpcPayload<'templates', 'save'>['values'],
  TemplateField
> = {
  source: ipcClient.templates,
  toState: ({ name, typeId, isActive, sheetSettings, fields }) => ({
    ...{ name, typeId, isActive, sheetSettings },
    drafts: fields.map(toFieldDraft),
  }),
  toValues: ({ name, drafts, ...values }) => ({
    ...values,
    name: name.trim(),
    fields: drafts.map(fromFieldDraft),
  }),
};

/** The window's own check follows every key; what only the file can tell comes with the next keep. */
export function fieldProblemOf(
  field: TemplateField,
  fields: readonly TemplateField[],
  problems: FieldProblems,
): string | undefined {
  return fieldProblem(field, fields) ?? problems[field.id];
}

export function withPatch(
  drafts: readonly FieldDraft[],
  id: string,
  patch: Partial<FieldDraft>,
): FieldDraft[] {
  return drafts.map((draft) => (draft.id === id ? { ...draft, ...patch } : draft));
}

/**
 * The open field under another name, by which patterns name it from now on. They are read in the fields as they were when
 * it was opened: on its way a name may be empty, or that of another field.
 */
export function withLabel(
  drafts: readonly FieldDraft[],
  label: string,
  { drafts: before, activeId: id }: FieldsChange,
): FieldDraft[] {
  const findNamed = nameFinder(before);
  const name = /[{}]/.test(label) ? '' : label.trim();
  const patterns = new Map(
    before.filter(isFilledPattern).map((field) => {
      const isNamed = (key: string) => name !== '' && findNamed(field, key)?.id === id;
      const renamed = replaceNames(field.pattern, (key) => (isNamed(key) ? `{${name}}` : undefined));
      return [field.id, renamed.length > MAX_PATTERN_LENGTH ? field.pattern : renamed];
    }),
  );
  return drafts.map((draft) =>
    draft.id === id ? { ...draft, label } : { ...draft, pattern: patterns.get(draft.id) ?? draft.pattern },
  );
}

/** Of a mark that stands elsewhere too, the next place is asked for instead: it would repeat a field that is gone. */
export function withoutField(drafts: readonly FieldDraft[], removed: FieldDraft): FieldDraft[] {
  const findNamed = nameFinder(drafts);
  const heir = drafts.find(
    (draft) =>
      isFilledPattern(draft) &&
      isRepeat(draft) &&
      findNamed(draft, draft.pattern.slice(1, -1))?.id === removed.id,
  );
  const inPlaceOf = (draft: FieldDraft) => {
    const { id, sheet, cell, placement, token } = draft;
    const isRepeated = repeatedFieldsInRow(drafts, draft).length > 0;
    return { ...removed, id, sheet, cell, placement, token, isRepeated };
  };
  return drafts
    .filter(({ id }) => id !== removed.id)
    .map((draft) => (draft === heir ? inPlaceOf(draft) : draft));
}

/** Two fields change places, and those of other sheets between them stay where they are. */
export function withSwapped(drafts: readonly FieldDraft[], one: FieldDraft, other: FieldDraft): FieldDraft[] {
  return drafts.map((draft) => (draft.id === one.id ? other : draft.id === other.id ? one : draft));
}

const nameKey = ({ label }: Pick<TemplateField, 'label'>) => label.trim().toLowerCase();

/** A label that none of the others has, which are given in lower case. */
export function freeLabel(base: string, taken: ReadonlySet<string>): string {
  let label = base;
  for (let number = 2; taken.has(label.toLowerCase()); number += 1) {
    label = `${cutText(base, MAX_LABEL - ` ${number}`.length)} ${number}`;
  }
  return label;
}

/** Whether a field stands on a place, and not behind another caption of its text. */
function isAt({ sheet, cell, placement, token }: TemplateField, picked: PlacedProposal): boolean {
  const isCaption = placement === 'colon' && picked.placement === 'colon';
  const { names = [picked.token ?? ''] } = picked;
  return sheet === picked.sheet && cell === picked.cell && (!isCaption || names.includes(token));
}

function repeatedFieldsInRow(
  fields: readonly TemplateField[],
  { sheet, cell }: PlacedProposal,
): TemplateField[] {
  const row = parseCell(cell)?.row;
  return fields.filter(
    (field) => row && field.isRepeated && field.sheet === sheet && parseCell(field.cell)?.row === row,
  );
}

/** The list after a change, and the field that is open then. */
export interface FieldsChange {
  drafts: FieldDraft[];
  activeId: string;
}

const fieldsAt = (fields: readonly TemplateField[], sheet: string, place: string | undefined) =>
  fields.filter((field) => field.sheet === sheet && field.cell === place);

/** The first mark in a place that has no field, as after that was removed. A field for the whole place fills them all. */
function freeMark(fields: readonly TemplateField[], { sheet, cell, marks = [] }: PlacedProposal) {
  const standing = fieldsAt(fields, sheet, cell);
  const isShared = standing.every(({ placement }) => placement === 'placeholder');
  return isShared ? marks.find((mark) => !standing.some(({ token }) => token === mark)) : undefined;
}

/** What a new template would have for a mark: one that stands elsewhere too is only repeated. */
function fieldOfMark(fields: readonly TemplateField[], { sheet, cell }: PlacedProposal, token: string) {
  const made = fieldsFromPlaceholders([{ sheet, cell, token }], () => crypto.randomUUID(), fields);
  const [{ id, ...properties }] = fieldsSchema.parse(made) as [TemplateField];
  return properties;
}

/**
 * A click on a place opens its field, or places the open one that has no place yet, or adds a new one. Several marks
 * in a place have fields of their own, which open one after the other, and marks that were copied down that of the list.
 */
export function pickPlace(
  drafts: FieldDraft[],
  activeId: string | undefined,
  picked: PlacedProposal,
): FieldsChange {
  const fields = drafts.map(fromFieldDraft);
  const token = freeMark(fields, picked);
  const listed = fieldsAt(fields, picked.sheet, picked.firstLine).find(({ isRepeated }) => isRepeated);
  const here = fields.filter((field) => isAt(field, picked));
  const next = here[here.findIndex(({ id }) => id === activeId) + 1] ?? here[0];
  const standing = token === undefined ? next : listed;
  if (standing) return { drafts, activeId: standing.id };

  const { column, marks, firstLine, names, ...guessed } = picked;
  const proposed = token === undefined ? guessed : fieldOfMark(fields, picked, token);
  const isInList = repeatedFieldsInRow(fields, picked).length > 0;
  const properties = isInList ? { ...proposed, isRepeated: true, label: column ?? proposed.label } : proposed;
  const unplaced = fields.find(({ id, cell }) => id === activeId && cell === '');
  const others = fields.filter((field) => field !== unplaced && field.sheet === picked.sheet && field.label);
  const label = freeLabel(properties.label, new Set(others.map(nameKey)));
  if (unplaced) {
    const patch = {
      ...{ ...properties, label: unplaced.label || label },
      ...(properties.options && { optionText: properties.options.join('\n') }),
    };
    return { drafts: withPatch(drafts, unplaced.id, patch), activeId: unplaced.id };
  }
  const added = newTemplateField(picked.sheet, { ...properties, label });
  return { drafts: [...drafts, added], activeId: added.id };
}

/**
 * The open field with another place typed for it. It takes the mark there that has no field, as it would after a click,
 * but only as long as that is its place: `B1` may be on its way to `B12`.
 */
export function withPlace(
  drafts: readonly FieldDraft[],
  cell: string,
  { drafts: before, activeId }: FieldsChange,
  view: TemplatePreview | undefined,
): FieldDraft[] {
  const isActive = ({ id }: TemplateField) => id === activeId;
  const opened = before.find(isActive)!;
  const hasTaken = opened.token === '' && drafts.find(isActive)!.token !== '';
  const own = hasTaken && { placement: opened.placement, token: '' };
  const placed = withPatch(drafts, activeId, { cell, ...own });
  const fields = placed.map(fromFieldDraft);
  const field = fields.find(isActive)!;
  if (field.sheet !== view?.name || field.token !== '') return placed;
  const others = fields.filter((other) => other !== field);
  const place = guessFieldAt(view, field.cell);
  const token = place && freeMark(others, place);
  return token === undefined ? placed : withPatch(placed, activeId, { placement: 'placeholder', token });
}

/** Fields for as many proposals as there is room for, each with a label of its own: "Địa chỉ", "Địa chỉ 2". */
export function fieldsForBlanks(
  drafts: readonly FieldDraft[],
  proposals: readonly PlacedProposal[],
): FieldDraft[] {
  const taken = new Set(drafts.map(nameKey));
  return proposals.slice(0, MAX_FIELDS - drafts.length).map((proposal) => {
    const label = freeLabel(proposal.label || uiTexts.template.blankName, taken);
    taken.add(label.toLowerCase());
    return newTemplateField(proposal.sheet, { ...proposal, label });
  });
}
