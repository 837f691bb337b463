/*
 * Offers a button with a panel of checkboxes that filter the calendar by workspace, priority and
 * option. What is hidden and how often each value occurs come from the view, and each checkbox
 * reports back through its toggle function. The component itself keeps only whether the panel is
 * open and the side it opens to. Priority ids are positions in the text list, so they are assigned
 * before the list is reversed.
 */
import { useState } from 'react';
import './classify-filter-popover.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import { usePopover } from '../../../ui/use-popover';
import type { FilterItem } from './calendar-filters';
import { FilterCheckboxGroup } from './filter-checkbox-group';
import type { MonthCalendar } from './use-month-calendar';

/**
 * Serves the panel's style and the fitting test in togglePanel, which must use the same width.
 */
const PANEL_WIDTH = 288;

/** The highest first. */
const PRIORITIES: readonly FilterItem<number>[] = uiTexts.task.priorities
  .map((name, id) => ({ id, name }))
  .reverse();

interface ClassifyFilterPopoverProps {
  view: MonthCalendar['view'];
  /**
   * Drops the workspace group from the panel when false.
   */
  showWorkspace: boolean;
}

export function ClassifyFilterPopover({ view, showWorkspace }: ClassifyFilterPopoverProps) {
  const { hidden, counts, workspaces, options, toggle } = view;
  const { isOpen, setIsOpen, ref, onKeyDown } = usePopover();
  // Holds the side chosen at the last click, so the panel doesn't jump while it is open.
  const [opensRightward, setOpensRightward] = useState(false);
  // One non-empty list is enough to mark the button, so active filters can be noticed with the
  // panel closed.
  const isFiltering = [hidden.workspaces, hidden.priorities, hidden.options].some((list) => list.length > 0);

  function togglePanel(button: HTMLElement): void {
    // Relies on a section around the component; the measuring on the next line fails without it.
    const card = button.closest('section')!;
    // True if a panel reaching left from the button's right edge would cross the card's left edge.
    // An edge at 300 and a card at 20 give 12 < 20, so it opens rightward.
    setOpensRightward(button.getBoundingClientRect().right - PANEL_WIDTH < card.getBoundingClientRect().left);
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
          style={{ width: PANEL_WIDTH }}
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
            items={PRIORITIES}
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
