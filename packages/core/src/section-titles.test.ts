/*
 * Checks which row titles isSectionTitle takes for a section that asks for something and which for
 * a piece of work. Each test joins the expected sections with the work, filters the joined list
 * and compares the outcome with the sections alone, so a title wrongly kept fails just like one
 * wrongly dropped. The first test passes true for a row with nothing but its title, the second
 * false.
 */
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
    'Hồ sơ còn tồn',
    'Kế toán trưởng',
  ];
  // Each begins with or contains general words but keeps some of its own: "Kế hoạch tuyển dụng quý
  // II" loses "Kế hoạch", "quý" and "II", and the letters of "tuyển dụng" remain.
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
    'Quản lý con dấu',
    'Đánh giá nhân viên',
    'Mua sắm vật tư',
  ];
  expect([...sections, ...work].filter((title) => isSectionTitle(title, true))).toEqual(sections);
});

it('takes a title for work where its row has a result, unless it says nothing but what is asked', () => {
  const sections = ['Tồn tại, hạn chế', 'Đề xuất, kiến nghị', 'Khó khăn của tổ', 'Kế hoạch tháng tới'];
  // General words alone are not enough here: "Kế hoạch tháng 3" leaves only a digit and stays
  // work, while "Kế hoạch tháng tới" leaves "tới", which asks.
  const work = [
    'Nguyên nhân cháy kho',
    'Kế hoạch tháng 3',
    'Công nợ tháng 1',
    'Hồ sơ đề nghị thanh toán đợt 2',
    'Xác nhận với khách hàng lịch giao hàng',
    'Tình hình thu học phí gửi Phòng',
    'Các lớp tập huấn sơ cứu',
    'Giám đốc duyệt dự toán',
  ];
  expect([...sections, ...work].filter((title) => isSectionTitle(title, false))).toEqual(sections);
});
