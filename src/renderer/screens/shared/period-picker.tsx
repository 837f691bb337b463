import { PERIOD_UNITS, type PeriodUnit, type ReportPeriodUnit } from '@qor/core/periods';
import { periodLabel } from '../../texts/period-label';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { IconButton } from '../../ui/icon-button';
import { SegmentedControl } from '../../ui/segmented-control';
import type { PeriodState } from './use-period';
import './pickers.css';

type PeriodChoice = readonly [unit: PeriodUnit, label: string];

/** What a period picker offers where a screen can also show everything. */
const ALL_PERIOD_CHOICES: readonly PeriodChoice[] = PERIOD_UNITS.map((unit) => [
  unit,
  uiTexts.period.units[unit],
]);

/** What a period picker offers elsewhere. */
const PERIOD_CHOICES = ALL_PERIOD_CHOICES.filter(([unit]) => unit !== 'all');

type AnyPeriod = PeriodState<PeriodUnit | ReportPeriodUnit>;

interface PeriodPickerProps {
  period: AnyPeriod;
  /** Offers day, month, year and everything. */
  allowAll?: boolean;
  /** What it offers otherwise. */
  units?: readonly (readonly [unit: AnyPeriod['unit'], label: string])[];
}

/** Chooses the period that a screen shows, and moves through the periods before and after it. */
export function PeriodPicker({ period, allowAll = false, units = PERIOD_CHOICES }: PeriodPickerProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a row of its parent
    <div role="group" aria-label={uiTexts.period.title} className="period-picker">
      <SegmentedControl
        label={uiTexts.period.unit}
        items={allowAll ? ALL_PERIOD_CHOICES : units}
        value={period.unit}
        onChange={period.setUnit}
      />
      {period.bounds && <PeriodSteps period={period} />}
    </div>
  );
}

function PeriodSteps({ period }: { period: AnyPeriod }) {
  const { day, isPast, isFuture, shift, selectToday } = period;
  const unit = period.unit as keyof typeof uiTexts.period.previous;
  return (
    <>
      <div className="period-picker__steps">
        <IconButton icon="left" label={uiTexts.period.previous[unit]} onClick={() => shift(-1)} />
        <span className={`period-picker__label period-picker__label--${unit}`} aria-live="polite">
          {periodLabel(unit, day)}
        </span>
        <IconButton icon="right" label={uiTexts.period.next[unit]} onClick={() => shift(1)} />
      </div>
      {(isPast || isFuture) && (
        <Button variant="secondary" onClick={selectToday}>
          {uiTexts.period.current[unit]}
        </Button>
      )}
    </>
  );
}
