import { PERIOD_UNITS, type PeriodUnit } from '@qor/core/periods';
import { uiTexts } from '../../texts/ui-texts';

type PeriodChoice = readonly [unit: PeriodUnit, label: string];

/** What a period picker offers where a screen can also show everything. */
export const ALL_PERIOD_CHOICES: readonly PeriodChoice[] = PERIOD_UNITS.map((unit) => [
  unit,
  uiTexts.period.units[unit],
]);

/** What a period picker offers elsewhere. */
export const PERIOD_CHOICES = ALL_PERIOD_CHOICES.filter(([unit]) => unit !== 'all');
