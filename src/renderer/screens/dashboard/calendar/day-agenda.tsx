/*
 * Lists the tasks of one day, either in a card that follows the planner's selected day or in a
 * dialog for a day given by the caller. Both hand the planner and a date to DayAgenda, which gets
 * the due, running and undated tasks from agendaOn. Due tasks stand open at the top, the other two
 * lists in groups that fold. Hiding a task goes back through the planner's view, so nothing here
 * keeps a copy of the tasks.
 */
import { progressColorVar } from '@qor/core/colors';
import { dueLabel, formatWeekdayDate } from '@qor/core/formats';
import { memo, type ReactNode, useMemo, useState } from 'react';
import type { CalendarRecord } from '../../../../shared/calendar-table';
import { subtaskPercent } from '../../../client/task-state';
import { useUiStore } from '../../../client/ui-state';
import { uiTexts } from '../../../texts/ui-texts';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import { IconButton } from '../../../ui/icon-button';
import { Modal } from '../../../ui/modal';
import { Section } from '../../../ui/section';
import { LoadMoreButton, useShowMore } from '../../shared/load-more';
import { ProgressBar } from '../../shared/progress-bar';
import { TaskDoneToggle } from '../../tasks/task-done-toggle';
import type { DashboardPlanner } from '../use-dashboard-planner';
import type { CalendarTask } from './calendar-tasks';
import './calendar.css';

/**
 * Under its own due day a row need not repeat the date, so it gets the dueHere text plus the time
 * if there is one: a dueTime of "14:30" is put after it with a space. Elsewhere the row carries
 * the label of dueLabel.
 */
function dueText(task: CalendarRecord, isDueDay: boolean): string {
  if (!task.dueDate) return uiTexts.calendar.noDue;
  if (!isDueDay) return uiTexts.calendar.due(dueLabel(task));
  return task.dueTime ? `${uiTexts.calendar.dueHere} ${task.dueTime}` : uiTexts.calendar.dueHere;
}

interface AgendaTaskRowProps {
  item: CalendarTask;
  /** The row stands under the day on which its task is due. */
  isDueDay: boolean;
  showWorkspace: boolean;
  onHide(taskId: string): void;
}

/**
 * The memo compares props one by one, so a row is skipped as long as its item and onHide stay the
 * same objects.
 */
const AgendaTaskRow = memo(function AgendaTaskRow({
  item: { task, state },
  isDueDay,
  showWorkspace,
  onHide,
}: AgendaTaskRowProps) {
  const openTask = useUiStore((store) => store.openTask);
  // Null leaves the bar out, while 0 still draws one, so the check below must compare with null
  // and not test for truth.
  const percent = subtaskPercent(task);
  const isOverdue = state === 'overdue';
  // Lateness takes the place of the status name. False or empty entries are filtered out before
  // joining, so a row without a workspace shows two facts and one separator.
  const facts = [
    isOverdue ? uiTexts.task.overdue : task.statusName,
    dueText(task, isDueDay),
    showWorkspace && task.workspaceName,
  ];
  return (
    <li className="agenda-row">
      <TaskDoneToggle task={task} />
      <button type="button" className="agenda-row__open" onClick={() => openTask(task.id)}>
        <span
          className={classes('agenda-row__title few-lines', state === 'done' && 'agenda-row__title--done')}
        >
          {task.title}
        </span>
        <span className={classes('agenda-row__facts', isOverdue && 'agenda-row__facts--overdue')}>
          <span className="agenda-row__dot" style={{ background: progressColorVar(state) }} />
          {facts.filter(Boolean).join(' · ')}
        </span>
        {percent !== null && <ProgressBar percent={percent} className="agenda-row__progress" />}
      </button>
      <IconButton
        icon="eye-off"
        label={uiTexts.calendar.hideTask(task.title)}
        onClick={() => onHide(task.id)}
      />
    </li>
  );
});

interface AgendaTaskListProps {
  items: readonly CalendarTask[];
  isDueDay?: boolean;
  showWorkspace: boolean;
  onHide(taskId: string): void;
}

/** The card has room for five rows, and hundreds of tasks may run through a day. */
const AGENDA_PAGE = 10;

/**
 * The rest props are spread, so each row receives showWorkspace and onHide themselves and its memo
 * never sees a wrapper object.
 */
function AgendaTaskList({ items, isDueDay = false, ...row }: AgendaTaskListProps) {
  const { shown, hasMore, more } = useShowMore(items, AGENDA_PAGE);
  return (
    <>
      <ul>
        {shown.map((item) => (
          <AgendaTaskRow key={item.task.id} item={item} isDueDay={isDueDay} {...row} />
        ))}
      </ul>
      {hasMore && <LoadMoreButton onMore={more} />}
    </>
  );
}

interface CollapsibleGroupProps {
  title: string;
  /** Holds until the user opens or closes the group. */
  isOpenAtFirst: boolean;
  children: ReactNode;
}

/**
 * A closed group mounts none of its children, so state kept inside them is lost on closing.
 */
function CollapsibleGroup({ title, isOpenAtFirst, children }: CollapsibleGroupProps) {
  // Null means the user has not chosen yet, and the group then keeps following isOpenAtFirst. When
  // the last due task of a day is hidden, an untouched group opens by itself, but one the user
  // closed holds false and stays closed. That needs ??, as || would pass over false too.
  const [choice, setChoice] = useState<boolean | null>(null);
  const isOpen = choice ?? isOpenAtFirst;
  return (
    <section>
      <h3>
        <button
          type="button"
          className="collapsible-group__toggle"
          aria-expanded={isOpen}
          onClick={() => setChoice(!isOpen)}
        >
          <Icon name={isOpen ? 'down' : 'right'} size={14} />
          {title}
        </button>
      </h3>
      {isOpen && children}
    </section>
  );
}

interface DayAgendaProps {
  planner: DashboardPlanner;
  date: string;
  showWorkspace: boolean;
  className?: string;
}

/** What is due on a day, and what else is going on. */
function DayAgenda({ planner, date, showWorkspace, className }: DayAgendaProps) {
  const { agendaOn, tasks } = planner;
  // This stands before the early return because React needs the same hooks in every render. So
  // agendaOn is also called while no tasks are loaded.
  const { due, running, undated } = useMemo(() => agendaOn(date), [agendaOn, date]);
  // Without data the three lists say nothing about the day, and the text for an empty day would be
  // wrong.
  if (!tasks.data) return null;
  // Only due tasks count here. With none due and three running, the text for an empty day stays
  // away and the running group starts open.
  const isFree = due.length === 0;
  const list = { showWorkspace, onHide: planner.view.hideTask };

  return (
    <div className={classes('day-agenda', className)}>
      {isFree && running.length === 0 && undated.length === 0 && (
        <p className="muted">{uiTexts.calendar.dayEmpty}</p>
      )}
      {!isFree && (
        <section>
          <h3 className="day-agenda__title">{uiTexts.calendar.dueGroup(due.length)}</h3>
          <AgendaTaskList items={due} isDueDay {...list} />
        </section>
      )}
      {running.length > 0 && (
        <CollapsibleGroup title={uiTexts.calendar.runningGroup(running.length)} isOpenAtFirst={isFree}>
          <AgendaTaskList items={running} {...list} />
        </CollapsibleGroup>
      )}
      {undated.length > 0 && (
        <CollapsibleGroup title={uiTexts.calendar.undatedGroup(undated.length)} isOpenAtFirst={isFree}>
          <AgendaTaskList items={undated} {...list} />
        </CollapsibleGroup>
      )}
    </div>
  );
}

/**
 * The new task dialog starts with this day as its due date.
 */
function AddToDayButton({ date }: { date: string }) {
  const openDialog = useUiStore((state) => state.openDialog);
  return (
    <IconButton
      icon="plus"
      label={uiTexts.calendar.addToDay}
      onClick={() => openDialog('newTask', { dueDate: date })}
    />
  );
}

interface DayAgendaCardProps {
  planner: DashboardPlanner;
  showWorkspace: boolean;
}

export function DayAgendaCard({ planner, showWorkspace }: DayAgendaCardProps) {
  // The selected day is also the key of DayAgenda below, so React builds a new one for each day,
  // and groups opened on one day do not stay open on the next.
  const { selected, today } = planner;
  const day = formatWeekdayDate(selected);
  return (
    <Section
      title={selected === today ? uiTexts.calendar.todayTitle(day) : day}
      actions={<AddToDayButton date={selected} />}
    >
      <DayAgenda
        key={selected}
        planner={planner}
        date={selected}
        showWorkspace={showWorkspace}
        className="day-agenda-card__list"
      />
    </Section>
  );
}

interface DayAgendaDialogProps {
  date: string;
  planner: DashboardPlanner;
  showWorkspace: boolean;
  onClose(): void;
}

/**
 * The date comes from the caller and not from the planner's selection, so the dialog can show
 * another day than the card.
 */
export function DayAgendaDialog({ date, planner, showWorkspace, onClose }: DayAgendaDialogProps) {
  return (
    <Modal title={formatWeekdayDate(date)} placement="top" width={520} onClose={onClose}>
      <DayAgenda planner={planner} date={date} showWorkspace={showWorkspace} />
    </Modal>
  );
}
