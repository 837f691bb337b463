/*
 * Fills a test database with a generated year of work and documents, then compares each figure
 * that `checkFigures` yields with its recount.
 */
import { expect, it } from 'vitest';
import { addYearOfPapers } from '../bench/year-of-papers';
import { makeYearOfWork } from '../bench/year-of-work';
import { openTestDatabase } from '../src/main/database/test-database';
import { checkFigures } from './figures';

it('counts every figure of dashboard and reports as somebody would who counts by hand', () => {
  // Without a zone this is local time, so the day is June 17 wherever the test runs.
  const until = Date.parse('2026-06-17T15:20');
  const db = openTestDatabase();
  const year = makeYearOfWork(db, { tasks: 400, focusSessions: 150, until });
  addYearOfPapers(db, year, { documents: 150, until });
  for (const { name, shown, recounted } of checkFigures(db, until)) expect(shown, name).toEqual(recounted);
});
