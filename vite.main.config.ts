import { defineConfig } from 'vite';

/** The main process as one script that takes only the installed packages from outside. */
export default defineConfig(({ mode }) => ({
  publicDir: false,
  define: { QOR_IS_PACKAGED: mode === 'packaged' },
  // The browser is started only once the listener stands, and a package of many files is slow to load.
  ssr: { noExternal: ['ws'] },
  build: {
    ssr: true,
    outDir: 'dist/main',
    emptyOutDir: false,
    target: 'node20',
    minify: false,
    sourcemap: true,
    rolldownOptions: {
      input: {
        index: 'src/main/index.ts',
        // Dialogs and the tray of Windows need a message loop, and so a process of their own.
        'desktop-program': 'src/main/platform/desktop/windows/desktop-program.ts',
      },
      // Modules find the window's files beside themselves, so what is loaded later lies beside the main script too.
      output: { chunkFileNames: '[name].js' },
    },
  },
}));
