import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

/** The window: its files lie in "renderer", beside the main script. */
export default defineConfig({
  root: 'src/renderer',
  base: './',
  plugins: [react()],
  build: {
    outDir: '../../dist/main/renderer',
    emptyOutDir: true,
    target: 'chrome120',
    // The content security policy allows no fonts or scripts in data addresses.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 1000,
  },
});
