import { expect, test } from 'vitest';
import { sharedApplication } from './application';

test('the graph is moved, its nodes are dragged, selected and opened', async () => {
  const application = await sharedApplication();
  const { page } = application;
  await application.startWorkspace('Graph');
  const ids = await application.makeBook();
  const [ebb, flood] = await page.evaluate(async (ids) => {
    const { documents, links, plugins } = window.lorewick;
    const { document: first } = await documents.createChapter({ ...ids, title: 'Ebb' });
    const { document: second } = await documents.createChapter({ ...ids, title: 'Flood' });
    await links.create({
      projectId: ids.projectId,
      sourceType: 'document',
      sourceId: first.id,
      targetType: 'document',
      targetId: second.id,
    });
    await plugins.setEnabled({ pluginId: 'graph-view', enabled: true });
    return [first.id, second.id];
  }, ids);
  await page.reload({ waitUntil: 'load' });
  await page.locator('aside ::-p-aria(Graph View[role="button"])').click();

  const disc = (id = '') => `[data-graph-node="document:${id}"]`;
  const middle = async (id?: string) => {
    const box = await (await page.waitForSelector(disc(id)))?.boundingBox();
    if (!box) throw new Error('The node is not to be seen.');
    return { x: Math.round(box.x + box.width / 2), y: Math.round(box.y + box.height / 2) };
  };
  const standsAt = async (id: string | undefined, x: number, y: number) => {
    const distance = async () => {
      const at = await middle(id);
      return Math.hypot(at.x - x, at.y - y);
    };
    await expect.poll(distance).toBeLessThan(3);
  };
  const drag = async (from: { x: number; y: number }, x: number, y: number) => {
    await page.mouse.move(from.x, from.y);
    await page.mouse.down();
    await page.mouse.move(from.x + x, from.y + y, { steps: 4 });
    await page.mouse.up();
  };

  // Dragging a node moves only this node, and doesn't select it. Dragging the background moves the whole graph.
  const [one, other] = [await middle(ebb), await middle(flood)];
  await drag(one, 60, 30);
  await standsAt(ebb, one.x + 60, one.y + 30);
  await standsAt(flood, other.x, other.y);
  expect(await page.$('[aria-label="Selected story element"]')).toBeNull();
  await drag({ x: other.x + 40, y: other.y + 40 }, -20, 10);
  await standsAt(flood, other.x - 20, other.y + 10);
  await page.mouse.move(other.x - 20, other.y + 10);
  await page.mouse.wheel({ deltaY: -200 });
  await page.waitForFunction(
    (selector, x) => Math.abs((document.querySelector(selector)?.getBoundingClientRect().x ?? 0) - x) > 20,
    {},
    disc(ebb),
    one.x + 40,
  );
  await standsAt(flood, other.x - 20, other.y + 10);

  const recenter = () => page.locator('main ::-p-aria(Recenter graph[role="button"])').click();
  await recenter();
  // From the "Recenter graph" button, the second Tab reaches the first node.
  for (const key of ['Tab', 'Tab', 'Enter'] as const) await page.keyboard.press(key);
  await page.waitForSelector('[aria-label="Selected story element"] strong');
  await recenter();
  const { x, y } = await middle(flood);
  await page.mouse.click(x, y, { count: 2 });
  await page.waitForSelector('main .ProseMirror');
});
