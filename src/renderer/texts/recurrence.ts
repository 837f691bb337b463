/**
 * Wording for repeating tasks. `weekdays` starts at Sunday (`CN`), so index 0 matches
 * `Date.getDay()`.
 */
export const recurrence = {
  none: 'Không lặp',
  daily: 'Hằng ngày',
  weekly: 'Hằng tuần',
  monthly: 'Hằng tháng',
  yearly: 'Hằng năm',
  every: 'Mỗi',
  units: { daily: 'ngày', weekly: 'tuần', monthly: 'tháng', yearly: 'năm' },
  until: 'Đến ngày',
  needDue: 'Đặt hạn để dùng lặp lại.',
  weekdays: ['CN', 'T2', 'T3', 'T4', 'T5', 'T6', 'T7'],
};
