/*
 * Turns a table of rows into documents of one template, one for each row that is filled in and
 * right. The chosen sheet and the date decide the columns and how a row is checked; that check,
 * together with the run states kept by row key, decides which rows are still to make, which are
 * wrong and which are done. A start first marks what is wrong, then runs the right rows and
 * reports the outcome. Another sheet or a loaded workbook replaces the rows, so what the last run
 * left is cleared with them.
 */
import { toDateKey } from '@qor/core/dates';
import { readySheets } from '@qor/core/field-checks';
import { sourceContext } from '@qor/core/source-context';
import { isAsked, type TemplateField } from '@qor/core/template-fields';
import { resolveDocument } from '@qor/core/template-values';
import { useMemo, useRef, useState } from 'react';
import type { TemplateDetails } from '../../../../shared/records/templates';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { useKeptState } from '../../../client/use-kept-state';
import { uiTexts } from '../../../texts/ui-texts';
import { Button, ButtonLink } from '../../../ui/button';
import { DateInput } from '../../../ui/date-input';
import { Field } from '../../../ui/field';
import { Icon } from '../../../ui/icon';
import { Select } from '../../../ui/inputs';
import { ExportFilesDialog } from '../../documents/archive/archive-transfer';
import { focusFirstInvalid } from '../field-input';
import { FollowingSheets } from '../generation/sheet-choice';
import { documentBaseTitle, fieldsOn, hasSeveralSheets } from '../generation/sheets';
import { UnsentWorkGuard } from '../unsent-work';
import { BatchGrid, focusRow } from './batch-grid';
import {
  type BatchColumn,
  type BatchRow,
  batchColumns,
  batchTitle,
  cellText,
  EXACT_TYPES,
  isBlankBatchRow,
  isUnread,
  MAX_BATCH_ROWS,
  newBatchRow,
  rowsFromTable,
  startingRows,
} from './batch-rows';
import { type BatchResult, useBatchGeneration } from './use-batch-generation';

const texts = uiTexts.template.batch;

/** So soon after a click, another one on the button was meant for what it said before. */
const SECOND_CLICK_MS = 1000;

export function BatchGenerateForm({ template }: { template: TemplateDetails }) {
  // Read without subscribing, so a change in the store does not redraw the form on this account.
  const { showToast, dismissFound } = useUiStore.getState();
  const sheets = useMemo(
    () => readySheets(template.fields, template.sheetSettings),
    [template.fields, template.sheetSettings],
  );
  const [chosenSheet, setSheet] = useKeptState('sheet', () => sheets[0]);
  // The kept name may be of a sheet that is no longer ready; the first ready one is used then. At
  // least one has to be ready, which the exclamation mark takes for granted.
  const sheet = sheets.find((name) => name === chosenSheet) ?? sheets[0]!;
  const [documentDate, setDocumentDate] = useKeptState('date', () => toDateKey(new Date()));
  const { fields, columns, requestOf, checkRow } = useBatchSheet(template, sheet, documentDate);

  const lists = fields.filter(({ isRepeated }) => isRepeated);
  // No row can ever be complete.
  const needed = lists.filter((field) => field.isRequired && isAsked(field)).map(({ label }) => label);
  const listsNote = needed.length > 0 ? texts.needsLists(needed.join(', ')) : texts.noLists;

  const [rows, setRows] = useKeptState('rows', startingRows);
  const [showsInvalid, setShowsInvalid] = useState(false);
  const [result, setResult] = useKeptState<BatchResult | null>('result', () => null);
  const { states, progress, run, stop, reset } = useBatchGeneration();
  const isRunning = progress !== null;
  // Minus infinity lets the very first click pass, as the time since then is infinite. It is a ref
  // because nothing drawn depends on it.
  const pressed = useRef({ at: Number.NEGATIVE_INFINITY, wasRunning: false });
  // A failed row is still to make, so the next start tries it again.
  const isToMake = (row: BatchRow) => !checkRow(row).isBlank && states[row.key]?.kind !== 'done';
  const toMake = rows.filter(isToMake);
  // Of 10 filled rows with 2 done and 3 wrong, 8 are to make, 5 are ready and 3 are wrong.
  const ready = toMake.filter((row) => checkRow(row).invalid.length === 0);
  const wrong = toMake.length - ready.length;
  // In the order of the table, not in that in which the documents were finished.
  const made = rows.flatMap(({ key }) => {
    const state = states[key];
    return state?.kind === 'done' ? [state.documentId] : [];
  });
  /** What became of the last list that was loaded or pasted. */
  const [listNote, setListNote] = useKeptState('list', () => '');

  // Run states go by row key and the result counts documents of the old rows, so both are cleared
  // along with them. The sheet choice calls this with blank rows and no note, the workbook load
  // with a note of its own.
  function startOver(newRows: BatchRow[], note = ''): void {
    setRows(newRows);
    setListNote(note);
    setShowsInvalid(false);
    reset();
    setResult(null);
  }

  /** Makes the rows that are right once it has shown what is wrong with the others. */
  async function start(): Promise<void> {
    // With 5 ready and 2 wrong rows the first click only marks the 2; the second makes the 5 and
    // points at the 2 again. With none ready, a click can do no more than show what is wrong.
    const isToShow = wrong > 0 && (!showsInvalid || ready.length === 0);
    setShowsInvalid(true);
    if (!isToShow) {
      // The number is the row's place in the whole table, as the grid shows it: if only rows 1 and
      // 3 are ready, they get 1 and 3, not 1 and 2. All ready rows go along so that a title can
      // avoid what repeats among them.
      const items = ready.map((row) => ({
        key: row.key,
        input: requestOf(row, rows.indexOf(row) + 1, ready),
      }));
      const made = await run(items);
      setResult(made);
      dismissFound();
      if (made.found) showToast({ text: finishedText(made), found: made.found });
    }
    // Reached after a run as well as after a click that only marked rows. The count is that of the
    // click; cells are disabled during a run, so it still holds.
    if (wrong === 0) return;
    showToast({ text: needed.length > 0 ? listsNote : texts.wrongRows(wrong), tone: 'danger' });
    focusFirstInvalid();
  }

  // One button starts and stops. After a start at 0 ms it says stop, and a click at 300 ms is
  // ignored, while one at 1200 ms stops the run. The same wait holds once a stopped run has turned
  // the button back. Ignored clicks do not prolong the wait. The button itself drops the second
  // click of a double click by its detail, which is 0 for the keyboard.
  function startOrStop(): void {
    const { at, wasRunning } = pressed.current;
    const now = performance.now();
    if (wasRunning !== isRunning && now - at < SECOND_CLICK_MS) return;
    pressed.current = { at: now, wasRunning: isRunning };
    if (isRunning) stop();
    else start();
  }

  return (
    <>
      <header>
        <h2 className="one-line">{texts.heading(template.name)}</h2>
        <p className="muted">{texts.intro}</p>
      </header>
      <div className="batch-tools">
        {hasSeveralSheets(template) && (
          <Field label={uiTexts.template.sheet}>
            <Select
              value={sheet}
              disabled={isRunning}
              onChange={({ target }) => {
                // Another sheet brings columns of its own, so the cells filled for the former one
                // are dropped.
                setSheet(target.value);
                startOver(startingRows());
              }}
            >
              {sheets.map((name) => (
                <option key={name} value={name}>
                  {name}
                </option>
              ))}
            </Select>
          </Field>
        )}
        <Field label={uiTexts.template.documentDate}>
          <DateInput
            required
            kind="document"
            value={documentDate || null}
            disabled={isRunning}
            onChange={(day) => setDocumentDate(day ?? '')}
            onUnread={() => setDocumentDate('')}
          />
        </Field>
        <WorkbookButtons name={template.name} columns={columns} isRunning={isRunning} onLoad={startOver} />
      </div>
      <FollowingSheets template={template} chosen={[sheet]} disabled={isRunning} />
      {lists.length > 0 && <p className="muted small">{listsNote}</p>}
      <p role="status" className="batch-note small">
        {listNote}
      </p>
      <BatchGrid
        columns={columns}
        rows={rows}
        setRows={setRows}
        states={states}
        invalidOf={(row) => (showsInvalid ? checkRow(row).invalid : undefined)}
        isRunning={isRunning}
        onPaste={setListNote}
      />
      <footer className="batch-footer">
        <Button
          variant="secondary"
          disabled={isRunning || rows.length >= MAX_BATCH_ROWS}
          onClick={() => {
            setRows([...rows, newBatchRow()]);
            // The old count is the index of the new row, as indexes start from 0: after 5 rows the
            // new one is at 5.
            focusRow(rows.length);
          }}
        >
          <Icon name="plus" />
          {texts.addRow}
        </Button>
        <p role="status" className="batch-footer__status figures">
          {progress ? texts.progress(progress.done, progress.total) : result && finishedText(result)}
        </p>
        <Button
          variant={isRunning ? 'danger' : 'primary'}
          disabled={!isRunning && (toMake.length === 0 || !documentDate)}
          onClick={({ detail }) => detail < 2 && startOrStop()}
        >
          {isRunning
            ? texts.stop
            : texts.start(showsInvalid && ready.length > 0 ? ready.length : toMake.length)}
        </Button>
        {!isRunning && made.length > 0 && <MadeDocuments ids={made} workspaceId={template.workspaceId} />}
      </footer>
      <UnsentWorkGuard hasUnsent={toMake.length > 0} onLeave={stop} />
    </>
  );
}

const finishedText = ({ ids, failed, left }: BatchResult) => texts.finished(ids.length, failed, left);

/** What the chosen sheet makes of a row. Rows never change in place, so each is checked once. */
function useBatchSheet(template: TemplateDetails, sheet: string, documentDate: string) {
  const { id, profile } = template;
  // Worked out in each render, but a string, so the memo below compares it by value.
  const base = documentBaseTitle(template, [sheet]);
  const isOneOfSeveral = hasSeveralSheets(template);
  // Every document that is made loads the template again, with another count of documents but the same fields.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the fields are all that it reads of the template
  const fields = useMemo<TemplateField[]>(
    () => fieldsOn(template, [sheet]),
    [template.fields, isOneOfSeveral, sheet],
  );
  const columns = useMemo(() => batchColumns(fields, profile), [fields, profile]);

  // Whatever a verdict depends on is listed below. Another sheet or date therefore makes a new
  // cache, and the rows are checked afresh.
  return useMemo(() => {
    // Title and number have no field, so they stay out of the values and go in properties of their
    // own. The row number and the other rows serve only the title.
    function requestOf(row: BatchRow, rowNumber: number, rows?: readonly BatchRow[]) {
      const values = columns.flatMap((column) => (column.field ? [[column.key, cellText(row, column)]] : []));
      return {
        id,
        title: batchTitle(row, columns, base, rowNumber, rows),
        number: row.number.trim(),
        documentDate,
        values: Object.fromEntries(values),
        ...(isOneOfSeveral && { sheets: [sheet] }),
      };
    }

    // A blank row is neither wrong nor to be made, so untouched rows hold up nothing. The fixed
    // row number 1 is enough here: a verdict is kept for the row object and must not depend on
    // where the row stands.
    function check(row: BatchRow): { isBlank: boolean; invalid: string[] } {
      if (isBlankBatchRow(row)) return { isBlank: true, invalid: [] };
      const request = requestOf(row, 1);
      // Days that were pasted or loaded are moments by now, unless nobody could know which ones are meant.
      const unread = columns
        .filter(({ key, field }) => isUnread(field, request.values[key]))
        .map(({ key }) => key);
      const { invalid } = resolveDocument(
        fields,
        request,
        sourceContext({ profile, ...request }, new Date()),
      );
      // A key may be in both lists. That does no harm, since the callers only ask whether the list
      // is empty or includes a key.
      return { isBlank: false, invalid: [...invalid, ...unread] };
    }

    // Typing replaces one row object and keeps the others, so in a table of 200 rows a keystroke
    // costs one check. Being weak, the map lets go of rows that were replaced.
    const checked = new WeakMap<BatchRow, ReturnType<typeof check>>();
    function checkRow(row: BatchRow) {
      const known = checked.get(row) ?? check(row);
      checked.set(row, known);
      return known;
    }

    return { fields, columns, requestOf, checkRow };
  }, [id, profile, base, isOneOfSeveral, sheet, documentDate, fields, columns]);
}

interface WorkbookButtonsProps {
  /** Of the template. */
  name: string;
  columns: readonly BatchColumn[];
  isRunning: boolean;
  /**
   * Gets at least one row; a list without any ends in a toast and leaves the table as it is.
   */
  onLoad(rows: BatchRow[], note: string): void;
}

/** An empty table goes out as a workbook, and comes back filled. */
function WorkbookButtons({ name, columns, isRunning, onLoad }: WorkbookButtonsProps) {
  const run = useAction();
  const showToast = useUiStore((state) => state.showToast);

  async function load(): Promise<void> {
    const read = await ipcClient.tables.read();
    if (read.canceled) return;
    const list = rowsFromTable(read.sheets, columns);
    // Null means that no headings were recognised, an empty list that no row could be taken.
    if (!list || list.rows.length === 0) return showToast({ text: texts.noColumns, tone: 'danger' });
    onLoad(list.rows, list.note);
  }

  async function saveSample(): Promise<void> {
    // The headers are the very ones of the columns that a filled workbook is matched with later.
    // Columns without a field count as text.
    const typed = columns.map(({ header, field }) => ({
      header,
      isTyped: !EXACT_TYPES.includes(field?.type ?? 'text'),
    }));
    const blocks = [{ columns: typed, rows: [] }];
    const { canceled } = await ipcClient.tables.save({
      title: `${texts.sample} ${name}`,
      sheets: [{ name: texts.sample, blocks }],
    });
    if (!canceled) showToast({ text: texts.sampleSaved });
  }

  return (
    <>
      <Button
        variant="secondary"
        disabled={isRunning}
        // A double click would open two dialogs, and the second list would replace one that is already at work.
        onClick={({ detail }) => detail < 2 && run(load)}
      >
        <Icon name="upload" />
        {texts.load}
      </Button>
      <Button variant="ghost" onClick={() => run(saveSample)}>
        <Icon name="download" />
        {texts.saveSample}
      </Button>
    </>
  );
}

/**
 * The dialog is mounted only while it is asked for, so each opening starts with a new one.
 */
function MadeDocuments({ ids, workspaceId }: { ids: string[]; workspaceId: string }) {
  const [isAsking, setIsAsking] = useState(false);
  return (
    <>
      <Button variant="secondary" onClick={() => setIsAsking(true)}>
        {uiTexts.document.exportFiles}
      </Button>
      <ButtonLink variant="ghost" to={`/w/${workspaceId}/documents`}>
        {uiTexts.document.openArchive}
      </ButtonLink>
      {isAsking && <ExportFilesDialog ids={ids} onClose={() => setIsAsking(false)} />}
    </>
  );
}
