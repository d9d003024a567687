import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { NativeAuthorState } from '../../shared/records';
import { toAuthorMediaUrl } from '../../shared/text/authorImage';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';

/** A file that the application takes for a picture, because of its first bytes. */
const picture = (text: string) => Buffer.from(`\x89PNG ${text}`, 'latin1');

export const SECRET_KEY = 'sk-do-not-copy-me-0815';

/** Adds a book, cover, picture, imported article and API key to a workspace. `text` is in all of them. */
export async function writeLibrary(ws: LorewickDatabase, outside: string, text = 'first') {
  const image = join(outside, `${text}.png`);
  const notes = join(outside, `${text}.md`);
  writeFileSync(image, picture(text));
  writeFileSync(notes, `# ${text}\n\nfrom a file`);
  const projectId = (await ws.createProject({ name: text })).snapshot.project?.id ?? '';
  const { document: book } = await ws.createManuscript({ projectId, title: text, coverImagePath: image });
  const [asset] = await ws.importMediaAssets({ projectId, filePaths: [image] });
  const shown = toAuthorMediaUrl(asset?.filePath ?? '');
  await ws.importDocuments({ projectId, filePaths: [notes] });
  await ws.coordinateWorkspaceMutation(async () => {
    const db = ws.database;
    db.run('UPDATE documents SET content = :html WHERE id = :id', {
      ':id': book.id,
      ':html': `<p>${text}</p><img src="${shown}" data-file-path="${asset?.filePath}">`,
    });
    db.run('UPDATE ai_providers SET api_key_ref = :key', { ':key': SECRET_KEY });
    await ws.persist();
  });
  return { projectId, bookId: book.id };
}

/** The names and file contents in a workspace. Files are found by name, because a test may have copied the folder. */
export function readLibrary({ database: db, workspacePath }: LorewickDatabase) {
  const file = (path: unknown) => {
    const [folder = '', name = ''] = String(path).split(/[\\/]/).slice(-2);
    return readFileSync(join(workspacePath, folder, name), 'latin1');
  };
  return {
    projects: db.rows('SELECT name FROM projects ORDER BY name').map(({ name }) => name),
    covers: db
      .rows("SELECT cover_image_path AS path FROM documents WHERE type = 'manuscript'")
      .map(({ path }) => path && file(path)),
    media: db
      .rows('SELECT file_path AS path FROM media_assets')
      .map(({ path }) => file(path))
      .sort(),
    shown: db
      .rows("SELECT content FROM documents WHERE type = 'manuscript'")
      .flatMap(({ content }) => [...String(content).matchAll(/data-file-path="([^"]+)"/g)])
      .map(([, path]) => file(path)),
    imported: db
      .rows("SELECT id FROM documents WHERE type = 'article'")
      .map(({ id }) => file(`imports/${id}.md`)),
  };
}

export const authorState = (projectId: string, label: string): NativeAuthorState => ({
  version: 1,
  preferences: {
    fields: { [projectId]: [{ id: 'field', label, appliesTo: 'both' }] },
    pins: {},
    kinds: [],
    hiddenKinds: [],
  },
  journey: { xp: 40 },
});
