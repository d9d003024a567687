import type { en } from '../en';
import { elAbout } from './about';
import { elAi } from './ai';
import { elAppInfo } from './appInfo';
import { elArticlePublication } from './articlePublication';
import { elArticleStatus } from './articleStatus';
import { elAuthorJourney } from './authorJourney';
import { elAuthors } from './authors';
import { elBook } from './book';
import { elCommon } from './common';
import { elDocumentLabels } from './documentLabels';
import { elEditor } from './editor';
import { elHelp } from './help';
import { elHomeWidgets } from './homeWidgets';
import { elItems } from './items';
import { elLabels } from './labels';
import { elLegalContent } from './legalContent';
import { elLinks } from './links';
import { elManuscriptKinds } from './manuscriptKinds';
import { elManuscriptStatuses } from './manuscriptStatuses';
import { elMisc } from './misc';
import { elNav } from './nav';
import { elPages } from './pages';
import { elPlugins } from './plugins';
import { elProjectTypes } from './projectTypes';
import { elRecovery } from './recovery';
import { elReferences } from './references';
import { elSettings } from './settings';
import { elStoryBible } from './storyBible';
import { elTags } from './tags';
import { elTerminology } from './terminology';
import { elThemes } from './themes';

/**
 * Each section has its own file, with `export const elNav: typeof enNav = {...}`: a missing or an extra key doesn't
 * compile.
 */
export const el: typeof en = {
  appInfo: elAppInfo,
  tags: elTags,
  references: elReferences,
  items: elItems,
  about: elAbout,
  help: elHelp,
  common: elCommon,
  nav: elNav,
  settings: elSettings,
  homeWidgets: elHomeWidgets,
  recovery: elRecovery,
  themes: elThemes,
  pages: elPages,
  documentLabels: elDocumentLabels,
  articleStatus: elArticleStatus,
  articlePublication: elArticlePublication,
  manuscriptKinds: elManuscriptKinds,
  manuscriptStatuses: elManuscriptStatuses,
  projectTypes: elProjectTypes,
  plugins: elPlugins,
  terminology: elTerminology,
  storyBible: elStoryBible,
  book: elBook,
  authors: elAuthors,
  ai: elAi,
  editor: elEditor,
  links: elLinks,
  misc: elMisc,
  labels: elLabels,
  legalContent: elLegalContent,
  authorJourney: elAuthorJourney,
};
