import { dirname, join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { LorewickDatabase } from '../host/workspace/lorewickDatabase';
import { Application, launch, removeFolder, temporaryFolder } from '../journeys/launch';
import { onBarePage } from './bare/page';
import { longestTask, type Measurement } from './measurement';

const COUNT = 5000;
const builtFolder = dirname(import.meta.dirname);

/** Links between characters: each one is linked to an earlier one, and every second one to another. */
const links = Array.from({ length: COUNT }, (_, i) => i)
  .slice(1)
  .flatMap((i) => [[i, Math.floor(i / 3)], ...(i % 2 ? [[i, (i * 7) % i]] : [])] as [number, number][]);

async function makeLibrary(dataFolder: string): Promise<void> {
  const ws = new LorewickDatabase(join(dataFolder, 'workspaces/default'));
  await ws.initialize();
  const { snapshot } = await ws.createFirstBook({ title: 'The Lamp' });
  await ws.markOnboardingComplete();
  await ws.setPluginEnabled({ pluginId: 'graph-view', enabled: true });
  const project = snapshot.project?.id ?? '';
  await ws.coordinateWorkspaceMutation(async () => {
    for (let i = 0; i < COUNT; i++)
      ws.database.run(
        `INSERT INTO characters (id, project_id, name, created_at, updated_at)
         VALUES (:id, :project, :id, '2024', '2024')`,
        { ':id': `Keeper ${i}`, ':project': project },
      );
    for (const [i, [source, target]] of links.entries())
      ws.database.run(
        `INSERT INTO links (id, project_id, source_type, source_id, target_type, target_id, created_at, updated_at)
         VALUES (:id, :project, 'character', :source, 'character', :target, '2024', '2024')`,
        {
          ':id': `${i}`,
          ':project': project,
          ':source': `Keeper ${source}`,
          ':target': `Keeper ${target}`,
        },
      );
    await ws.persist();
  });
  await ws.closeWhenIdle();
}

/** For comparison: draws the graph's nodes and links on a bare canvas, again at each movement of the pointer. */
async function showBareCanvas(page: Page): Promise<void> {
  await page.setContent(
    '<!doctype html><style>* { margin: 0 }</style><canvas width="1100" height="780"></canvas>',
  );
  await page.evaluate(
    (count, links) => {
      const context = document.querySelector('canvas')?.getContext('2d');
      const discs = Array.from({ length: count }, (_, i) => {
        const distance = 380 * Math.sqrt(i / count);
        return [550 + distance * Math.cos(i * 2.4), 390 + distance * Math.sin(i * 2.4)] as const;
      });
      const draw = (x: number, y: number) => {
        if (!context) return;
        context.setTransform(1, 0, 0, 1, 0, 0);
        context.clearRect(0, 0, 1100, 780);
        context.translate(x / 10, y / 10);
        context.lineWidth = 0.5;
        context.beginPath();
        for (const ends of links)
          for (const [index, end] of ends.entries())
            context[index === 0 ? 'moveTo' : 'lineTo'](...(discs[end] ?? ([0, 0] as const)));
        context.stroke();
        for (const disc of discs) {
          context.beginPath();
          context.arc(...disc, 2, 0, 7);
          context.fill();
        }
      };
      draw(0, 0);
      addEventListener('pointermove', ({ x, y }) => draw(x, y));
    },
    COUNT,
    links,
  );
}

/** Hovers over the graph and then drags its background. Returns how many milliseconds one pointer movement takes. */
async function moveOver(page: Page, selector: string): Promise<number> {
  const box = await (await page.waitForSelector(selector))?.boundingBox();
  if (!box) throw new Error('The drawing is not to be seen.');
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const steps = 40;
  const start = performance.now();
  for (let step = 0; step < steps; step++) await page.mouse.move(x - 200 + step * 10, y + step * 3);
  await page.mouse.move(box.x + 5, box.y + box.height - 5);
  await page.mouse.down();
  for (let step = 0; step < steps; step++)
    await page.mouse.move(box.x + step * 5, box.y + box.height - step * 3);
  await page.mouse.up();
  return (performance.now() - start) / steps / 2;
}

async function traced<Result>(page: Page, task: () => Promise<Result>): Promise<[Result, number]> {
  await page.bringToFront();
  await page.tracing.start({ categories: ['devtools.timeline', 'toplevel'] });
  const result = await task();
  return [result, longestTask(await page.tracing.stop())];
}

export async function measure(): Promise<Measurement[]> {
  const folder = temporaryFolder();
  const dataFolder = join(folder, 'data');
  await makeLibrary(dataFolder);
  const { host, ...address } = await launch(builtFolder, { LOREWICK_USER_DATA_PATH: dataFolder });
  const application = await Application.connect(address);
  try {
    const { page } = application;
    const drawing = 'main svg[role="group"]';
    const [, openingMs] = await traced(page, async () => {
      await page.locator('aside ::-p-aria(Graph View[role="button"])').click();
      await page.waitForSelector(`${drawing} path`);
      await page.waitForNetworkIdle();
    });
    const [oursMs, movingMs] = await traced(page, () => moveOver(page, drawing));
    const [bareMs, bareTaskMs] = await onBarePage(async (canvas) => {
      await showBareCanvas(canvas);
      return traced(canvas, () => moveOver(canvas, 'canvas'));
    });
    return [
      {
        what: `Longest task while a graph of ${COUNT} nodes opens, is hovered and moved`,
        value: `${Math.max(openingMs, movingMs).toFixed(0)} ms`,
        against: `opening ${openingMs.toFixed(0)} ms, moving ${movingMs.toFixed(0)} ms; bare canvas: ${bareTaskMs.toFixed(0)} ms`,
        aim: '50 ms',
      },
      {
        what: 'One movement of the pointer over it',
        value: `${(oursMs / bareMs).toFixed(2)} times`,
        against: `${oursMs.toFixed(0)} ms; the same discs on a bare canvas: ${bareMs.toFixed(0)} ms`,
        aim: '1 time',
      },
    ];
  } finally {
    await application.end(host);
    removeFolder(folder);
  }
}
