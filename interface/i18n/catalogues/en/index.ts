import { enAbout } from './about';
import { enAi } from './ai';
import { enAppInfo } from './appInfo';
import { enArticlePublication } from './articlePublication';
import { enArticleStatus } from './articleStatus';
import { enAuthorJourney } from './authorJourney';
import { enAuthors } from './authors';
import { enBook } from './book';
import { enCommon } from './common';
import { enDocumentLabels } from './documentLabels';
import { enEditor } from './editor';
import { enHelp } from './help';
import { enHomeWidgets } from './homeWidgets';
import { enItems } from './items';
import { enLabels } from './labels';
import { enLegalContent } from './legalContent';
import { enLinks } from './links';
import { enManuscriptKinds } from './manuscriptKinds';
import { enManuscriptStatuses } from './manuscriptStatuses';
import { enMisc } from './misc';
import { enNav } from './nav';
import { enPages } from './pages';
import { enPlugins } from './plugins';
import { enProjectTypes } from './projectTypes';
import { enRecovery } from './recovery';
import { enReferences } from './references';
import { enSettings } from './settings';
import { enStoryBible } from './storyBible';
import { enTags } from './tags';
import { enTerminology } from './terminology';
import { enThemes } from './themes';

export const en = {
  appInfo: enAppInfo,
  tags: enTags,
  references: enReferences,
  items: enItems,
  about: enAbout,
  help: enHelp,
  common: enCommon,
  nav: enNav,
  settings: enSettings,
  homeWidgets: enHomeWidgets,
  recovery: enRecovery,
  themes: enThemes,
  pages: enPages,
  documentLabels: enDocumentLabels,
  articleStatus: enArticleStatus,
  articlePublication: enArticlePublication,
  manuscriptKinds: enManuscriptKinds,
  manuscriptStatuses: enManuscriptStatuses,
  projectTypes: enProjectTypes,
  plugins: enPlugins,
  terminology: enTerminology,
  storyBible: enStoryBible,
  book: enBook,
  authors: enAuthors,
  ai: enAi,
  editor: enEditor,
  links: enLinks,
  misc: enMisc,
  labels: enLabels,
  legalContent: enLegalContent,
  authorJourney: enAuthorJourney,
};
