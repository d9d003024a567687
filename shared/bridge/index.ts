import { ai, aiMemory, style } from './ai';
import { analytics, app, find, recovery } from './application';
import type { HandlersOf, Operations } from './define';
import { activity, comments, documents } from './documents';
import { references, tags } from './library';
import { bookExport, graph, media } from './media';
import {
  authors,
  characters,
  entityRichText,
  items,
  links,
  locations,
  organizations,
  secrets,
  timeline,
} from './storyBible';
import { plugins, project, search, workspace } from './workspace';

export { discoveryDiagnostics } from './workspace';

/** All requests and events of the bridge, in the order of the properties of `window.lorewick`. */
export const bridge = {
  find,
  analytics,
  workspace,
  app,
  recovery,
  search,
  documents,
  activity,
  style,
  entityRichText,
  characters,
  locations,
  timeline,
  secrets,
  tags,
  references,
  items,
  organizations,
  authors,
  links,
  comments,
  graph,
  media,
  project,
  plugins,
  export: bookExport,
  ai,
  aiMemory,
};

export type Lorewick = {
  readonly platform: 'darwin' | 'win32' | 'linux';
  readonly phase: 'phase-10';
} & Operations<typeof bridge>;

export type Handlers<Sender = unknown> = HandlersOf<typeof bridge, Sender>;
