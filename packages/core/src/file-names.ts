import { cutText } from './text';

/** Characters of a file name without its extension. */
const MAX_LENGTH = 150;
const NAME_WITHOUT_TITLE = 'QOR';

/** What Windows refuses in a name, and the marks that could make ".exe" read as something else. */
const REFUSED = /[\\/:*?"<>|\u0000-\u001f\u202a-\u202e\u2066-\u2069]/g;
/** The names of devices, which Windows opens in place of a file. */
const DEVICE = /^(con|prn|aux|nul|(com|lpt)\d)$/i;
const EXTENSION = /\.[^.]{1,10}$/;

export function fileNameFromTitle(title: string, extension: string): string {
  const clean = title.replace(REFUSED, '-').replace(/\s+/g, ' ').trim();
  const name = cutText(clean, MAX_LENGTH).replace(/[. ]+$/, '');
  return (DEVICE.test(name) ? `_${name}` : name || NAME_WITHOUT_TITLE) + extension;
}

/** The extension with its dot and as written, or an empty text. */
export function extensionOf(fileName: string): string {
  return EXTENSION.exec(fileName)?.[0] ?? '';
}
