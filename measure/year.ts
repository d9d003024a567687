import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { getDocuments } from '../host/database/documents/read';
import { logDocumentActivity } from '../host/database/history/activity';
import { insertDocumentRevision } from '../host/database/history/revisions';
import type { LorewickDatabase } from '../host/workspace/lorewickDatabase';
import { median, openWorkspace, saveChapter } from './autosave';
import type { Measurement } from './measurement';

const DAYS = 365;
const SAVES_A_DAY = 800;
const CHAPTERS_OF_THE_YEAR = 60;

/** Measures a save in a workspace of 16 MB, before and after a year of daily writing. */
export async function measure(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), 'lorewick-year-'));
  try {
    const ws = await openWorkspace(folder, 16, 400);
    const before = await timeOfSaves(ws);
    await writeForAYear(ws);
    const after = await timeOfSaves(ws);
    return [
      {
        what: 'A save after a year of daily writing',
        value: `${(after / before).toFixed(2)} times`,
        against: `${after.toFixed(0)} ms; at its beginning: ${before.toFixed(0)} ms`,
        aim: '3 times',
      },
    ];
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** Adds the revisions and log entries that a year of saves leaves, without writing a file each time. */
const writeForAYear = (ws: LorewickDatabase) =>
  ws.coordinateWorkspaceMutation(async () => {
    const [project] = ws.listProjects();
    const chapters = getDocuments(ws, project?.id ?? '').filter(({ type }) => type === 'chapter');
    for (let day = 0; day < DAYS; day++) {
      const chapter = chapters[day % CHAPTERS_OF_THE_YEAR];
      for (let save = 0; chapter && save < SAVES_A_DAY; save++) {
        if (save < 20) insertDocumentRevision(ws, chapter);
        logDocumentActivity(ws, 'edited', chapter);
      }
    }
    await ws.persist();
  });

async function timeOfSaves(ws: LorewickDatabase): Promise<number> {
  const times: number[] = [];
  for (let i = 0; i < 15; i++) {
    const start = performance.now();
    await saveChapter(ws, i);
    times.push(performance.now() - start);
  }
  return median(times);
}
