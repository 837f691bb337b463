/*
 * Puts the controls above the month calendar: the mode switch, a chip for each state, a panel of
 * further filters and a notice about work that is not shown. All of them read from the one view
 * object and call its functions to change it, so filter choices are not kept here. The only local
 * state concerns the panel: whether it is open and to which side it opens. Filters are stored as
 * lists of hidden values, so controls show the opposite of what the lists contain.
 */
import { CALENDAR_MODES, CALENDAR_STATES, type CalendarState } from '@qor/core/calendar';
import { progressColorVar } from '@qor/core/colors';
import { type CSSProperties, useState } from 'react';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { classes } from '../../../ui/classes';
import { ColorDot } from '../../../ui/color-dot';
import { Icon } from '../../../ui/icon';
import { SegmentedControl } from '../../../ui/segmented-control';
import { usePopover } from '../../../ui/use-popover';
import type { FilterItem } from './calendar-filters';
import type { MonthCalendar } from './use-month-calendar';
import './calendar.css';

interface StateFilterChipProps {
  state: CalendarState;
  count: number;
  isShown: boolean;
  onToggle(): void;
}

/**
 * Pressed means that the state is shown, and the tooltip names what a click would do next.
 */
function StateFilterChip({ state, count, isShown, onToggle }: StateFilterChipProps) {
  return (
    <button
      type="button"
      className="state-chip"
      style={{ '--state': progressColorVar(state) } as CSSProperties}
      aria-pressed={isShown}
      title={isShown ? uiTexts.calendar.hideState : uiTexts.calendar.showState}
      onClick={onToggle}
    >
      <span className="state-chip__dot" />
      <span className="state-chip__name">{uiTexts.task.states[state]}</span>
      <b>{count}</b>
    </button>
  );
}

interface FilterCheckboxGroupProps<Id> {
  title: string;
  items: readonly FilterItem<Id>[];
  /**
   * Ids listed here are unchecked; an empty list means everything is checked.
   */
  hidden: readonly Id[];
  /**
   * An id without an entry shows 0, as happens for a priority that no task of the month has.
   */
  counts: ReadonlyMap<Id, number>;
  onToggle(id: Id): void;
}

/** What is checked is shown. */
function FilterCheckboxGroup<Id extends string | number>({
  title,
  items,
  hidden,
  counts,
  onToggle,
}: FilterCheckboxGroupProps<Id>) {
  // A month without any options would otherwise leave a title with nothing below it.
  if (items.length === 0) return null;
  return (
    <fieldset className="filter-group">
      <legend className="filter-group__title">{title}</legend>
      {items.map(({ id, name, color }) => (
        <label key={id} className="filter-group__item">
          <input type="checkbox" checked={!hidden.includes(id)} onChange={() => onToggle(id)} />
          {color && <ColorDot color={color} />}
          <span className="filter-group__name one-line" title={name}>
            {name}
          </span>
          <span className="filter-group__count">{counts.get(id) ?? 0}</span>
        </label>
      ))}
    </fieldset>
  );
}

/**
 * Used both to style the panel and to work out whether it fits, so the two can't drift apart.
 */
const FILTER_POPOVER_WIDTH = 288;

/** The highest first. */
const CALENDAR_PRIORITY_ORDER: readonly FilterItem<number>[] = uiTexts.task.priorities
  .map((name, id) => ({ id, name }))
  .reverse();

/**
 * The checkbox ids for priorities are positions in the text list, taken before it is reversed;
 * reversing first would attach the wrong id to each name.
 */
interface ClassifyFilterPopoverProps {
  view: MonthCalendar['view'];
  showWorkspace: boolean;
}

/**
 * The panel's three groups share one toggle function and differ in the kind they pass to it, which
 * must match the hidden list and the counts given to the same group.
 */
function ClassifyFilterPopover({ view, showWorkspace }: ClassifyFilterPopoverProps) {
  const { hidden, counts, workspaces, options, toggle } = view;
  const { isOpen, setIsOpen, ref, onKeyDown } = usePopover();
  const [opensRightward, setOpensRightward] = useState(false);
  // Marks the button while the panel has something unchecked. Hidden states and tasks hidden one
  // by one don't count, since they are not controlled from this panel.
  const isFiltering = [hidden.workspaces, hidden.priorities, hidden.options].some((list) => list.length > 0);

  // Measures on each click, before the panel is drawn, so the side is right from its first
  // appearance. It is not measured again while the panel stays open.
  function togglePanel(button: HTMLElement): void {
    // The toolbar has to stand inside a section element; without one this is null and the
    // measuring below throws.
    const card = button.closest('section')!;
    // Opens rightward if a panel ending at the button's right edge would stick out of the card on
    // the left. With that edge at 400 and the card starting at 150, 400 - 288 = 112 is less than
    // 150, so it does; with the edge at 500, 212 fits and it doesn't.
    setOpensRightward(
      button.getBoundingClientRect().right - FILTER_POPOVER_WIDTH < card.getBoundingClientRect().left,
    );
    setIsOpen(!isOpen);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens for the key that closes the panel
    <div ref={ref} className="classify-filter" onKeyDown={onKeyDown}>
      <Button
        variant="secondary"
        className={classes(isFiltering && 'classify-filter__toggle--on')}
        aria-expanded={isOpen}
        onClick={({ currentTarget }) => togglePanel(currentTarget)}
      >
        <Icon name="filter" />
        {uiTexts.calendar.classify}
      </Button>
      {isOpen && (
        <div
          className={classes('classify-filter__panel', opensRightward && 'classify-filter__panel--rightward')}
          style={{ width: FILTER_POPOVER_WIDTH }}
        >
          <p className="muted small">{uiTexts.calendar.classifyHint}</p>
          {showWorkspace && (
            <FilterCheckboxGroup
              title={uiTexts.calendar.byWorkspace}
              items={workspaces}
              hidden={hidden.workspaces}
              counts={counts.workspaces}
              onToggle={(id) => toggle('workspaces', id)}
            />
          )}
          <FilterCheckboxGroup
            title={uiTexts.calendar.byPriority}
            items={CALENDAR_PRIORITY_ORDER}
            hidden={hidden.priorities}
            counts={counts.priorities}
            onToggle={(priority) => toggle('priorities', priority)}
          />
          <FilterCheckboxGroup
            title={uiTexts.calendar.byOption}
            items={options}
            hidden={hidden.options}
            counts={counts.options}
            onToggle={(id) => toggle('options', id)}
          />
        </div>
      )}
    </div>
  );
}

/**
 * Pairs of value and label for the segmented control, built once as the texts are read when the
 * module loads.
 */
const MODES = CALENDAR_MODES.map((mode) => [mode, uiTexts.calendar.modes[mode]] as const);

interface CalendarToolbarProps {
  view: MonthCalendar['view'];
  showWorkspace: boolean;
}

/**
 * Chips come from the fixed list of states rather than from the counts, so a state without tasks
 * keeps its place and shows 0.
 */
export function CalendarToolbar({ view, showWorkspace }: CalendarToolbarProps) {
  const { mode, setMode, hidden, counts, toggle } = view;
  return (
    <>
      <div className="calendar-toolbar">
        <SegmentedControl label={uiTexts.calendar.mode} items={MODES} value={mode} onChange={setMode} />
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row of its parent */}
        <div role="group" aria-label={uiTexts.calendar.states} className="calendar-toolbar__states">
          {CALENDAR_STATES.map((state) => (
            <StateFilterChip
              key={state}
              state={state}
              count={counts.states.get(state) ?? 0}
              isShown={!hidden.states.includes(state)}
              onToggle={() => toggle('states', state)}
            />
          ))}
        </div>
        <ClassifyFilterPopover view={view} showWorkspace={showWorkspace} />
      </div>
      {view.notShown > 0 && <HiddenWorkNotice view={view} />}
    </>
  );
}

/**
 * Drawn only while something is left out. The button for tasks hidden one by one appears only if
 * there are such tasks, since filters alone may be the cause; the button that shows everything is
 * there in both cases.
 */
function HiddenWorkNotice({ view }: { view: MonthCalendar['view'] }) {
  const { notShown, hiddenTasks, showTasks, showAll } = view;
  return (
    <div className="calendar-toolbar__hidden">
      <Icon name="eye-off" />
      <span>{uiTexts.calendar.notShown(notShown)}</span>
      {hiddenTasks > 0 && (
        <Button variant="ghost" onClick={showTasks}>
          {uiTexts.calendar.showTasks(hiddenTasks)}
        </Button>
      )}
      <Button variant="ghost" onClick={showAll}>
        {uiTexts.calendar.showAll}
      </Button>
    </div>
  );
}
