/*
 * Draws a button that shows or hides the tasks of one state, with their count. It keeps no state
 * of its own: isShown sets the pressed look and the tooltip, and the color goes to the stylesheet
 * as the variable --state.
 */
import type { CalendarState } from '@qor/core/calendar';
import { progressColorVar } from '@qor/core/colors';
import type { CSSProperties } from 'react';
import './state-filter-chip.css';
import { uiTexts } from '../../../texts/ui-texts';

interface StateFilterChipProps {
  state: CalendarState;
  count: number;
  isShown: boolean;
  onToggle(): void;
}

/**
 * The cast is needed because CSSProperties does not know custom properties.
 */
export function StateFilterChip({ state, count, isShown, onToggle }: StateFilterChipProps) {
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
