/**
 * The pages that other folders provide, and the right sidebar. They are lazy: their code is loaded when they are first
 * shown, or before that while the window is idle.
 */
import { lazy } from './pages/fetchedPages';

export const pages = {
  DashboardPage: lazy(async () => ({ default: (await import('../books/home/DashboardPage')).DashboardPage })),
  SettingsPage: lazy(async () => ({
    default: (await import('../settings/SettingsPage')).SettingsPage,
  })),
  ProjectPage: lazy(async () => ({ default: (await import('../books/bookPage/ProjectPage')).ProjectPage })),
  ManuscriptsPage: lazy(async () => ({
    default: (await import('../books/library/ManuscriptsPage')).ManuscriptsPage,
  })),
  PostsPage: lazy(async () => ({ default: (await import('../books/posts/PostsPage')).PostsPage })),
  LibraryPage: lazy(async () => ({
    default: (await import('../library/documents/LibraryPage')).LibraryPage,
  })),
  TagsWorkspace: lazy(async () => ({
    default: (await import('../storybible/tags/TagsWorkspace')).TagsWorkspace,
  })),
  ReferenceLibraryWorkspace: lazy(async () => ({
    default: (await import('../library/references/ReferenceLibraryWorkspace')).ReferenceLibraryWorkspace,
  })),
  ItemsWorkspace: lazy(async () => ({
    default: (await import('../storybible/items/ItemsWorkspace')).ItemsWorkspace,
  })),
  GraphViewPage: lazy(async () => ({ default: (await import('../graph/GraphViewPage')).GraphViewPage })),
  LocationsTab: lazy(async () => ({
    default: (await import('../storybible/locations/LocationsTab')).LocationsTab,
  })),
  OrganizationsTab: lazy(async () => ({
    default: (await import('../storybible/records/OrganizationsTab')).OrganizationsTab,
  })),
  SecretsTab: lazy(async () => ({
    default: (await import('../storybible/records/SecretsTab')).SecretsTab,
  })),
  ContributorsWorkspace: lazy(async () => ({
    default: (await import('../storybible/contributors/ContributorsWorkspace')).ContributorsWorkspace,
  })),
  CharactersWorkspace: lazy(async () => ({
    default: (await import('../storybible/characters/CharactersWorkspace')).CharactersWorkspace,
  })),
  WorkspaceDocumentsPage: lazy(async () => ({
    default: (await import('../books/research/WorkspaceDocumentsPage')).WorkspaceDocumentsPage,
  })),
  NotesPage: lazy(async () => ({ default: (await import('../library/notes/NotesPage')).NotesPage })),
  TimelineTab: lazy(async () => ({
    default: (await import('../storybible/timeline/TimelineTab')).TimelineTab,
  })),
  MediaPage: lazy(async () => ({ default: (await import('../library/media/MediaPage')).MediaPage })),
  PluginsPage: lazy(async () => ({
    default: (await import('../settings/plugins/PluginsPage')).PluginsPage,
  })),
  WritingStatsPage: lazy(async () => ({
    default: (await import('../journey/stats/WritingStatsPage')).WritingStatsPage,
  })),
  ActivityPage: lazy(async () => ({
    default: (await import('../library/activity/ActivityPage')).ActivityPage,
  })),
  AboutPage: lazy(async () => ({ default: (await import('../settings/about/AboutPage')).AboutPage })),
  HelpPage: lazy(async () => ({ default: (await import('../settings/help/HelpPage')).HelpPage })),
  GeneratedTitlePagePanel: lazy(async () => ({
    default: (await import('../books/titlePage/GeneratedTitlePagePanel')).GeneratedTitlePagePanel,
  })),
  PartEditorPanel: lazy(async () => ({
    default: (await import('../books/parts/PartEditorPanel')).PartEditorPanel,
  })),
  WritingPage: lazy(async () => ({ default: (await import('./pages/WritingPage')).WritingPage })),
};

export const LazyRightSidebar = lazy(async () => ({
  default: (await import('./rail/RightSidebar')).RightSidebar,
}));
