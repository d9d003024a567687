// @vitest-environment jsdom
import { Suspense } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { lazy, preloadViews } from './fetchedPages';

test('a preloaded view appears without its placeholder', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('requestIdleCallback', (run: () => void) => setTimeout(run));
  // Registered first and bound to fail, so the test also shows that one failed load doesn't keep
  // the next view from being preloaded.
  lazy<object>(() => Promise.reject(new Error('Gone')));
  const Page = lazy(async () => ({ default: () => <p>The quay</p> }));
  const fetched = preloadViews();
  await vi.runAllTimersAsync();
  await fetched;
  vi.useRealTimers();
  const element = document.createElement('div');
  const root = createRoot(element);
  // Renders synchronously, so the check below sees the very first result. A view that went through
  // an ordinary promise would still show "Wait" here.
  flushSync(() =>
    root.render(
      <Suspense fallback="Wait">
        <Page />
      </Suspense>,
    ),
  );
  expect(element.textContent).toBe('The quay');
  root.unmount();
});
