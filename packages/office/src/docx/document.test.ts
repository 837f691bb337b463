/*
 * Checks that packages that are not a plain .docx document are refused, with one code for Word
 * files of an unsupported kind and another for packages that give no document to open.
 */
import { expect, it } from 'vitest';
import { packageOf } from '../xlsx/test-file';
import { isWordDocument, openDocument } from './document';
import { docxOf } from './test-file';

const typed = (type: string) =>
  docxOf('', {
    parts: { '[Content_Types].xml': `<Types><Override ContentType="${type}.main+xml"/></Types>` },
  });

it.each([
  ['a template', typed('wordprocessingml.template'), true, 'TEMPLATE_UNSUPPORTED'],
  ['a file with macros', typed('ms-word.document.macroEnabled'), false, 'TEMPLATE_UNSUPPORTED'],
  [
    'a file without a body',
    docxOf('', { parts: { 'word/document.xml': '<w:document/>' } }),
    true,
    'TEMPLATE_INVALID',
  ],
  ['a workbook', packageOf(['']).save(), false, 'TEMPLATE_INVALID'],
])('refuses %s', (_, bytes, isWord, code) => {
  // A macro file has the type ms-word.document.macroEnabled.main+xml, which the pattern for
  // documents and templates does not match, so detection answers false.
  expect(isWordDocument(bytes)).toBe(isWord);
  expect(() => openDocument(bytes)).toThrow(expect.objectContaining({ code }));
});
