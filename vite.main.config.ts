import { defineConfig } from 'vite';

/** The main process as one script that takes only the installed packages from outside. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: 'src/main/index.ts',
    outDir: 'dist/main',
    emptyOutDir: false,
    target: 'node20',
    minify: false,
    sourcemap: true,
  },
});
