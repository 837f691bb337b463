import { expect, it } from 'vitest';
import { DEFAULT_TIME } from './moments';
import { insertionRange } from './placement';
import { newField, type TemplateField } from './template-fields';

const WORDS = { type: 'dateTime', time: { ...DEFAULT_TIME, dateStyle: 'words' } } as const;

it.each<[Partial<TemplateField>, string, string]>([
  [{ placement: 'after' }, 'Họ tên:', 'Họ tên: An'],
  [{ placement: 'after' }, 'Họ tên: ', 'Họ tên: An'],
  [{ placement: 'after' }, '', 'An'],
  [{ placement: 'colon' }, 'Số: 12', 'Số: An'],
  [{ placement: 'colon' }, 'Số:12: 13', 'Số: An'],
  [{ placement: 'colon' }, 'Số 12', 'An'],
  [{ placement: 'placeholder', token: 'họ tên' }, 'Gửi {{họ tên}}.', 'Gửi An.'],
  [{ placement: 'placeholder', token: 'họ tên' }, 'Gửi ông', 'Gửi ôngAn'],
  [{}, 'Họ tên', 'An'],
  [WORDS, 'Hà Nội, ngày ... tháng … năm 20__', 'Hà Nội, An'],
  [WORDS, 'NGÀY 05 tháng 01 năm 2026 (sửa)', 'An (sửa)'],
  [WORDS, `Huế, ${'ngày .. tháng .. năm ..'.normalize('NFD')}`, 'Huế, An'],
  [WORDS, 'Ngày ký', 'An'],
  [{ type: 'dateTime' }, 'Hà Nội, ngày ... tháng ... năm ...', 'An'],
])('%j turns "%s" into "%s"', (properties, text, expected) => {
  const field = newField({ id: '', sheet: 'S', ...properties });
  const { start, end, gap } = insertionRange(field, text, 'An');
  expect(`${text.slice(0, start)}${gap}An${text.slice(end)}`).toBe(expected);
  expect(insertionRange(field, text, '').gap).toBe('');
});
