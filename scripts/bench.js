import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from './build.js';
import { prepare, ROOT } from './prepare.js';

const OUTPUT = join(ROOT, 'dist', 'bench');

/** Measures the modules of the folder "bench" that are named on the command line, or all. It judges nothing. */
prepare();
await build();
const wanted = process.argv.slice(2);
const files = readdirSync(join(ROOT, 'bench'), { withFileTypes: true })
  .filter((entry) => entry.isFile() && entry.name.endsWith('.ts'))
  .map((entry) => entry.name.slice(0, -'.ts'.length));
const names = wanted.length > 0 ? wanted : files;

const vite = await import('vite');
await vite.build({
  configFile: false,
  root: ROOT,
  publicDir: false,
  logLevel: 'warn',
  build: {
    ssr: true,
    outDir: OUTPUT,
    emptyOutDir: true,
    target: 'node20',
    minify: false,
    rolldownOptions: {
      input: Object.fromEntries(names.map((name) => [name, join(ROOT, 'bench', `${name}.ts`)])),
    },
  },
});

for (const name of names) {
  const { run } = await import(pathToFileURL(join(OUTPUT, `${name}.js`)).href);
  // What others only use has nothing of its own to measure.
  if (!run) continue;
  console.log(`\n${name}`);
  await run((/** @type {string} */ what, /** @type {number} */ value, /** @type {string} */ unit) => {
    const figure = value.toLocaleString('en-US', { maximumFractionDigits: value < 10 ? 2 : 0 });
    console.log(`  ${what.padEnd(64)} ${figure.padStart(10)} ${unit}`);
  });
}
process.exit(0);
