import { spawn } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { ROOT } from './prepare.js';

const SOURCES = ['src', 'packages', 'package-lock.json', 'vite.config.ts', 'vite.main.config.ts'];
const RESULTS = ['dist/main/index.js', 'dist/main/renderer/index.html'];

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

/** @param {string} config */
function vite(config) {
  const args = ['node_modules/vite/bin/vite.js', 'build', '--config', config, '--logLevel', 'warn'];
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, args, { cwd: ROOT, stdio: 'inherit' });
    child.on('error', reject);
    child.on('exit', (code) =>
      code === 0 ? resolve(undefined) : reject(new Error(`Building with ${config} failed`)),
    );
  });
}

/** Builds the main process and the window, unless nothing changed since the last time. */
export async function build() {
  if (isBuilt()) return;
  await Promise.all([vite('vite.main.config.ts'), vite('vite.config.ts')]);
}
