/**
 * Wording for leaving a form early; `unsent` covers input that would be lost.
 */
export const leave = {
  title: 'Chưa lưu thay đổi',
  body: 'Mẫu này có thay đổi chưa lưu. Bạn muốn làm gì?',
  unsent: 'Những gì bạn vừa nhập sẽ mất nếu rời khỏi trang này.',
  stay: 'Ở lại',
  discard: 'Không lưu',
  save: 'Lưu',
};
