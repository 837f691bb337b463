import { extensionOf } from '@qor/core/file-names';
import { cutText } from '@qor/core/text';

const MAX_FILE_NAME = 150;
/** What Windows forbids in names, and what makes a name read as another one. */
const UNSAFE = /[<>:"|?*\u0000-\u001f\u202a-\u202e\u2066-\u2069]/g;
const DEVICE = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/i;

/** The plain name of a file, without its folders, that every system accepts. */
export function sanitizeFileName(name: string): string {
  const ownName = name.replaceAll('\\', '/').split('/').at(-1)!;
  const clean = ownName.replace(UNSAFE, '_').replace(/[. ]+$/, '');
  const safe = DEVICE.test(clean) ? `_${clean}` : clean;
  if (safe.length <= MAX_FILE_NAME) return safe || 'file';
  const extension = extensionOf(safe);
  return cutText(safe, MAX_FILE_NAME - extension.length) + extension;
}
