import { expect, it } from 'vitest';
import { sanitizeFileName } from './file-names';

const long = 'ă'.repeat(200);

it.each([
  ['C:\\Users\\Lan\\Tờ trình.docx', 'Tờ trình.docx'],
  ['/home/lan/../a.pdf', 'a.pdf'],
  ['Công văn 12:2025?.pdf', 'Công văn 12_2025_.pdf'],
  ['hóa đơn\u202efdp.exe', 'hóa đơn_fdp.exe'],
  ['báo cáo. . ', 'báo cáo'],
  ['con.v2', '_con.v2'],
  ['LPT1', '_LPT1'],
  ['console.log', 'console.log'],
  ['...', 'file'],
  ['', 'file'],
  [`${long}.extension`, `${'ă'.repeat(140)}.extension`],
  [`${long}.extensions1`, 'ă'.repeat(150)],
  [`${'a'.repeat(145)}😀😀.pdf`, `${'a'.repeat(145)}.pdf`],
])('names %j safely', (name, expected) => {
  expect(sanitizeFileName(name)).toBe(expected);
});
