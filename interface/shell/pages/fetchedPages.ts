import { type ComponentType, type LazyExoticComponent, lazy as lazyComponent } from 'react';

const fetches: (() => Promise<unknown>)[] = [];

/** A view whose code comes when it is first shown, or before that while the window is idle. */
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
    // A promise, even a kept one, would flash the placeholder first.
    const held = loaded;
    // biome-ignore lint/suspicious/noThenProperty: answers at once
    return { then: (use: (view: typeof held) => void) => use(held) } as Promise<typeof held>;
  });
}

const isIdle = () => new Promise((resolve) => requestIdleCallback(resolve, { timeout: 10_000 }));
const libraryIsShown = () => new Promise((resolve) => setTimeout(resolve, 3000));

/**
 * Fetches the views one after the other, so that nothing the author does waits for more than one. The first is Home,
 * which every start shows: it is fetched while the host still reads the library.
 */
export async function fetchViews(): Promise<void> {
  for (const [number, fetch] of fetches.entries()) {
    if (number === 1) await libraryIsShown();
    if (number > 0) await isIdle();
    await fetch().catch(() => {}); // asked for again when it is shown
  }
}
