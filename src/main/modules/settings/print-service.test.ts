/*
 * Checks the order, the limit and the repair of remembered printers against a real store in a test
 * database.
 */
import { DEFAULT_PRINT_OPTIONS } from '@qor/core/print-options';
import { expect, it } from 'vitest';
import { AppStateStore } from '../../database/app-state-store';
import { openTestDatabase } from '../../database/test-database';
import { PrintService } from './print-service';

it('remembers the last fifty printers, the last one used first', () => {
  const stateStore = new AppStateStore(openTestDatabase());
  const printing = new PrintService({ stateStore });
  expect(printing.remembered()).toEqual([]);
  const options = { ...DEFAULT_PRINT_OPTIONS, paper: 'A5' as const };
  // Saves 51 printers, P0 to P50, so P0 falls out and P1 is the oldest left. Using P1 again moves
  // it to the front without pushing another one out.
  for (let number = 0; number <= 50; number++) printing.remember(`P${number}`, options);
  printing.remember('P1', DEFAULT_PRINT_OPTIONS);
  const printers = printing.remembered();
  expect(printers).toHaveLength(50);
  expect(printers.slice(0, 2)).toEqual([
    { name: 'P1', options: DEFAULT_PRINT_OPTIONS },
    { name: 'P50', options },
  ]);

  // Null has no name and is dropped; the unknown paper falls back while the colour choice
  // survives.
  stateStore.set('print', { printers: [null, { name: '', options: { paper: 'gone', isColor: false } }] });
  expect(printing.remembered()).toEqual([
    { name: '', options: { ...DEFAULT_PRINT_OPTIONS, isColor: false } },
  ]);
});
