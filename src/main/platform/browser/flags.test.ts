import { expect, it, vi } from 'vitest';
import { windowFlags } from './flags';

it('an ordinary user keeps the sandbox of the browser, and reads no warning about its flags', () => {
  vi.stubGlobal('process', { getuid: () => 1000 });
  const flags = windowFlags({ address: '', profileFolder: '', isHeadless: false, devtoolsPort: null });
  vi.unstubAllGlobals();
  expect(flags).toContain('--test-type');
  expect(flags).not.toContain('--no-sandbox');
});
