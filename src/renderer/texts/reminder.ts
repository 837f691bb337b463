/**
 * Wording for reminders. Each option pairs minutes before the due time with its label: 1440 is 24
 * × 60, one day.
 */
export const reminder = {
  options: [
    [0, 'Đúng giờ đến hạn'],
    [10, 'Trước 10 phút'],
    [60, 'Trước 1 giờ'],
    [1440, 'Trước 1 ngày'],
    [10080, 'Trước 1 tuần'],
  ] as const,
  add: 'Thêm lời nhắc',
  needDue: 'Đặt hạn để thêm lời nhắc.',
  noTime: 'Không đặt giờ thì tính từ 09:00.',
  minutesBefore: (minutes: number) => `Trước ${minutes} phút`,
  fired: 'đã nhắc',
};
