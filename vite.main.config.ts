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
    // Modules find the window's files beside themselves, so what is loaded later lies beside the main script too.
    rolldownOptions: { output: { chunkFileNames: '[name]-[hash].js' } },
  },
});
