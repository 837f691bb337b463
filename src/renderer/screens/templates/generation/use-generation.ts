import { DOCUMENT_STATUSES } from '@qor/core/documents';
import { isYearAlone, parseMoment } from '@qor/core/moments';
import { sourceContext } from '@qor/core/source-context';
import type { FieldValues, TemplateField } from '@qor/core/template-fields';
import { resolveDocument } from '@qor/core/template-values';
import { useEffect, useMemo, useState } from 'react';
import type { DocumentRecord } from '../../../../shared/records/documents';
import type { TaskRecord } from '../../../../shared/records/tasks';
import type { EnteredDocument, TemplateDetails } from '../../../../shared/records/templates';
import { useKeptState } from '../../../client/use-kept-state';
import { useToday } from '../../../client/use-now';
import type { StatusChoice } from '../../documents/document-fields';
import { useTemplateEntries } from './entries';
import {
  defaultDocumentTitle,
  documentBaseTitle,
  fieldsOn,
  hasSeveralSheets,
  initialSheets,
  offeredSheets,
  stepOf,
} from './sheets';

/** What the form starts from. */
export interface GenerationSource {
  template: TemplateDetails;
  /** Of the document that is copied or made again. */
  entered: EnteredDocument | null;
  task: TaskRecord | null;
  /** The document whose file is made again. */
  edited: DocumentRecord | null;
}

interface DocumentInfo {
  title: string;
  number: string;
  documentDate: string;
}

export type Generation = ReturnType<typeof useGeneration>;

/**
 * The state of the form, and all that follows from it. The state is set once: a template that is loaded again changes
 * what follows, never what was typed.
 */
export function useGeneration(
  { template, entered, task, edited }: GenerationSource,
  askedSheet: string | null,
) {
  const offered = useMemo(() => offeredSheets(template), [template]);
  const [choice, setChoice] = useKeptState('sheets', () =>
    initialSheets(
      offered.map(({ name }) => name),
      entered?.sheets ?? [],
      askedSheet,
    ),
  );
  const chosen = useMemo(
    () => choice.filter((sheet) => offered.some(({ name }) => name === sheet)),
    [choice, offered],
  );
  const [visited, setCurrent] = useState<string>();
  const fields = useMemo(() => fieldsOn(template, chosen), [template, chosen]);

  const today = useToday();
  const titleFor = (sheets: string[], day: string) =>
    defaultDocumentTitle(documentBaseTitle(template, sheets), task, day);
  const [start] = useState<DocumentInfo>(() => {
    const { title = titleFor(chosen, today), number = '', documentDate = today } = edited ?? {};
    return { title, number, documentDate };
  });
  const [info, setInfo] = useKeptState('info', () => start);
  const [startStatus] = useState(() => statusOf(edited));
  const [status, setStatus] = useKeptState('status', () => startStatus);
  const [keepsFile, setKeepsFile] = useKeptState('keepsFile', () => false);
  const [showsInvalid, setShowsInvalid] = useState(false);
  const day = info.documentDate || today;
  const hasDefaultTitle = [day, today].some((date) => info.title === titleFor(chosen, date));
  const isTitleTyped = !hasDefaultTitle && info.title !== start.title;

  const [dated, setDated] = useKeptState('dated', () => today);
  useEffect(() => {
    if (dated === today) return;
    setDated(today);
    // Left open overnight, a new paper goes on as one of today.
    if (edited || info.documentDate !== dated) return;
    const isOfDay = info.title === titleFor(chosen, dated);
    setInfo({ ...info, documentDate: today, ...(isOfDay && { title: titleFor(chosen, today) }) });
  });

  const entries = useTemplateEntries(template.fields, template.profile, entered);
  const { values } = entries;
  const extraRows = entries.rowsFor(fields);
  const context = sourceContext({ profile: template.profile, ...info }, new Date());
  const resolved = resolveDocument(fields, { values, extraRows }, context);
  const withUnread = (ids: readonly string[], row: FieldValues) => [
    ...new Set([...ids, ...unreadDays(fields, row)]),
  ];
  const invalid = withUnread(resolved.invalid, values);
  const invalidRows = extraRows.map((row, index) => withUnread(resolved.invalidRows[index] ?? [], row));
  const allInvalid = [...invalid, ...invalidRows.flat()];
  const isStatusChanged = JSON.stringify(status) !== JSON.stringify(startStatus);

  return {
    offered,
    chosen,
    /** The sheet whose entries are shown. */
    current: chosen.find((sheet) => sheet === visited) ?? chosen[0],
    setCurrent,
    /** Those of the chosen sheets. */
    fields,
    entries,
    info,
    setInfo,
    /** The document's date, or today while that is empty. */
    day,
    status,
    setStatus,
    isStatusChanged,
    keepsFile,
    setKeepsFile,
    /** Nothing is marked as wrong before the first try to send the form. */
    showsInvalid,
    showInvalid: () => setShowsInvalid(true),
    isTouched: entries.isTouched || isTitleTyped || info.number !== start.number,
    /** Something was changed, chosen or sent. */
    isInUse: entries.isTouched || info !== start || isStatusChanged || keepsFile || showsInvalid,
    hasProblems: allInvalid.length > 0,
    /** The ids that are missing or wrong, by the values of their line. */
    invalid: new Map<FieldValues, string[]>([
      [values, invalid],
      ...extraRows.map((row, index) => [row, invalidRows[index]!] as const),
    ]),
    steps: chosen.map((sheet) =>
      stepOf(offered.find(({ name }) => name === sheet)!, fields, values, allInvalid),
    ),
    request: {
      id: template.id,
      title: info.title.trim() || documentBaseTitle(template, chosen),
      number: info.number,
      documentDate: day,
      values,
      extraRows,
      ...(hasSeveralSheets(template) && chosen.length > 0 && { sheets: chosen }),
    },
    /** The title follows the choice until the user has changed it. */
    choose(sheets: string[]): void {
      if (hasDefaultTitle) setInfo({ ...info, title: titleFor(sheets, day) });
      setChoice(sheets);
    },
  };
}

/** A text that a field for days has marked. The document would take it for some day all the same, such as 5/13/2027. */
function unreadDays(fields: readonly TemplateField[], values: FieldValues): string[] {
  const isUnread = ({ id, type, time }: TemplateField) =>
    type === 'dateTime' &&
    Boolean(values[id]) &&
    !parseMoment(values[id]!) &&
    !isYearAlone(values[id]!, time);
  return fields.filter(isUnread).map(({ id }) => id);
}

function statusOf(document: DocumentRecord | null): StatusChoice {
  if (document?.customStatusId) return { customStatusId: document.customStatusId };
  return { status: document?.status ?? DOCUMENT_STATUSES[0] };
}
