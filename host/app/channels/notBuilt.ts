import type { Handlers } from '../../../shared/bridge';
import type { ActionAnswer } from '../../../shared/records';
import type { Sender } from './sender';

async function refuse(): Promise<never> {
  throw new Error('This part of The Lorewick is not built yet.');
}

type Built = Handlers<Sender>;

/** Handlers that refuse, under the names given. */
const later = <Area extends keyof Built, Name extends keyof Built[Area] & string>(
  _area: Area,
  ...names: Name[]
): Pick<Built[Area], Name> => Object.fromEntries(names.map((name) => [name, refuse])) as never;

/**
 * All that the interface may already ask for and that nothing answers yet. Whoever builds a channel writes its
 * handler in the area's file and takes the name from here: the compiler wants each name in exactly one place.
 */
export const notBuilt = {
  workspace: later(
    'workspace',
    'portableSource',
    'portableLocationProblem',
    'exportPortable',
    'previewPortable',
    'confirmPortable',
    'cancelPortable',
    'openPortableFolder',
    'createBackup',
    'restoreBackup',
    'importBackup',
    'importAtticusBackup',
    'exportBackup',
    'deleteDirectory',
  ),
  app: later(
    'app',
    'getLinuxInstallStatus',
    'installLinux',
    'checkForUpdates',
    'downloadUpdate',
    'setInstallOnQuit',
  ),
  // With it comes the way back from a restore that was cut short: until then safety/restore.ts keeps such a
  // workspace closed.
  recovery: {
    restoreLatestBackup: async (): Promise<ActionAnswer> => ({
      ok: false,
      error: 'Restoring a backup is not built yet. Your library and its backups have been left as they are.',
    }),
  },
  search: later('search', 'getWorkspaceCorpus'),
  documents: later(
    'documents',
    'importDocuments',
    'listRevisions',
    'restoreRevision',
    'analyzeBookManuscript',
    'cancelBookManuscriptImport',
    'confirmBookManuscriptImport',
  ),
  activity: later('activity', 'list', 'restore', 'clear'),
  style: later('style', 'analyze'),
  entityRichText: later('entityRichText', 'resolve'),
  characters: later('characters', 'list', 'save', 'delete'),
  locations: later('locations', 'list', 'save', 'move', 'delete'),
  timeline: later('timeline', 'list', 'save', 'delete', 'reorder'),
  secrets: later('secrets', 'list', 'save', 'delete'),
  tags: {
    ...later('tags', 'detail', 'list', 'create', 'rename', 'recolor', 'delete'),
    assignment: { state: refuse, save: refuse },
    legacy: { review: refuse },
  },
  references: later('references', 'list', 'get', 'books', 'save', 'delete', 'mentions', 'resolveMention'),
  items: later('items', 'list', 'listProject', 'get', 'save', 'delete'),
  organizations: later('organizations', 'list', 'save', 'delete'),
  authors: later(
    'authors',
    'list',
    'save',
    'delete',
    'listDocumentAuthors',
    'listAuthorDocuments',
    'listLinks',
    'setDocumentAuthors',
  ),
  links: later('links', 'characterTargets', 'list', 'listProject', 'create', 'update', 'delete'),
  comments: later('comments', 'list', 'countBook', 'create', 'update', 'delete', 'restore'),
  graph: later('graph', 'getWorkspaceSnapshot', 'resolveNode', 'getSnapshot'),
  media: later(
    'media',
    'list',
    'listPage',
    'get',
    'import',
    'rename',
    'delete',
    'pickFiles',
    'reveal',
    'readImageDataUrl',
    'readBookCardCover',
    'readCoverPreview',
  ),
  export: later('export', 'book', 'pickExportPath'),
  ai: later('ai', 'testProvider', 'generateText', 'analyzeManuscript'),
  aiMemory: later('aiMemory', 'list', 'create', 'delete'),
};
