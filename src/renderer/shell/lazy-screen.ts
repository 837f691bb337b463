import { type ComponentType, type LazyExoticComponent, lazy } from 'react';

const loads: (() => Promise<unknown>)[] = [];

/** A component with a script of its own, which keeps the window's first script small. */
export function lazyScreen<Name extends string, Props extends object>(
  name: Name,
  load: () => Promise<{ [Key in Name]: ComponentType<Props> }>,
): LazyExoticComponent<ComponentType<Props>> {
  type Screen = { default: ComponentType<Props> };
  let loaded: Screen | undefined;

  async function start(): Promise<Screen> {
    loaded = { default: (await load())[name] };
    return loaded;
  }
  loads.push(start);

  // React shows a placeholder for every promise, and keeps it for 300 ms. Code that is there has to answer at once.
  const atOnce = (screen: Screen) =>
    // biome-ignore lint/suspicious/noThenProperty: a promise that is kept already
    ({ then: (show: (screen: Screen) => void) => show(screen) }) as Promise<Screen>;
  return lazy(() => (loaded ? atOnce(loaded) : start()));
}

/** Loads every screen while the window has nothing else to do, so that each opens without a wait. */
export async function loadScreens(): Promise<void> {
  for (const load of loads) {
    await new Promise((resolve) => requestIdleCallback(resolve));
    // Whoever opens a screen that can't be loaded hears of it then.
    await load().catch(() => undefined);
  }
}
