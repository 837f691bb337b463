import { type ComponentType, type LazyExoticComponent, lazy } from 'react';

const loads: (() => Promise<unknown>)[] = [];

type PropsOf<Component> = Component extends ComponentType<infer Props> ? Props : never;

/** A component with a script of its own, which keeps the window's first script small. */
export function lazyScreen<Module, Name extends keyof Module>(
  name: Name,
  load: () => Promise<Module>,
): LazyExoticComponent<ComponentType<PropsOf<Module[Name]>>> {
  type Screen = { default: ComponentType<PropsOf<Module[Name]>> };
  let loaded: Screen | undefined;

  async function start(): Promise<Screen> {
    loaded = { default: (await load())[name] as Screen['default'] };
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
