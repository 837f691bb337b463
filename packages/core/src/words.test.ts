/*
 * Runs each amount through both writers, so that rounding, sign and the upper limit stay the same
 * in the two languages.
 */
import { expect, it } from 'vitest';
import { englishAmount, vietnameseAmount } from './words';

it.each([
  [0, 'Không đồng chẵn.', 'Zero dong'],
  [15, 'Mười lăm đồng chẵn.', 'Fifteen dong'],
  [21, 'Hai mươi mốt đồng chẵn.', 'Twenty one dong'],
  [105, 'Một trăm lẻ năm đồng chẵn.', 'One hundred and five dong'],
  [1005, 'Một nghìn, không trăm lẻ năm đồng chẵn.', 'One thousand five dong'],
  [
    745_200,
    'Bảy trăm bốn mươi lăm nghìn, hai trăm đồng chẵn.',
    'Seven hundred and forty five thousand two hundred dong',
  ],
  [1e9 + 5, 'Một tỷ, không trăm lẻ năm đồng chẵn.', 'One billion five dong'],
  [2.5e9, 'Hai tỷ, năm trăm triệu đồng chẵn.', 'Two billion five hundred million dong'],
  [12_014e9, 'Mười hai nghìn, không trăm mười bốn tỷ đồng chẵn.', 'Twelve trillion fourteen billion dong'],
  [-5, 'Âm năm đồng chẵn.', 'Minus five dong'],
  [-2.5, 'Âm ba đồng chẵn.', 'Minus three dong'],
  [-0.0000001, 'Không đồng chẵn.', 'Zero dong'],
  [1e15 - 0.5, null, null],
  [Number.NaN, null, null],
  [Number.NEGATIVE_INFINITY, null, null],
])('writes %d in words', (amount, vietnamese, english) => {
  expect(vietnameseAmount(amount)).toBe(vietnamese);
  expect(englishAmount(amount)).toBe(english);
});
