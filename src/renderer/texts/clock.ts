/**
 * Names the parts of a time field after its label, so several fields stay distinguishable.
 */
export const clock = {
  hour: (label: string) => `${label}: giờ`,
  minute: (label: string) => `${label}: phút`,
  second: (label: string) => `${label}: giây`,
  now: 'Bây giờ',
  today: 'Hôm nay',
};
