/*
 * Draws the list of bindings in the designer: a panel that turns the chosen cell into a binding,
 * and a row that edits one. Neither keeps a binding itself: the field comes in through props, and
 * each change goes out as a partial patch for the caller to merge. The control for a binding's
 * detail follows from `detailKind` of its source. A newly picked source gets its starting detail
 * from `defaultReportDetail`, so source and detail change together.
 */
import type { ReportField } from '@qor/core/report-files';
import {
  detailKind,
  isTaskSource,
  LIST_BULLETS,
  MAX_DETAIL,
  REPORT_VALUES,
  type ReportSource,
  TASK_SOURCES,
  WORK_VALUES,
} from '@qor/core/report-sources';
import { useEffect, useRef } from 'react';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { entryOf } from '../../texts/entry-of';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Checkbox } from '../../ui/checkbox';
import { classes } from '../../ui/classes';
import { IconButton } from '../../ui/icon-button';
import { Select, TextInput } from '../../ui/inputs';
import { SegmentedControl } from '../../ui/segmented-control';
import { PlaceInput } from '../session/place-input';

/** A binding ties a cell of the user's workbook to a figure of the report, its source. */

const texts = uiTexts.report.file;

/**
 * Built once when the module loads, as the list depends on no props, and shared by the picker and
 * the select of each row.
 */
const SOURCE_OPTIONS = (
  [
    [texts.taskGroup, TASK_SOURCES],
    [texts.workGroup, WORK_VALUES],
    [texts.reportGroup, REPORT_VALUES],
  ] as const
).map(([label, sources]) => (
  <optgroup key={label} label={label}>
    {(Object.keys(sources) as ReportSource[]).map((source) => (
      <option key={source} value={source}>
        {texts.sources[source]}
      </option>
    ))}
  </optgroup>
));

/** A template may be filled from any workspace, so it knows classifications by their names alone. */
export function useClassificationNames(): string[] {
  const workspaces = useAppState((state) => state.workspaces);
  const ids = workspaces.filter(({ isArchived }) => !isArchived).map(({ id }) => id);
  // The joined ids are the key of the query, so archiving or adding a workspace gives another key.
  const { data = [] } = useQuery(async () => {
    const details = await Promise.all(ids.map((id) => ipcClient.workspaces.details({ id })));
    // Two workspaces may use the same name: with A, B in one and B, C in the other, the set leaves
    // A, B, C in the order first met.
    return [...new Set(details.flatMap(({ classifications }) => classifications.map(({ name }) => name)))];
  }, ids.join());
  return data;
}

/**
 * A classification starts with the first known name, or empty while `names` has none. Text starts
 * with the key pattern. The rest start empty, which the bullet control shows as "+".
 */
export function defaultReportDetail(source: ReportSource, names: readonly string[]): string {
  const kind = detailKind(source);
  if (kind === 'classification') return names[0] ?? '';
  return kind === 'text' ? texts.keyPattern : '';
}

interface ChosenCellPanelProps {
  cell: string;
  text: string;
  /**
   * With null the button that offers a suggestion isn't drawn.
   */
  suggestion: ReportSource | null;
  onAdd(source: ReportSource): void;
}

export function ChosenCellPanel({ cell, text, suggestion, onAdd }: ChosenCellPanelProps) {
  const panel = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list may have been scrolled since the last cell
  useEffect(() => void panel.current!.scrollIntoView({ block: 'nearest' }), [cell]);
  return (
    <section ref={panel} className="report-box report-box--active" aria-label={texts.chosen(cell)}>
      <h3>{texts.chosen(cell)}</h3>
      {text && <p className="muted small one-line">{texts.hasText(text)}</p>}
      <ReportSourcePicker label={texts.sourceFor(cell)} onPick={onAdd} />
      {suggestion && (
        <Button variant="secondary" onClick={() => onAdd(suggestion)}>
          <span className="one-line">{texts.suggested(texts.sources[suggestion])}</span>
        </Button>
      )}
    </section>
  );
}

/**
 * The value stays empty whatever is picked, so the select falls back to its label and the same
 * source can be picked again for the next cell.
 */
function ReportSourcePicker({ label, onPick }: { label: string; onPick(source: ReportSource): void }) {
  return (
    <Select aria-label={label} value="" onChange={({ target }) => onPick(target.value as ReportSource)}>
      <option value="">{label}</option>
      {SOURCE_OPTIONS}
    </Select>
  );
}

interface ReportFieldDetailProps {
  field: ReportField;
  classNames: readonly string[];
  onChange(patch: Partial<ReportField>): void;
}

interface ReportFieldRowProps extends ReportFieldDetailProps {
  /**
   * Looked up among the texts for problems; one without an entry there is shown as it stands.
   */
  problem: string | undefined;
  isActive: boolean;
  onRemove(): void;
  onFocus(): void;
}

/**
 * `detail` gathers the remaining props, which are just what `ReportFieldDetail` takes, and is
 * handed on whole.
 */
export function ReportFieldRow({ problem, isActive, onRemove, onFocus, ...detail }: ReportFieldRowProps) {
  const { field, classNames, onChange } = detail;
  const row = useRef<HTMLLIElement>(null);
  // Depends on `isActive` alone, so typing in a row that is already active neither scrolls it nor
  // moves the focus.
  useEffect(() => {
    if (!isActive) return;
    // Scrolling between the press and the release of a button would lose the click.
    if (!row.current!.contains(document.activeElement)) row.current!.scrollIntoView({ block: 'nearest' });
    // The panel that made the binding has gone, and the focus with it.
    if (document.activeElement === document.body) row.current!.querySelector('select')!.focus();
  }, [isActive]);
  // Both go in one patch, since a detail left from the former source, say a classification's name,
  // would mean nothing to a source that expects a bullet.
  const changeSource = (source: ReportSource) =>
    onChange({ source, detail: defaultReportDetail(source, classNames) });

  // A press brings the focus before the click. While the row is `:active` the focus is therefore
  // ignored and the click activates the row; focus that comes by keyboard activates it at once.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys bring the focus
    <li
      ref={row}
      className={classes('report-box', isActive && 'report-box--active')}
      // The panel above may go when a row is shown, and what is pressed would move away before its click.
      onFocus={() => row.current!.matches(':active') || onFocus()}
      onClick={onFocus}
    >
      <div className="report-binding">
        <PlaceInput
          aria-label={texts.cell}
          aria-invalid={problem !== undefined}
          value={field.cell}
          onChange={(cell) => onChange({ cell })}
        />
        <Select
          aria-label={texts.source}
          value={field.source}
          onChange={({ target }) => changeSource(target.value as ReportSource)}
        >
          {SOURCE_OPTIONS}
        </Select>
        <IconButton icon="trash" label={texts.removeCell(field.cell)} onClick={onRemove} />
      </div>
      <ReportFieldDetail {...detail} />
      {!isTaskSource(field.source) && (
        <Checkbox
          label={texts.keepsText}
          checked={field.keepsText}
          onChange={({ target }) => onChange({ keepsText: target.checked })}
        />
      )}
      {problem && (
        <p className="report-binding__problem">{entryOf(uiTexts.template.problems, problem) ?? problem}</p>
      )}
    </li>
  );
}

function ReportFieldDetail({ field: { source, detail }, classNames, onChange }: ReportFieldDetailProps) {
  const setDetail = (next: string) => onChange({ detail: next });
  // Shared by the text inputs and the select. The event is typed by the one property that is read,
  // so the same handler fits both elements.
  const control = {
    value: detail,
    onChange: ({ target }: { target: { value: string } }) => setDetail(target.value),
  };
  switch (detailKind(source)) {
    case 'bullet':
      return (
        <div className="report-row">
          <span className="muted small">{texts.bullet}</span>
          <SegmentedControl
            label={texts.bullet}
            items={LIST_BULLETS.map((bullet) => [bullet, bullet])}
            value={detail || '+'}
            onChange={setDetail}
          />
        </div>
      );
    case 'text':
      return (
        <>
          <TextInput
            aria-label={texts.textLabel}
            placeholder={texts.keyPattern}
            maxLength={MAX_DETAIL}
            {...control}
          />
          <fieldset className="report-row report-binding__names" aria-label={texts.textNames}>
            {[...new Set([...texts.names, ...classNames])].map((name) => {
              const token = `{${name}}`;
              // `maxLength` limits typing only, not a value set by code, so a button is disabled
              // once its token no longer fits. The token goes to the end of the text, wherever the
              // caret is.
              const isFull = detail.length + token.length > MAX_DETAIL;
              return (
                <button key={name} type="button" disabled={isFull} onClick={() => setDetail(detail + token)}>
                  {token}
                </button>
              );
            })}
          </fieldset>
        </>
      );
    case 'classification':
      // The typed text doesn't count: with it as an option, the first letter would swap the input for a select.
      if (classNames.length === 0) {
        const label = texts.classification;
        return <TextInput aria-label={label} placeholder={label} maxLength={MAX_DETAIL} {...control} />;
      }
      // The stored detail joins the options, so a name that no workspace has now still shows:
      // names A and B with detail C give A, B, C. An empty detail is filtered out, and the
      // placeholder option stands for it.
      return (
        <Select aria-label={texts.classification} {...control}>
          {detail === '' && <option value="">{texts.classification}</option>}
          {[...new Set([...classNames, detail])].filter(Boolean).map((name) => (
            <option key={name} value={name}>
              {name}
            </option>
          ))}
        </Select>
      );
    default:
      // The other kinds of source take no detail, so the row shows nothing here.
      return null;
  }
}
