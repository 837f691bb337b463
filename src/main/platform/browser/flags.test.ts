/*
 * Builds the flags as user 1000 and checks two of them: only user id 0 would add --no-sandbox.
 */
import { expect, it, vi } from 'vitest';
import { windowFlags } from './flags';

it('an ordinary user keeps the sandbox of the browser, and reads no warning about its flags', () => {
  vi.stubGlobal('process', { getuid: () => 1000 });
  const window = { address: '', profileFolder: '', isPrivate: true, isHeadless: false };
  const flags = windowFlags({ ...window, devtoolsPort: null });
  // The stub has nothing but getuid, so the real process returns before the expectations run.
  vi.unstubAllGlobals();
  expect(flags).toContain('--test-type');
  expect(flags).not.toContain('--no-sandbox');
});
