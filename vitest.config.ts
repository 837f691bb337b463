import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { browserPath } from './src/main/platform/browser-path.js';

/** No test gets a second try, so each waits for a busy machine. */
const PATIENCE = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 60_000 } } };

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          environment: 'node',
          include: [
            'packages/**/*.test.ts',
            'src/main/**/*.test.ts',
            'src/shared/**/*.test.ts',
            'tests/**/*.test.ts',
          ],
          env: { TZ: 'Asia/Ho_Chi_Minh' },
          ...PATIENCE,
        },
      },
      {
        plugins: [react()],
        // Found one by one, they would make the server load the page anew in the middle of a run.
        optimizeDeps: {
          include: [
            'pdfjs-dist/legacy/build/pdf.mjs',
            'react',
            'react-dom',
            'react-dom/client',
            'react/jsx-runtime',
            'react/jsx-dev-runtime',
            'react-router',
            'vitest-browser-react',
            'zod',
            'zustand',
          ],
        },
        test: {
          name: 'window',
          // After the others, not beside them: what is typed and awaited here is a matter of fractions of a second.
          sequence: { groupOrder: 1 },
          maxWorkers: 4,
          ...PATIENCE,
          include: ['src/renderer/**/*.test.{ts,tsx}'],
          setupFiles: ['src/renderer/testing/setup.ts'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: browserPath() ?? undefined } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
    ],
  },
});
