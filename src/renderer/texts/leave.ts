export const leave = {
  title: 'Chưa lưu thay đổi',
  body: 'Mẫu này có thay đổi chưa lưu. Bạn muốn làm gì?',
  stay: 'Ở lại',
  discard: 'Không lưu',
  save: 'Lưu',
};
