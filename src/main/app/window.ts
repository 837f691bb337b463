import { readFile } from 'node:fs/promises';
import { extname, join, normalize, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { CallEvent, ContentAnswer } from '../platform/port';

/** The window's files lie beside the main script. */
const RENDERER_DIR = fileURLToPath(new URL('renderer', import.meta.url));

const ENTRY_PAGE = 'index.html';

export const CSP = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "img-src 'self' data:",
  "font-src 'self'",
  "connect-src 'self'",
  "form-action 'none'",
  "frame-ancestors 'none'",
  "base-uri 'none'",
].join('; ');

const SECURITY_HEADERS = { 'Content-Security-Policy': CSP, 'X-Content-Type-Options': 'nosniff' };

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

const NOT_FOUND: ContentAnswer = {
  status: 404,
  headers: { ...SECURITY_HEADERS, 'Content-Type': 'text/plain' },
  body: 'Not found',
};

/** The place of an address among the window's files, or null when it leads out of them. */
function fileOf(url: URL, folder: string): string | null {
  let path: string;
  try {
    path = decodeURIComponent(url.pathname);
  } catch {
    return null;
  }
  const file = join(folder, normalize(path === '/' ? ENTRY_PAGE : path));
  return file.startsWith(folder + sep) && !file.includes('\0') ? file : null;
}

/** One of the window's files, with the headers that keep the page to itself. */
export async function readRendererFile(url: URL, folder = RENDERER_DIR): Promise<ContentAnswer> {
  const file = fileOf(url, folder);
  if (!file) return NOT_FOUND;
  try {
    const body = await readFile(file);
    const type = CONTENT_TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream';
    return { status: 200, headers: { ...SECURITY_HEADERS, 'Content-Type': type }, body };
  } catch {
    return NOT_FOUND;
  }
}

/** The origin of an address, or null when it is none. */
function originOf(url: string): string | null {
  try {
    const { protocol, host } = new URL(url);
    return `${protocol}//${host}`;
  } catch {
    return null;
  }
}

/** Whether a call comes from the top frame of the program's own page. */
export function isTrustedSender({ sender }: CallEvent, trustedOrigin: string): boolean {
  return sender?.isTopFrame === true && originOf(sender.url) === trustedOrigin;
}
