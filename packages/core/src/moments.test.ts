/*
 * Checks how a moment is read and shown: a table of texts for parseMoment, yes-or-no cases for
 * isMoment, and tables of settings for momentText and momentFormat. `time` lays each partial
 * change over DEFAULT_TIME, so a row names only what differs from a date with slashes.
 * momentFormat gets no moment, as its result depends on the setting alone.
 */
import { describe, expect, it } from 'vitest';
import { DEFAULT_TIME, isMoment, momentFormat, momentText, parseMoment, type TimeSetting } from './moments';

/**
 * The spread is shallow: `parts` replaces the default list whole, and an explicit `separator:
 * undefined` takes away the default 'space'.
 */
const time = (change: Partial<TimeSetting>): TimeSetting => ({ ...DEFAULT_TIME, ...change });
const CLOCK = time({ parts: ['hour', 'minute'] });
const BOTH = time({ parts: ['minute', 'hour', 'year', 'month', 'day'] });
const MOMENT = '2026-11-30T14:05:09';

describe('moments', () => {
  // 2026-02-30 has the right form and falls only at the calendar check; 2026-11-3014:05 matches
  // the pattern too, but with an empty joint between date and clock.
  it.each([
    ['2026-11-30', { date: '2026-11-30', clock: null }],
    ['T14:05', { date: null, clock: { hour: '14', minute: '05', second: '00' } }],
    [MOMENT, { date: '2026-11-30', clock: { hour: '14', minute: '05', second: '09' } }],
    ['', null],
    ['2026-02-30', null],
    ['24:00', null],
    ['14:5', null],
    ['2026-11-30 14:05', null],
    ['2026-11-3014:05', null],
    ['2026-11-30T', null],
    ['2026-11-30\n', null],
  ])('reads %j', (text, moment) => {
    expect(parseMoment(text)).toEqual(moment);
  });

  it('accepts a moment only when it holds what the setting writes', () => {
    expect(isMoment('14:05', DEFAULT_TIME)).toBe(false);
    expect(isMoment('2026-11-30', CLOCK)).toBe(false);
    expect(isMoment('2026-11-30', BOTH)).toBe(false);
    expect([DEFAULT_TIME, CLOCK, BOTH].every((setting) => isMoment(MOMENT, setting))).toBe(true);
  });

  // On the 12-hour clock 14 % 12 gives 2, padded to 02, while hours 0 and 12 both give 0 and are
  // shown as 12; SA or CH appears only with the hour.
  it.each<[string, Partial<TimeSetting>, string]>([
    [MOMENT, {}, '30/11/2026'],
    [
      MOMENT,
      { parts: ['weekday', 'day', 'month', 'year', 'hour', 'minute'], dateStyle: 'words' },
      'Thứ Hai, ngày 30 tháng 11 năm 2026, 14:05',
    ],
    [MOMENT, { parts: ['hour', 'minute'], clockStyle: '12' }, '02:05 CH'],
    ['00:30', { parts: ['hour', 'minute'], clockStyle: '12' }, '12:30 SA'],
    ['12:00', { parts: ['hour', 'minute'], clockStyle: '12' }, '12:00 CH'],
    ['12:00', { parts: ['minute', 'second'], clockStyle: '12' }, '00:00'],
    [MOMENT, { parts: ['hour', 'minute', 'second'], clockStyle: 'words' }, '14 giờ 05 phút 09 giây'],
    ['2026-01-05', { dateStyle: 'words' }, 'ngày 05 tháng 01 năm 2026'],
    ['2026-03-05', { dateStyle: 'words' }, 'ngày 05 tháng 3 năm 2026'],
    [MOMENT, { dateStyle: 'iso' }, '2026-11-30'],
    [MOMENT, { dateStyle: 'iso', parts: ['month', 'year'] }, '2026-11'],
    [MOMENT, { parts: BOTH.parts, order: 'timeFirst', separator: 'dash' }, '14:05 - 30/11/2026'],
    [MOMENT, { parts: BOTH.parts, order: 'timeFirst', separator: 'line' }, '14:05\n30/11/2026'],
    [MOMENT, { parts: BOTH.parts, separator: undefined }, '30/11/2026 14:05'],
    [MOMENT, { parts: ['weekday'] }, 'Thứ Hai'],
  ])('writes %s with %j', (text, change, expected) => {
    expect(momentText(text, time(change))).toBe(expected);
  });

  // A style or separator counts only where it is used: 'comma' gives null with both date and
  // clock, but changes nothing for a date alone.
  it.each<[Partial<TimeSetting>, string | null]>([
    [{}, 'dd/mm/yyyy'],
    [{ dateStyle: 'iso' }, 'yyyy-mm-dd'],
    [{ parts: BOTH.parts }, 'dd/mm/yyyy hh:mm'],
    [{ parts: BOTH.parts, order: 'timeFirst' }, 'hh:mm dd/mm/yyyy'],
    [{ parts: ['hour', 'minute', 'second'], dateStyle: 'words' }, 'hh:mm:ss'],
    [{ parts: ['minute', 'second'] }, null],
    [{ parts: ['weekday', 'day'] }, null],
    [{ dateStyle: 'words' }, null],
    [{ parts: BOTH.parts, separator: 'comma' }, null],
    [{ separator: 'comma' }, 'dd/mm/yyyy'],
    [{ parts: [] }, null],
  ])('gives %j the number format %j', (change, format) => {
    expect(momentFormat(time(change))).toBe(format);
  });
});
