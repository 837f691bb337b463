/*
 * Draws the two long lists of a period report: the work, grouped by workspace with its steps
 * underneath, and the documents as one flat table. Both get their items from props, pass them
 * through `useShowMore` for paging, and wrap the result in `ListSection`, which handles empty and
 * truncated lists. The state kept here is small: how far each list is paged and whether a row's
 * steps are unfolded. Export is handed up through a callback, while opening a task goes straight
 * to the UI store.
 */
import { memo, type ReactNode, useState } from 'react';
import type { PeriodReport, ReportStep, ReportWorkItem } from '../../../shared/records/reports';
import '../../ui/controls.css';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { ColorDot } from '../../ui/color-dot';
import { IconButton } from '../../ui/icon-button';
import { Section } from '../../ui/section';
import { documentStatusLabel } from '../documents/document-status';
import { formatPercent } from '../shared/amounts';
import { LoadMoreButton, useShowMore } from '../shared/load-more';
import { ProgressBar } from '../shared/progress-bar';
import { dayText, groupByWorkspace, isDone, taskDateTexts, taskStateText, workedText } from './report-format';

const texts = uiTexts.report;

const WORK_TABLE_PAGE = 8;
const WORK_ROW_STEPS = 4;
/**
 * These names serve as keys into `texts.columns`, as class suffixes of the header cells and, by
 * their number, as the width of the row that holds the button for more steps. The body cells are
 * written out by hand in `ReportWorkRow` and `WorkCells`, so a change of order here has to be made
 * there too.
 */
const WORK_COLUMNS = ['task', 'status', 'times', 'progress', 'worked', 'notes'] as const;

const REPORT_DOCUMENTS_SHOWN = 40;
/**
 * Each name is also a field of the document, read as `document[name]`. They come last among the
 * columns below because the rows draw their date cells last.
 */
const REPORT_DOCUMENT_DATES = ['documentDate', 'submittedOn', 'completedOn'] as const;
const REPORT_DOCUMENT_COLUMNS = ['title', 'number', 'type', 'status', ...REPORT_DOCUMENT_DATES] as const;

interface ListSectionProps {
  title: string;
  /**
   * Nothing but the length and the flag is read from it, so the work and the documents both fit.
   */
  list: { items: readonly unknown[]; isTruncated: boolean };
  emptyText: string;
  children: ReactNode;
}

/** One of the report's lists, which may be empty or cut short. */
function ListSection({ title, list: { items, isTruncated }, emptyText, children }: ListSectionProps) {
  // The note counts the items that the report holds, not those that paging has drawn so far.
  return (
    <Section title={title}>
      {isTruncated && <p className="report-note report-warning">{texts.truncated(items.length)}</p>}
      {items.length > 0 ? children : <p className="muted">{emptyText}</p>}
    </Section>
  );
}

/** Keep it the same from one drawing to the next, and rows that didn't change are not drawn again. */
type OnExport = (task: ReportWorkItem) => void;

export function ReportWorkTable({ work, onExport }: { work: PeriodReport['work']; onExport: OnExport }) {
  // Paging counts pieces of work across all workspaces and comes before the grouping. A workspace
  // can therefore be drawn in part, or be missing until more is loaded.
  const { shown, hasMore, more } = useShowMore(work.items, WORK_TABLE_PAGE);
  // Counts in the full list rather than in `shown`, so that a heading gives the workspace's whole
  // number even while some of its rows wait behind the button.
  const countOf = (id: string) => work.items.filter(({ workspaceId }) => workspaceId === id).length;
  return (
    <ListSection title={texts.sheets.work} list={work} emptyText={texts.noWork}>
      <div className="report-work">
        {groupByWorkspace(shown).map(({ id, name, color, items }) => (
          <section key={id} aria-label={name}>
            <h3>
              <ColorDot color={color} />
              <span className="one-line">{name}</span>
              <span className="report-work__count">{texts.workCount(countOf(id))}</span>
            </h3>
            <table className="report-table">
              <thead>
                <tr>
                  {WORK_COLUMNS.map((name) => (
                    <th key={name} scope="col" className={`report-work__${name}`}>
                      {texts.columns[name]}
                    </th>
                  ))}
                  <th scope="col" className="report-work__export">
                    <span className="visually-hidden">{texts.export.one}</span>
                  </th>
                </tr>
              </thead>
              {items.map((task) => (
                <ReportWorkRow key={task.id} task={task} onExport={onExport} />
              ))}
            </table>
          </section>
        ))}
        {hasMore && <LoadMoreButton onMore={more} />}
      </div>
    </ListSection>
  );
}

/**
 * Each piece of work is a table body of its own, holding its row, its steps and the button that
 * unfolds them. The unfolded state lives in the row, so opening one leaves the others alone.
 */
const ReportWorkRow = memo(function ReportWorkRow({
  task,
  onExport,
}: {
  task: ReportWorkItem;
  onExport: OnExport;
}) {
  const [isExpanded, setIsExpanded] = useState(false);
  const { id, title, code, subtasks, progress } = task;
  // Seven steps give 3, while four or fewer give zero or less and no button. It does not depend on
  // `isExpanded`, so the button stays to fold the steps up again.
  const hidden = subtasks.length - WORK_ROW_STEPS;
  return (
    <tbody>
      <tr>
        <td>
          <button
            type="button"
            className="report-work__title"
            onClick={() => useUiStore.getState().openTask(id)}
          >
            {title}
          </button>
          {code && <p className="small muted">{code}</p>}
        </td>
        <td data-tone={task.isOverdue ? 'bad' : undefined}>{taskStateText(task)}</td>
        <WorkCells item={task} progress={<ProgressCell value={progress} />} />
        <td className="report-work__export">
          <IconButton icon="download" label={texts.export.oneOf(title)} onClick={() => onExport(task)} />
        </td>
      </tr>
      {(isExpanded ? subtasks : subtasks.slice(0, WORK_ROW_STEPS)).map((step) => (
        <tr key={step.id} className="report-work__step">
          <td>{`↳ ${step.title}`}</td>
          <td>{step.statusName}</td>
          <WorkCells item={step} progress={isDone(step) && formatPercent(1)} />
          <td className="report-work__export" />
        </tr>
      ))}
      {hidden > 0 && (
        <tr className="report-work__step">
          <td colSpan={WORK_COLUMNS.length + 1}>
            <button
              type="button"
              className="link-button"
              aria-expanded={isExpanded}
              onClick={() => setIsExpanded(!isExpanded)}
            >
              {isExpanded ? texts.fewerSteps : texts.moreSteps(hidden)}
            </button>
          </td>
        </tr>
      )}
    </tbody>
  );
});

/** The cells that work and its steps have alike. */
function WorkCells({ item, progress }: { item: ReportStep; progress: ReactNode }) {
  // Fills the columns from times to notes, in the order of `WORK_COLUMNS`. Progress comes in
  // ready-made because work has a share to draw while a step is merely done or not; for an open
  // step it is `false`, which React draws as nothing.
  return (
    <>
      <td>
        <TaskTimesList item={item} />
      </td>
      <td className="report-work__progress">{progress}</td>
      <td className="report-work__worked">{workedText(item.focusMs)}</td>
      <td className="report-work__notes">{item.notes && <CollapsibleNotes text={item.notes} />}</td>
    </>
  );
}

/**
 * Each date has its line only if `taskDateTexts` gives a text for it, so an item without dates
 * leaves the list empty.
 */
function TaskTimesList({ item }: { item: ReportStep }) {
  const { start, due, done } = taskDateTexts(item);
  return (
    <ul className="report-times">
      {start && <li>{texts.times.start(start)}</li>}
      {due && <li>{texts.times.due(due)}</li>}
      {done && <li className="report-times__done">{texts.times.done(done)}</li>}
    </ul>
  );
}

/**
 * `null` means that there is no progress to tell and draws a dash, which keeps it apart from 0, an
 * empty bar. A share of 0.456 becomes 46 percent.
 */
function ProgressCell({ value }: { value: number | null }) {
  return value === null ? (
    <span className="muted">-</span>
  ) : (
    <ProgressBar percent={Math.round(value * 100)} />
  );
}

/**
 * The whole text is the summary itself, so opening the element reveals no further content; it just
 * changes the open state, which styles can react to.
 */
function CollapsibleNotes({ text }: { text: string }) {
  return (
    <details className="report-notes">
      <summary>{text}</summary>
    </details>
  );
}

/**
 * Header and date cells run over the same list of date names, which keeps them aligned. A document
 * without a type gets the text for untyped ones.
 */
export function ReportDocumentsTable({ documents }: Pick<PeriodReport, 'documents'>) {
  const { shown, hasMore, more } = useShowMore(documents.items, REPORT_DOCUMENTS_SHOWN);
  return (
    <ListSection title={texts.sheets.documents} list={documents} emptyText={texts.noDocuments}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and holds nothing that keys could reach */}
      <div className="report-documents" tabIndex={0}>
        <table className="report-table" aria-label={texts.sheets.documents}>
          <thead>
            <tr>
              {REPORT_DOCUMENT_COLUMNS.map((name) => (
                <th key={name} scope="col">
                  {uiTexts.document.listColumns[name]}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {shown.map((document) => (
              <tr key={document.id}>
                <td className="report-documents__title">{document.title}</td>
                <td>{document.number}</td>
                <td>{document.typeName ?? uiTexts.document.untyped}</td>
                <td>{documentStatusLabel(document)}</td>
                {REPORT_DOCUMENT_DATES.map((name) => (
                  <td key={name}>{dayText(document[name])}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
        {hasMore && <LoadMoreButton onMore={more} />}
      </div>
    </ListSection>
  );
}
