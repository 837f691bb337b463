import { expect, it } from 'vitest';
import { isSectionTitle } from './section-titles';

it('tells what superiors ask about below the work from work that begins with the same words', () => {
  const sections = [
    'Những khó khăn trong tháng',
    'CÁC ĐỀ XUẤT CỦA TỔ',
    'II. Tồn tại, hạn chế',
    'Kiến nghị',
    'Kiến nghị với cấp trên',
    'Kế hoạch công tác tháng tới',
    'Công việc chưa hoàn thành, lý do',
    'Phần đánh giá của quản lý',
    'Đánh giá, xếp loại',
    'Số ngày nghỉ trong tháng',
  ];
  const work = [
    'Kiến nghị điện lực nâng công suất',
    'Kế hoạch tuyển dụng quý II',
    'Công tác tiếp công dân',
    'Công tác chuyển đổi số',
    'Đánh giá, xếp loại viên chức',
    'Hạn chế xe vào giờ tan trường',
    'Phần mềm kế toán: cài lại',
    'Việc cưới, việc tang',
    'Hướng dẫn nhập điểm',
    'Lập kế hoạch tháng tới',
  ];
  expect([...sections, ...work].filter(isSectionTitle)).toEqual(sections);
});
