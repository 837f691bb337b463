/**
 * Wording for choosing and stepping through periods. `previous`, `next` and `current` have no
 * entry for `all` or `custom`, so look those units up only in `units`.
 */
export const period = {
  title: 'Khoảng thời gian',
  unit: 'Xem theo',
  units: { day: 'Ngày', week: 'Tuần', month: 'Tháng', year: 'Năm', all: 'Tất cả', custom: 'Tùy chọn' },
  previous: { day: 'Lùi một ngày', week: 'Lùi một tuần', month: 'Lùi một tháng', year: 'Lùi một năm' },
  next: { day: 'Tới một ngày', week: 'Tới một tuần', month: 'Tới một tháng', year: 'Tới một năm' },
  current: { day: 'Về hôm nay', week: 'Về tuần này', month: 'Về tháng này', year: 'Về năm nay' },
  year: (year: string) => `Năm ${year}`,
};
