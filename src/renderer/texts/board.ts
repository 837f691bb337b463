/**
 * Holds the board's hints, including a way to change status without dragging.
 */
export const board = {
  moveHint: 'Kéo thả để đổi trạng thái, hoặc mở công việc và chọn trạng thái.',
  running: 'Kéo dài qua kỳ này',
  more: 'Cột có nhiều công việc hơn, hãy xem ở Danh sách.',
};
