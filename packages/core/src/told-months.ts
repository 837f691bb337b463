import { type DateRange, monthOf } from './dates';

/**
 * How texts tell the month of a period: "THÁNG 11 NĂM 2026", "Kỳ báo cáo: 11/2026", "từ 01/11/2026". Other days are those of
 * laws and letters.
 */
const MONTH = [
  /(?<!ngày\s*\d{1,2}\s*)tháng\s*(\d{1,2})(?!\d)(?:\s*(?:[/.-]|năm)\s*(\d{4}))?/giu,
  /(?<!\p{L})(?:kỳ\D*|T)(\d{1,2})\s*[/.-]\s*(\d{4})/giu,
  /(?<!\p{L})(?:từ|đến)(?: hết)?(?: ngày)? \d{1,2}(?:\s*[/.-]\s*| tháng )(\d{1,2})(?!\d)(?:(?:\s*[/.-]\s*| năm )(\d{4}))?/giu,
];

/** Whether a text tells of a month in which a period has no day: "BÁO CÁO THÁNG 11" above the work of December. */
export function tellsOtherMonth(text: string, { from, to }: DateRange): boolean {
  const composed = text.normalize('NFC');
  return MONTH.flatMap((pattern) => [...composed.matchAll(pattern)]).some(([, month = '', year]) => {
    if (Number(month) < 1 || Number(month) > 12) return false;
    const years = year ? [year] : [from.slice(0, 4), to.slice(0, 4)];
    const keys = years.map((each) => `${each}-${month.padStart(2, '0')}`);
    return keys.every((key) => key < monthOf(from) || key > monthOf(to));
  });
}
