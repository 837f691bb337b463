import { CALENDAR_MODES, CALENDAR_STATES } from '@qor/core/calendar';
import './calendar-toolbar.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Icon } from '../../../ui/icon';
import { SegmentedControl } from '../../../ui/segmented-control';
import { ClassifyFilterPopover } from './classify-filter-popover';
import { StateFilterChip } from './state-filter-chip';
import type { MonthCalendar } from './use-month-calendar';

const MODES = CALENDAR_MODES.map((mode) => [mode, uiTexts.calendar.modes[mode]] as const);

interface CalendarToolbarProps {
  view: MonthCalendar['view'];
  showWorkspace: boolean;
}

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
