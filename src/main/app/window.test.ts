/*
 * Checks which files readRendererFile hands out and which callers isTrustedSender accepts. Before
 * each test a small renderer folder is written with secrets beside it, so a path that led outside
 * would find a real file. Refusals must carry the policy header just as served files do.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { CSP, isTrustedSender, readRendererFile } from './window';

const ORIGIN = 'http://qor.localhost:4000';

let root: string;
let folder: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'window-'));
  folder = join(root, 'renderer');
  mkdirSync(join(folder, 'assets'), { recursive: true });
  // Begins with the name of the served folder, so a prefix comparison without the trailing
  // separator would let it through.
  mkdirSync(join(root, 'renderer-secrets'));
  writeFileSync(join(folder, 'index.html'), 'entry');
  writeFileSync(join(folder, 'assets', 'main.js'), 'script');
  writeFileSync(join(root, 'secret.txt'), 'secret');
  writeFileSync(join(root, 'renderer-secrets', 'secret.txt'), 'secret');
});
afterEach(() => rmSync(root, { recursive: true }));

/**
 * The URL parser already resolves '/../' and '/%2e%2e/', but leaves '%2e%2e%2f' as one segment
 * that only turns into a climb once decoded.
 */
const read = (path: string) => readRendererFile(new URL(path, ORIGIN), folder);

it.each([
  ['/', 'entry', 'text/html; charset=utf-8'],
  ['/assets/main.js?v=1', 'script', 'text/javascript; charset=utf-8'],
])('serves %s with its type and the policy', async (path, body, type) => {
  const answer = await read(path);
  expect([answer.status, String(answer.body)]).toEqual([200, body]);
  expect(answer.headers).toEqual({
    'Content-Security-Policy': CSP,
    'X-Content-Type-Options': 'nosniff',
    'Content-Type': type,
  });
});

// '/assets' is a directory and cannot be read as a file, '/%00' decodes to a null character, and
// '/%ff' is not valid UTF-8, so decoding throws.
it.each([
  '/missing.js',
  '/assets',
  '/../secret.txt',
  '/%2e%2e/secret.txt',
  '/%2e%2e%2fsecret.txt',
  '/..%2frenderer-secrets%2fsecret.txt',
  '/%00',
  '/%ff',
])('has nothing at %s', async (path) => {
  const answer = await read(path);
  expect([answer.status, answer.body]).toEqual([404, 'Not found']);
  expect(answer.headers['Content-Security-Policy']).toBe(CSP);
});

// Protocol, host and port must all match: port 4001 fails, and the trusted origin inside another
// address's query counts for nothing.
it.each([
  [`${ORIGIN}/tasks`, true, true],
  [`${ORIGIN}/tasks`, false, false],
  ['http://qor.localhost:4001/', true, false],
  [`https://evil.example/?${ORIGIN}`, true, false],
  ['about:blank', true, false],
  ['', true, false],
])('trusts a call from %s in the top frame (%s): %s', (url, isTopFrame, isTrusted) => {
  expect(isTrustedSender({ sender: { url, isTopFrame } }, ORIGIN)).toBe(isTrusted);
  expect(isTrustedSender({ sender: null }, ORIGIN)).toBe(false);
});
