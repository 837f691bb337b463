/**
 * Wording for search; `more` takes the number of results left out, not the total.
 */
export const search = {
  placeholder: 'Tìm công việc và giấy tờ trong mọi không gian',
  empty: 'Không tìm thấy công việc hay giấy tờ nào.',
  more: (count: number) => `Còn ${count} kết quả khác. Hãy gõ thêm để tìm đúng hơn.`,
  tasks: 'Công việc',
  documents: 'Giấy tờ',
};
