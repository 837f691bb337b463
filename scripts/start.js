/*
 * Prepares the machine and builds, then runs the program as a child that shares this terminal and
 * gets the same arguments.
 */
import { spawn } from 'node:child_process';
import { build } from './build.js';
import { prepare, ROOT } from './prepare.js';

prepare();
await build();

const program = spawn(process.execPath, ['dist/main/index.js', ...process.argv.slice(2)], {
  cwd: ROOT,
  stdio: 'inherit',
});
for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
  process.on(signal, () => program.kill(signal));
}
// A program ended by a signal has no exit code, so that counts as 1.
program.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)));
