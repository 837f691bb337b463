/*
 * Checks file names made from titles and the extensions read from file names.
 */
import { expect, it } from 'vitest';
import { extensionOf, fileNameFromTitle } from './file-names';

// In the sixth title the cut at 150 leaves " . " at the end, which is then removed. In the last
// the emoji would be split, so it goes entirely.
it.each([
  ['Tờ trình 12/TTr\u202e  "gấp"', 'Tờ trình 12-TTr- -gấp-.docx'],
  [' . . ', 'QOR.docx'],
  ['Con', '_Con.docx'],
  ['com1', '_com1.docx'],
  ['console', 'console.docx'],
  [`${'a'.repeat(147)} . ${'b'.repeat(50)}`, `${'a'.repeat(147)}.docx`],
  [`${'a'.repeat(149)}😀`, `${'a'.repeat(149)}.docx`],
])('names a file after the title "%s"', (title, name) => {
  expect(fileNameFromTitle(title, '.docx')).toBe(name);
});

it.each([
  ['report.DOCX', '.DOCX'],
  ['archive.tar.gz', '.gz'],
  ['report.', ''],
  ['report.abcdefghijk', ''],
  ['report', ''],
])('finds the extension of %s', (fileName, extension) => {
  expect(extensionOf(fileName)).toBe(extension);
});
