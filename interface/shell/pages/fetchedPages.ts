import { type ComponentType, type LazyExoticComponent, lazy as lazyComponent } from 'react';

const fetches: (() => Promise<unknown>)[] = [];

/** Lazy loading like React's `lazy`, except that `preloadViews` may load the component before it is first shown. */
export function lazy<Properties>(
  load: () => Promise<{ default: ComponentType<Properties> }>,
): LazyExoticComponent<ComponentType<Properties>> {
  let loaded: { default: ComponentType<Properties> } | undefined;
  const fetch = async () => {
    loaded ??= await load();
    return loaded;
  };
  fetches.push(fetch);
  return lazyComponent(() => {
    if (!loaded) return fetch();
    // React shows the placeholder for a moment even for a resolved promise, but not if `then` calls back at once.
    const view = loaded;
    // biome-ignore lint/suspicious/noThenProperty: it has to look like a promise
    return { then: (resolve: (result: typeof view) => void) => resolve(view) } as Promise<typeof view>;
  });
}

const whenIdle = () => new Promise((resolve) => requestIdleCallback(resolve, { timeout: 10_000 }));
const whenLibraryIsShown = () => new Promise((resolve) => setTimeout(resolve, 3000));

/**
 * Loads the code of all views one after the other, so that the author never waits for more than one. The first is Home,
 * shown at every start: it is loaded at once, while the host still reads the library.
 */
export async function preloadViews(): Promise<void> {
  for (const [number, fetch] of fetches.entries()) {
    if (number === 1) await whenLibraryIsShown();
    if (number > 0) await whenIdle();
    await fetch().catch(() => {}); // if that fails, the view is loaded when it is shown
  }
}
