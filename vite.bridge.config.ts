import { defineConfig } from 'vite';

/** The bridge: one small script that runs in the window before the page's own scripts. */
export default defineConfig({
  publicDir: false,
  build: {
    lib: { entry: 'src/bridge/index.ts', formats: ['iife'], name: 'bridge', fileName: () => 'bridge.js' },
    outDir: 'dist/bridge',
    emptyOutDir: true,
    target: 'chrome120',
  },
});
