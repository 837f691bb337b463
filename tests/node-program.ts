import { symlinkSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { build } from 'vite';

/**
 * Builds a module into a program that Node starts at once, for tests that need a process of their own to kill.
 * Answers the program's path in `folder`, which must be empty and is the caller's to remove.
 */
export async function buildProgram(entry: string, folder: string): Promise<string> {
  await build({
    configFile: false,
    logLevel: 'error',
    build: { ssr: entry, outDir: folder, target: 'node20', minify: false, emptyOutDir: false },
  });
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'), 'junction');
  return join(folder, `${basename(entry, '.ts')}.js`);
}
