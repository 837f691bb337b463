import type { DateRange } from '@qor/core/dates';
import { type PeriodUnit, periodBounds, type ReportPeriodUnit } from '@qor/core/periods';
import { useMemo } from 'react';
import { stepPeriod } from '../../client/periods';
import { useKeptState } from '../../client/use-kept-state';
import { useToday } from '../../client/use-now';

type AnyPeriodUnit = PeriodUnit | ReportPeriodUnit;

/** The period that a screen shows. */
export interface PeriodState<Unit extends AnyPeriodUnit = PeriodUnit> {
  unit: Unit;
  /** The selected day stays. */
  setUnit(unit: Unit): void;
  today: string;
  /** The selected day, which the period holds. */
  day: string;
  /** Null for a unit without bounds of its own. */
  bounds: DateRange | null;
  select(day: string): void;
  selectToday(): void;
  /** Moves by `count` periods. */
  shift(count: number): void;
  isFuture: boolean;
  isPast: boolean;
}

/**
 * Lives as long as the screen that keeps it: every screen opens at the current period. `name` tells two apart that
 * are on screen together.
 */
export function usePeriod<Unit extends AnyPeriodUnit = PeriodUnit>(
  initialUnit: NoInfer<Unit> = 'month' as Unit,
  name = 'period',
): PeriodState<Unit> {
  const today = useToday();
  const [unit, setUnit] = useKeptState<Unit>(`${name} unit`, () => initialUnit);
  // Nothing stands for today, so that a window left open over midnight follows the new day.
  const [selected, setSelected] = useKeptState<string | null>(`${name} day`, () => null);

  return useMemo(() => {
    const day = selected ?? today;
    const bounds = periodBounds(unit, day);
    const select = (next: string) => setSelected(next === today ? null : next);
    return {
      unit,
      setUnit,
      today,
      day,
      bounds,
      select,
      selectToday: () => setSelected(null),
      shift: (count) => select(stepPeriod(unit, day, count, today)),
      isFuture: bounds !== null && bounds.from > today,
      isPast: bounds !== null && bounds.to < today,
    };
  }, [unit, setUnit, selected, setSelected, today]);
}
