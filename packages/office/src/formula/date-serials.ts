import { DAY_MS } from '@qor/core/dates';

/**
 * Day 0 of a workbook's date system. The 1900 system begins two days early, so that serials from March 1900 on
 * agree with programs that count a 29 February 1900.
 */
function epochOf(uses1904: boolean): number {
  return uses1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30);
}

export function serialToDate(serial: number, uses1904 = false): Date {
  return new Date(epochOf(uses1904) + Math.round(serial * DAY_MS));
}

export function dateToSerial(date: Date, uses1904 = false): number {
  return (date.getTime() - epochOf(uses1904)) / DAY_MS;
}
