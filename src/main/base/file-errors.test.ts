import { expect, it } from 'vitest';
import { choiceError } from './file-errors';

const CHOSEN = 'D:\\Hồ sơ\\a.xlsx';

it.each([
  { reason: 'FILE_IN_USE', code: 'EPERM', syscall: 'rename' },
  { reason: 'FILE_IN_USE', code: 'EBUSY', syscall: 'rename' },
  { reason: 'FOLDER_READ_ONLY', code: 'EPERM', syscall: 'open' },
  { reason: 'FOLDER_READ_ONLY', code: 'EROFS', syscall: 'open' },
  { reason: 'FOLDER_MISSING', code: 'ENOENT', syscall: 'open' },
  { reason: 'FILE_UNREADABLE', code: 'EBUSY', syscall: 'open', path: CHOSEN },
  // A full disk has an answer of its own, and a file of the vault is no place that somebody chose.
  { reason: 'ENOSPC', code: 'ENOSPC', syscall: 'write' },
  { reason: 'ENOENT', code: 'ENOENT', syscall: 'open', path: 'C:\\vault\\files\\1' },
])('$code of $syscall at what was chosen is $reason', ({ reason, path = `${CHOSEN}.tmp`, ...failure }) => {
  const error = Object.assign(new Error(), { ...failure, path });
  expect(choiceError(error, CHOSEN)).toMatchObject({ code: reason });
});
