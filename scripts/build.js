import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT } from './prepare.js';

const CONFIGS = ['vite.main.config.ts', 'vite.config.ts', 'vite.bridge.config.ts'];
const SOURCES = ['src', 'packages', 'package-lock.json', ...CONFIGS];
const RESULTS = ['dist/main/index.js', 'dist/main/renderer/index.html', 'dist/bridge/bridge.js'];

/**
 * @param {string} path
 * @returns {number} the newest change below a path
 */
function changedAt(path) {
  const stats = statSync(path);
  if (!stats.isDirectory()) return stats.mtimeMs;
  const entries = readdirSync(path).filter((name) => name !== 'node_modules');
  return Math.max(stats.mtimeMs, ...entries.map((name) => changedAt(join(path, name))));
}

function isBuilt() {
  const results = RESULTS.map((path) => join(ROOT, path));
  if (!results.every(existsSync)) return false;
  const oldest = Math.min(...results.map((path) => statSync(path).mtimeMs));
  return SOURCES.every((path) => changedAt(join(ROOT, path)) <= oldest);
}

/** Builds the main process, the window and the bridge between them, unless nothing changed since the last time. */
export async function build() {
  if (isBuilt()) return;
  // Not there before the packages are.
  const vite = await import('vite');
  await Promise.all(CONFIGS.map((configFile) => vite.build({ configFile, logLevel: 'warn' })));
}
