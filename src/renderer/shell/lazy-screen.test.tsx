/*
 * Checks that a screen loaded beforehand appears without its placeholder, even when another screen
 * failed to load.
 */
import { Suspense, useLayoutEffect } from 'react';
import { expect, it } from 'vitest';
import { render } from 'vitest-browser-react';
import { lazyScreen, loadScreens } from './lazy-screen';

const drawn: string[] = [];

function Drawn({ name }: { name: string }) {
  // Records each commit, so a placeholder shown even briefly leaves a trace.
  useLayoutEffect(() => void drawn.push(name));
  return name;
}

function Page() {
  return <Drawn name="page" />;
}

it('draws a screen at once when its code was loaded before, though another one is missing', async () => {
  // Registered first, so its failure comes before the page's turn to load.
  lazyScreen('Missing', (): Promise<{ Missing: typeof Page }> => Promise.reject(new Error('not there')));
  const LazyPage = lazyScreen('Page', async () => ({ Page }));
  await loadScreens();

  await render(
    <Suspense fallback={<Drawn name="placeholder" />}>
      <LazyPage />
    </Suspense>,
  );
  expect(drawn).toEqual(['page']);
});
