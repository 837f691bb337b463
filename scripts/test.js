import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from './build.js';
import { prepare, ROOT } from './prepare.js';

const TYPES = 'node_modules/typescript/bin/tsc';
const LINT = 'node_modules/@biomejs/biome/bin/biome';
const TESTS = 'node_modules/vitest/vitest.mjs';

/** @type {Set<import('node:child_process').ChildProcess>} */
const running = new Set();

/**
 * Runs one tool in a process group of its own, so that nothing it started outlives it.
 * @param {string[]} args
 * @returns {Promise<boolean>} whether it succeeded
 */
function succeeds(args) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, {
      cwd: ROOT,
      stdio: 'inherit',
      // The build in this process leaves "production" behind, and React without its means for tests.
      env: { ...process.env, NODE_ENV: 'test' },
      detached: process.platform !== 'win32',
    });
    running.add(child);
    child.on('error', () => resolve(false));
    child.on('exit', (code) => {
      endGroup(child);
      resolve(code === 0);
    });
  });
}

/** @param {import('node:child_process').ChildProcess} child */
function endGroup(child) {
  running.delete(child);
  if (!child.pid || process.platform === 'win32') return;
  try {
    process.kill(-child.pid, 'SIGKILL');
  } catch {
    // Every process of the group has ended by itself.
  }
}

for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
  process.on(signal, () => {
    for (const child of running) endGroup(child);
    process.exit(1);
  });
}

/**
 * @param {string} name
 * @param {Promise<unknown>} check
 */
async function checked(name, check) {
  const isGood = await check.then(
    (result) => result !== false,
    (error) => {
      console.error(error);
      return false;
    },
  );
  console.log(`${isGood ? 'ok' : 'FAILED'}: ${name}`);
  return isGood;
}

async function runTests() {
  const folder = mkdtempSync(join(tmpdir(), 'qor-test-'));
  const report = join(folder, 'report.json');
  try {
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`];
    const isGood = await succeeds([TESTS, 'run', ...reporters, ...process.argv.slice(2)]);
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'));
    // A file that cannot even be loaded fails the run without a failed test.
    return { passed: numPassedTests, failed: isGood ? numFailedTests : Math.max(1, numFailedTests) };
  } catch (error) {
    console.error(error);
    return { passed: 0, failed: 1 };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

prepare();
const checks = await Promise.all([
  checked('types of the main process', succeeds([TYPES, '-p', 'tsconfig.main.json'])),
  checked('types of the window', succeeds([TYPES, '-p', 'tsconfig.window.json'])),
  checked('format and lint', succeeds([LINT, 'ci', '--error-on-warnings'])),
  checked('build', build()),
]);
const tests = await runTests();
const passed = tests.passed + checks.filter(Boolean).length;
const failed = tests.failed + checks.filter((isGood) => !isGood).length;
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed === 0 && tests.passed > 0 ? 0 : 1);
