export const search = {
  placeholder: 'Tìm công việc và giấy tờ trong mọi không gian',
  empty: 'Không tìm thấy công việc hay giấy tờ nào.',
  tasks: 'Công việc',
  documents: 'Giấy tờ',
};
