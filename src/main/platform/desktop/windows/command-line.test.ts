/*
 * Checks that splitting a command line and joining its parts gives the same text, quotes around
 * blanks included.
 */
import { expect, it } from 'vitest';
import { commandLine, splitCommandLine } from './command-line';

it.each([
  ['C:\\QOR.exe', ['C:\\QOR.exe']],
  ['"C:\\Chương trình\\QOR.exe" --hidden', ['C:\\Chương trình\\QOR.exe', '--hidden']],
  ['', []],
])('takes %s apart and puts it together again', (text, parts) => {
  expect(splitCommandLine(text)).toEqual(parts);
  expect(commandLine(parts)).toBe(text);
});
