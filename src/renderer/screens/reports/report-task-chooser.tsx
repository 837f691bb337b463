/*
 * Lets the user tick the pieces of work to export, from the offered items or from a search. Typed
 * text is trimmed and debounced, then queried, and what is found takes the place of the offered
 * items. The selection belongs to the parent: each change calls `onChange` with a new array, which
 * has to come back as `chosen` before the boxes change. Just the typed text and the paging are
 * kept here.
 */
import { useState } from 'react';
import type { ReportWorkItem } from '../../../shared/records/reports';
import { ipcClient } from '../../client/ipc-client';
import { useDebounced } from '../../client/use-debounced';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { PlainButton } from '../../ui/button';
import { ColorDot } from '../../ui/color-dot';
import { ErrorBanner } from '../../ui/error-banner';
import { SEARCH_DELAY_MS, SearchInput } from '../../ui/search-input';
import { LoadMoreButton, useShowMore } from '../shared/load-more';
import { taskStateText } from './report-format';

const texts = uiTexts.report.export;

/** Each gets a sheet, and a workbook may have sixty. */
const MAX_EXPORT_TASKS = 50;
const TASK_CHOOSER_QUERY_LIMIT = 50;
const TASK_CHOOSER_SHOWN = 30;

/** Only the work of a report knows whether it is overdue; what a search finds does not. */
export type ChosenTask = Pick<ReportWorkItem, 'id' | 'title' | 'code' | 'workspaceColor' | 'statusName'> & {
  isOverdue?: boolean;
};

interface ReportTaskChooserProps {
  /** Offered until something is searched for. */
  items: readonly ChosenTask[];
  workspaceId: string | undefined;
  /** In the order in which they will be exported. */
  chosen: readonly ChosenTask[];
  onChange(chosen: readonly ChosenTask[]): void;
}

/**
 * Without a search text the answer is `null`, not an empty array, so that the caller can tell
 * "nothing asked" from "nothing found".
 */
async function searchWork(search: string, workspaceId: string | undefined): Promise<ChosenTask[] | null> {
  if (!search) return null;
  const filter = { search, equalFirst: true, parentId: null, workspaceId, limit: TASK_CHOOSER_QUERY_LIMIT };
  return (await ipcClient.tasks.list({ ...filter, sort: 'updated' })).items;
}

const idsOf = (tasks: readonly ChosenTask[]) => new Set(tasks.map(({ id }) => id));

export function ReportTaskChooser({ items, workspaceId, chosen, onChange }: ReportTaskChooserProps) {
  const [typed, setTyped] = useState('');
  const search = useDebounced(typed.trim(), SEARCH_DELAY_MS);
  // The key holds both inputs of the search, the text and the workspace, so an answer belongs to
  // one pair of them.
  const found = useQuery(() => searchWork(search, workspaceId), `${search}:${workspaceId}`);
  // The offered items stay listed while there is no data yet. An empty result is still an array
  // and therefore truthy, so a search that finds nothing does not fall back to them.
  const candidates = (search && found.data) || items;

  const [chosenIds, candidateIds] = [idsOf(chosen), idsOf(candidates)];
  // What "choose all" appends, in listed order, cut at the limit: with 45 chosen and 10 left here,
  // the first 5 get in.
  const unchosen = candidates.filter(({ id }) => !chosenIds.has(id));
  // Chosen tasks that the candidates lack go first, so that they can still be unticked during a
  // search. Leaving out those present in both keeps the React keys unique: A and B chosen with
  // candidates B and C give A, B, C.
  const listed = [...chosen.filter(({ id }) => !candidateIds.has(id)), ...candidates];
  const { shown, hasMore, more } = useShowMore(listed, TASK_CHOOSER_SHOWN);
  const isFull = chosen.length >= MAX_EXPORT_TASKS;

  // Compares ids because a search brings new objects for tasks already chosen. A new choice goes
  // to the end, as the order of `chosen` is the order of export.
  const toggle = (task: ChosenTask) =>
    onChange(chosenIds.has(task.id) ? chosen.filter(({ id }) => id !== task.id) : [...chosen, task]);

  return (
    <div className="task-chooser">
      <SearchInput label={texts.searchTask} value={typed} onChange={setTyped} />
      {found.error && <ErrorBanner error={found.error} onRetry={found.reload} />}
      <div className="task-chooser__bar">
        <p role="status" className={isFull ? 'report-warning' : 'small muted'}>
          {isFull ? texts.full(MAX_EXPORT_TASKS) : texts.chosen(chosen.length)}
        </p>
        <PlainButton
          className="link-button"
          disabled={isFull || unchosen.length === 0}
          onClick={() => onChange([...chosen, ...unchosen].slice(0, MAX_EXPORT_TASKS))}
        >
          {texts.chooseAll}
        </PlainButton>
        <PlainButton className="link-button" disabled={chosen.length === 0} onClick={() => onChange([])}>
          {texts.chooseNone}
        </PlainButton>
      </div>
      <div className="task-chooser__list">
        <ul aria-label={texts.tasks}>
          {shown.map((task) => (
            <TaskChoice
              key={task.id}
              task={task}
              isChosen={chosenIds.has(task.id)}
              isFull={isFull}
              onToggle={toggle}
            />
          ))}
        </ul>
        {listed.length === 0 && <p className="task-chooser__empty muted">{texts.noTask}</p>}
        {hasMore && <LoadMoreButton onMore={more} />}
      </div>
    </div>
  );
}

interface TaskChoiceProps {
  task: ChosenTask;
  isChosen: boolean;
  isFull: boolean;
  onToggle(task: ChosenTask): void;
}

/**
 * At the limit just the unticked boxes are locked; a ticked one can still be cleared to make room.
 */
function TaskChoice({ task, isChosen, isFull, onToggle }: TaskChoiceProps) {
  return (
    <li>
      <label className="task-chooser__row">
        <input
          type="checkbox"
          checked={isChosen}
          disabled={isFull && !isChosen}
          onChange={() => onToggle(task)}
        />
        <ColorDot color={task.workspaceColor} />
        <span className="one-line" title={task.title}>
          {task.code && <span className="muted">{`${task.code} · `}</span>}
          {task.title}
        </span>
        <span className="task-chooser__state one-line small muted">{taskStateText(task)}</span>
      </label>
    </li>
  );
}
