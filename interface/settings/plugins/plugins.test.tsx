// @vitest-environment jsdom
import { act, useState } from 'react';
import { expect, test } from 'vitest';
import { getDefaultEnabledPluginIds } from '../../../shared/features/rules';
import { createStandIn } from '../../standIn/standIn';
import { button, click, drawPage } from '../../standIn/testPage';
import { PluginsPage } from './PluginsPage';

/** Renders the page with a mock host that needs some time for every change. */
function openPage(start: string[]) {
  // The list kept by the mock host. It changes as soon as a request arrives, but the answer comes
  // 5 ms later and holds the list as it is by then.
  let inForce = start;
  const answer = async () => {
    await new Promise((resolve) => setTimeout(resolve, 5));
    return { enabledPluginIds: inForce };
  };
  const plugins = {
    getEnabled: answer,
    setEnabled({ pluginId, enabled }: { pluginId: string; enabled: boolean }) {
      // Media stands for a change that the host refuses; the list stays untouched.
      if (pluginId === 'media') return Promise.reject(new Error('The disk is full.'));
      inForce = enabled ? [...inForce, pluginId] : inForce.filter((id) => id !== pluginId);
      return answer();
    },
    setEnabledIds({ pluginIds }: { pluginIds: string[] }) {
      inForce = pluginIds;
      return answer();
    },
  };
  Object.assign(window, { lorewick: createStandIn(undefined, { plugins }) });
  return drawPage(<Page start={start} />);
}

/**
 * Keeps the list as the caller of the page has to, so that each confirmed list comes back as a
 * property.
 */
function Page({ start }: { start: string[] }) {
  const [ids, setIds] = useState(start);
  return <PluginsPage enabledPluginIds={ids} pluginStatus="ready" onPluginsChanged={setIds} />;
}

/**
 * Goes from the visible name to the switch: the `b` element with that text has the id that the
 * switch names in `aria-labelledby`.
 */
function toggle(name: string): HTMLInputElement {
  const label = [...document.querySelectorAll('b')].find((text) => text.textContent === name);
  return document.querySelector(`[aria-labelledby="${label?.id}"]`) as HTMLInputElement;
}
/** Waits until the condition is true, however long the host takes. */
async function until(isSo: () => boolean): Promise<void> {
  // The wait runs inside `act`, so that React has applied the updates that came in before the
  // condition is checked again.
  while (!isSo()) await act(() => new Promise((resolve) => setTimeout(resolve, 5)));
}

test('switching all AI tools does not undo a change made just before', async () => {
  await openPage(getDefaultEnabledPluginIds());
  // With one AI tool off, the button is sure to read "Enable all AI" below.
  await click(toggle('Grammar & Clarity'));
  await until(() => !toggle('Grammar & Clarity').checked);
  await click(toggle('Items'));
  // The test doesn't wait for Items to be confirmed first. A list taken from the page at this
  // moment could still contain Items and would bring it back.
  await click(button('Enable all AI'));
  await until(() => toggle('Grammar & Clarity').checked);
  expect([toggle('Items').checked, toggle('Grammar & Clarity').checked]).toEqual([false, true]);
  await click(button('Disable all AI'));
  await until(() => !toggle('Local AI (Ollama)').checked);
  // Style Analyzer isn't one of the AI tools, so it has to survive when they are all disabled.
  expect(toggle('Style Analyzer').checked).toBe(true);
});

test('if the host refuses a change, an error is shown, and the switch does not move', async () => {
  await openPage(getDefaultEnabledPluginIds());
  await click(toggle('Media'));
  await until(() => document.querySelector('[role="alert"]') !== null);
  // The page shows only what the host has confirmed, so the switch is still off after the refusal.
  expect(toggle('Media').checked).toBe(false);
  expect(document.querySelector('[role="alert"]')?.textContent).toBe('The disk is full.');
});

test('a feature stored under its former name is on', async () => {
  // Only the part for characters is stored next to the former main id, so Items must be off.
  await openPage(['author-worldbuilder', 'author-worldbuilder:characters']);
  expect([toggle('Characters').checked, toggle('Items').checked]).toEqual([true, false]);
});
