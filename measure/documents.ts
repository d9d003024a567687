import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { LorewickDatabase } from '../host/workspace/lorewickDatabase';
import type { Measurement } from './measurement';

const COUNT = 2000;

/** Compares saving one document and listing all, in a project with many, with the bare database operations. */
export async function measure(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), 'lorewick-documents-'));
  try {
    const ws = new LorewickDatabase(folder);
    await ws.initialize();
    const projectId = await fill(ws);
    const content = (i: number) => `<p>It was night ${i}.</p>`.repeat(500);
    const save = await compare(
      (i) => ws.saveDocument({ id: `chapter ${i}`, title: 'Night', content: content(i), wordCount: 2000 }),
      (i) => writeRow(ws, `chapter ${i}`, content(i + 1)),
    );
    const rows = 'SELECT * FROM documents WHERE project_id = :id';
    const change = (i: number) =>
      ws.database.run('UPDATE documents SET word_count = :i WHERE id = :id', {
        ':i': i,
        ':id': `chapter ${i}`,
      });
    const list = await compare(
      async (i) => {
        change(i); // otherwise the list of documents would come from a cache
        ws.getDocuments(projectId);
      },
      async () => ws.database.rows(rows, { ':id': projectId }),
    );
    await ws.closeWhenIdle();
    return [
      { what: `Saving one of ${COUNT} documents`, ...ratio(save, 'its row and the file alone') },
      { what: `Listing ${COUNT} documents after a change`, ...ratio(list, 'reading their rows') },
    ];
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function fill(ws: LorewickDatabase): Promise<string> {
  const { snapshot } = await ws.createFirstBook({ title: 'The Lamp' });
  const projectId = snapshot.project?.id ?? '';
  const chapters = Array.from({ length: COUNT }, (_, i) => i);
  await ws.coordinateWorkspaceMutation(async () => {
    for (const i of chapters) {
      ws.database.run(
        `INSERT INTO documents (id, project_id, parent_id, type, title, content, sort_order, created_at, updated_at)
         VALUES (:id, :project, :book, 'chapter', :id, :content, :place, '2024', '2024')`,
        {
          ':id': `chapter ${i}`,
          ':project': projectId,
          ':book': snapshot.documents[0]?.id ?? null,
          ':content': `<p>${'The lamp was red, and nobody on the quay had lit it. '.repeat(280)}</p>`,
          ':place': COUNT - i,
        },
      );
    }
    await ws.persist();
  });
  return projectId;
}

const writeRow = (ws: LorewickDatabase, id: string, content: string) =>
  ws.coordinateWorkspaceMutation(async () => {
    const values = { ':id': id, ':content': content };
    ws.database.run('UPDATE documents SET content = :content WHERE id = :id', values);
    await ws.persist();
  });

interface Times {
  ofOurs: number;
  ofPlain: number;
}

/** Measures two tasks alternately, so that a busy computer slows both equally. */
async function compare(
  ours: (i: number) => Promise<unknown>,
  plain: (i: number) => Promise<unknown>,
): Promise<Times> {
  const times = { ours: [] as number[], plain: [] as number[] };
  for (let i = 0; i < 25; i++) {
    times.ours.push(await timed(() => ours(i)));
    times.plain.push(await timed(() => plain(i)));
  }
  return { ofOurs: median(times.ours), ofPlain: median(times.plain) };
}

const ratio = ({ ofOurs, ofPlain }: Times, plain: string) => ({
  value: `${(ofOurs / ofPlain).toFixed(2)} times`,
  against: `${ofOurs.toFixed(0)} ms; ${plain}: ${ofPlain.toFixed(0)} ms`,
  aim: '1.2 times',
});

async function timed(task: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await task();
  return performance.now() - start;
}

const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0;
