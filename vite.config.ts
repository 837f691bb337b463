import { readdirSync, readFileSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';

const PDFJS = new URL('node_modules/pdfjs-dist/', import.meta.url);

/** What the PDF reader fetches by name: character maps, the standard fonts and its decoder of JPEG 2000 scans. */
function pdfAssets(): Plugin {
  return {
    name: 'pdf-assets',
    generateBundle() {
      for (const folder of ['cmaps', 'standard_fonts', 'wasm']) {
        // The content security policy allows no WebAssembly; the decoder has a twin in JavaScript.
        const names = readdirSync(new URL(folder, PDFJS)).filter((name) => !name.endsWith('.wasm'));
        for (const name of names) {
          const source = readFileSync(new URL(`${folder}/${name}`, PDFJS));
          this.emitFile({ type: 'asset', fileName: `pdf/${folder}/${name}`, source });
        }
      }
    },
  };
}

/** The window: its files lie in "renderer", beside the main script. */
export default defineConfig({
  root: 'src/renderer',
  base: './',
  plugins: [react(), pdfAssets()],
  build: {
    outDir: '../../dist/main/renderer',
    emptyOutDir: true,
    target: 'chrome120',
    // The content security policy allows no fonts or scripts in data addresses.
    assetsInlineLimit: 0,
    chunkSizeWarningLimit: 1000,
    rolldownOptions: {
      output: {
        // The browser parses each script on a thread of its own, so three are ready sooner than one.
        codeSplitting: {
          groups: [
            { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/ },
            { name: 'router', test: /node_modules[\\/]react-router[\\/]/ },
            { name: 'shell', tags: ['$initial'] },
          ],
        },
      },
    },
  },
});
