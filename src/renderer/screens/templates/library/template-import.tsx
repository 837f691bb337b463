/*
 * Brings template files into a workspace, whether they are picked in a dialog or dropped on the
 * window. Both ways go through the same start function, which counts the running imports and
 * decides how to tell the outcome. A single success gives a toast and opens the new template; a
 * failure, or more than one file, is reported in a dialog. Results gather in shared state until
 * that dialog is closed.
 */
import { useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { errorText } from '../../../client/app-error';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { useLatest } from '../../../client/use-latest';
import { entryOf } from '../../../texts/entry-of';
import { uiTexts } from '../../../texts/ui-texts';
import { Button, ButtonLink } from '../../../ui/button';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import { Modal } from '../../../ui/modal';
import { type ImportResult, importDropped } from './dropped-files';

const texts = uiTexts.template.importing;

interface TemplateDropZoneProps {
  workspaceId: string;
  /** The path of the library. */
  base: string;
  isLarge: boolean;
  /** The screen was opened in order to choose files. */
  startsChoosing: boolean;
  onStarted(): void;
}

/** Takes files that are chosen, or dropped anywhere on the window. */
export function TemplateDropZone({
  workspaceId,
  base,
  isLarge,
  startsChoosing,
  onStarted,
}: TemplateDropZoneProps) {
  const { isBusy, results, clear, choose, drop } = useTemplateImport(workspaceId, base);
  const isLit = useWindowDrop(drop);

  const hasStarted = useRef(false);
  // This runs after every render, and the ref makes it act just when startsChoosing turns from
  // false to true. Over renders with true, true, false, true it starts twice, at the first and at
  // the last.
  useEffect(() => {
    const isAsked = startsChoosing && !hasStarted.current;
    // The screen may stay open, and be asked again.
    hasStarted.current = startsChoosing;
    if (!isAsked) return;
    // The owner is told before the choice begins, not after it, so its request can be taken back
    // while the user is still choosing.
    onStarted();
    void choose();
  });

  return (
    <>
      <div className={classes('drop-zone', isLarge && 'drop-zone--large', isLit && 'drop-zone--lit')}>
        <Icon name="upload" size={isLarge ? 40 : 26} />
        <div className="drop-zone__text">
          <strong>{isLit ? texts.dropNow : texts.drop}</strong>
          <p className="muted small">{texts.dropHint}</p>
        </div>
        <Button variant={isLarge ? 'primary' : 'secondary'} disabled={isBusy} onClick={choose}>
          <Icon name="plus" />
          {isBusy ? texts.busy : texts.choose}
        </Button>
      </div>
      {results.length > 0 && <ImportResultsDialog results={results} base={base} onClose={clear} />}
    </>
  );
}

function useTemplateImport(workspaceId: string, base: string) {
  const run = useAction();
  const navigate = useNavigate();
  const showToast = useUiStore((state) => state.showToast);
  // Files may be dropped while others are still being read.
  const [running, setRunning] = useState(0);
  const [results, setResults] = useState<ImportResult[]>([]);

  // Runs one import from start to outcome. The work is passed as a function so that the count goes
  // up before anything is read or sent.
  async function start(work: () => Promise<{ results: ImportResult[] } | { canceled: true }>): Promise<void> {
    // The updater form matters because imports can overlap: two of them take the count from 0 to
    // 2, and isBusy holds until both have ended.
    setRunning((count) => count + 1);
    const answer = await run(work);
    setRunning((count) => count - 1);
    // No answer, or a canceled choice, leaves the screen as it was.
    if (!answer || !('results' in answer)) return;
    // Reading two entries is enough to tell a single file from several.
    const [only, second] = answer.results;
    // Results are appended, so imports that overlap end up in one dialog. Two successes and one
    // failure, for example, all go there, and none of them opens a template by itself.
    if (!only || only.error || second) return setResults((before) => [...before, ...answer.results]);
    showToast({ text: only.fieldCount > 0 ? texts.oneWithFields(only.fieldCount) : texts.one });
    if (only.leavesMarks) showToast({ text: texts.leavesMarks });
    await navigate(`${base}/${only.id}`);
  }

  return {
    isBusy: running > 0,
    results,
    // The dialog is shown while there are results, so emptying the list is what closes it.
    clear: () => setResults([]),
    choose: () => start(() => ipcClient.templates.importFiles({ workspaceId })),
    drop: (files: File[]) => start(() => importDropped(workspaceId, files)),
  };
}

/** Answers whether files are being dragged over the window. */
function useWindowDrop(onDrop: (files: File[]) => void): boolean {
  const [isOver, setIsOver] = useState(false);
  // The callback is a new function on each render. Through the ref the listeners stay attached and
  // still call the newest one.
  const latest = useLatest(onDrop);
  useEffect(() => {
    // During a drag the browser reveals the kinds of data but not yet the files, so the kinds are
    // what can be checked. Dragged text is left to its usual handling.
    const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files') === true;
    // Read from the store at the time of the event, because the listeners outlive the render that
    // attached them.
    const isCovered = () => useUiStore.getState().openModals.length > 0;

    function over(event: DragEvent): void {
      if (!carriesFiles(event)) return;
      event.preventDefault();
      // The shell refuses every file that no screen asks for, and a refused file is never dropped.
      event.dataTransfer!.dropEffect = isCovered() ? 'none' : 'copy';
      // Set on every dragover, so the zone also goes dark if a modal opens in the middle of a
      // drag.
      setIsOver(!isCovered());
    }

    function drop(event: DragEvent): void {
      if (!carriesFiles(event)) return;
      // The default is stopped even when a modal covers the screen, since a browser would
      // otherwise open the dropped file in place of the page.
      event.preventDefault();
      setIsOver(false);
      if (!isCovered()) latest.current([...event.dataTransfer!.files]);
    }

    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener('dragover', over, { signal });
    // The event also fires when the pointer passes from one element to another. It has left the
    // window when there is no related target, and the light goes out just then.
    window.addEventListener('dragleave', ({ relatedTarget }) => relatedTarget || setIsOver(false), {
      signal,
    });
    window.addEventListener('drop', drop, { signal });
    // One abort removes all three listeners.
    return () => listening.abort();
  }, [latest]);
  return isOver;
}

interface ImportResultsDialogProps {
  results: readonly ImportResult[];
  base: string;
  onClose(): void;
}

function ImportResultsDialog({ results, base, onClose }: ImportResultsDialogProps) {
  // What has no error counts as a success, so the two counts add up to the number of results.
  const failed = results.filter(({ error }) => error).length;
  return (
    <Modal title={texts.report} width={820} onClose={onClose}>
      <div className="template-dialog">
        <p className="import-counts">
          <span className="import-outcome">{texts.succeededCount(results.length - failed)}</span>
          {failed > 0 && (
            <span className="import-outcome import-outcome--failed">{texts.failedCount(failed)}</span>
          )}
        </p>
        <table className="import-results">
          <thead>
            <tr>
              <th>{texts.file}</th>
              <th>{texts.result}</th>
              <th>{texts.detail}</th>
              <td />
            </tr>
          </thead>
          <tbody>
            {results.map((result, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two files may have one name, and the rows never move
              <ImportResultRow key={index} result={result} base={base} />
            ))}
          </tbody>
        </table>
        <p className="muted small">{texts.untypedNote}</p>
        <Button variant="secondary" onClick={onClose}>
          {uiTexts.common.close}
        </Button>
      </div>
    </Modal>
  );
}

/**
 * The import's own wording comes first, and a code without an entry there falls back to the
 * general error text.
 */
function importReasonText(code: NonNullable<ImportResult['error']>): string {
  return entryOf(texts.reasons, code) ?? errorText(code);
}

/**
 * The error decides the shape of the row. A failed file has no template to open, so its reason
 * spans the detail and the button columns.
 */
function ImportResultRow({ result, base }: { result: ImportResult; base: string }) {
  return (
    <tr>
      <td className="import-results__file">{result.fileName}</td>
      <td>
        <span className={classes('import-outcome', result.error && 'import-outcome--failed')}>
          <Icon name={result.error ? 'close' : 'check'} />
          {result.error ? texts.failed : texts.succeeded}
        </span>
      </td>
      {result.error ? (
        <td colSpan={2}>{importReasonText(result.error)}</td>
      ) : (
        <>
          <td>
            {result.fieldCount > 0 ? texts.withFields(result.fieldCount) : texts.withoutFields}
            {result.leavesMarks && ` ${texts.leavesMarks}`}
            {result.missingFonts.length > 0 && (
              <p className="import-results__fonts">
                {uiTexts.pages.missingFonts(result.missingFonts.join(', '))}
              </p>
            )}
          </td>
          <td>
            <ButtonLink variant="secondary" to={`${base}/${result.id}`}>
              {uiTexts.template.design}
            </ButtonLink>
          </td>
        </>
      )}
    </tr>
  );
}
