/**
 * All features that the author can switch on and off. Their ids are stored in workspaces and in plugins.json, and must
 * never change. Names and descriptions may.
 */
import type { ProjectType } from '../records/enumerations';

/**
 * "other" is the answer for a workspace with several packs, so a single pack cannot claim it.
 */
export type WorkflowMode = Exclude<ProjectType, 'nonfiction'>;

/** A section of the workspace that can be switched on and off independently of packs. */
export interface WorkspaceFeature {
  /**
   * Has to start with "feature:". The prefix decides in which map resolveFeatureIdFromPluginId
   * looks, and it keeps parsePluginKey from cutting the id at its colon.
   */
  id: string;
  /**
   * Has to be a key of navIcons. getEnabledNavItems goes through those keys, so a feature with
   * another navKey would be enabled without appearing in the navigation.
   */
  navKey: string;
  /**
   * Shown as the label of the section. It may differ from the id: "feature:worldbuilding" is
   * labelled "Locations" and "feature:timeline" is labelled "Events".
   */
  name: string;
  description: string;
  category: 'writing' | 'story' | 'workspace';
  /**
   * Takes effect when a default list is built, not when a stored list is read, so changing it does
   * not switch the feature in a list that is merely normalised.
   */
  defaultEnabled: boolean;
  /** The ids of this feature in older versions, where it belonged to several plugin packs and had an id in each. */
  legacyPluginIds: readonly string[];
}

/**
 * A part of a pack or a standalone plugin. In a list of enabled ids it appears under a key made of
 * the owner's id and its own.
 */
export interface PluginSubFeature {
  /**
   * Unique within its owner only. "notes" occurs in three packs, and the owner's id tells
   * "blog:notes" from "newsletter:notes".
   */
  id: string;
  name: string;
  description: string;
  /**
   * For a pack, this has to be the navKey of the feature that the combined key resolves to.
   * "blog:posts" leads to "feature:blog-posts", so its navKey is "blog-posts" and not "posts".
   */
  navKey: string;
  /**
   * Decides whether choosing the pack in onboarding brings this part along. Migrating one of the
   * oldest modes ignores it and takes all parts of the pack.
   */
  defaultEnabled: boolean;
}

/** A preset for one kind of writing. It determines the workflow of a workspace, and enables the features for it. */
interface PluginPack {
  /**
   * Stored alone to mark the pack as enabled, and before the colon in the keys of its parts, so it
   * must not contain a colon itself. The migration rules also name packs by these ids.
   */
  id: string;
  name: string;
  description: string;
  /**
   * Besides putting the pack into the default list, this marks the pack that migration adds to an
   * old list in which it finds none. If several have it, the first in the table is taken.
   */
  defaultEnabled: boolean;
  /**
   * Passed on to onboarding. isPackEnabled does not look at it, unlike the check for standalone
   * plugins.
   */
  status: string;
  /**
   * Used when this is the one enabled pack. With two or more, getActiveWorkflowMode returns
   * "other" without reading it.
   */
  workflowMode: Exclude<WorkflowMode, 'other'>;
  /**
   * Their order is the order in which getPackDefaultFeatureIds returns the features.
   */
  subFeatures: readonly PluginSubFeature[];
}

/** A plugin that adds a whole section. */
interface StandalonePlugin {
  /**
   * What lists of enabled ids contain. It is separate from navKey, and the two differ for the
   * graph: the plugin is "graph-view" and the section "graph".
   */
  id: string;
  name: string;
  description: string;
  defaultEnabled: boolean;
  /**
   * Any value but "available" makes canUseStandalonePlugin return false, which also hides the
   * section, even if the id is in the list.
   */
  status: string;
  navKey: string;
  /**
   * May be left out, which the functions that read it treat as an empty list.
   */
  subFeatures?: readonly PluginSubFeature[];
}

/** A plugin that adds tools to existing screens. */
interface ExtensionPlugin {
  /**
   * Any id in this table counts as a tool for the whole installation, with no exceptions like
   * those for standalone plugins.
   */
  id: string;
  name: string;
  description: string;
  category: 'Analysis' | 'AI' | 'Organization' | 'Publish' | 'Editing';
  /**
   * Passed on to onboarding, but not considered by isExtensionPluginEnabled, which looks for the
   * id alone.
   */
  status: string;
  defaultEnabled: boolean;
}

/**
 * The order here sets the order of features in default lists, not in the navigation, which follows
 * navIcons. A new feature therefore needs an entry there too. An older id may stand under one
 * feature only, because the lookup built from these lists keeps a single feature for each id.
 */
export const workspaceFeatures: readonly WorkspaceFeature[] = [
  {
    id: 'feature:items',
    navKey: 'items',
    name: 'Items',
    description: 'Objects and artifacts in your story.',
    category: 'story',
    defaultEnabled: true,
    legacyPluginIds: ['author-worldbuilder:items'],
  },
  {
    id: 'feature:manuscripts',
    navKey: 'manuscripts',
    name: 'Books',
    description: 'Books, chapters, and the writing editor.',
    category: 'writing',
    defaultEnabled: true,
    legacyPluginIds: ['author-worldbuilder:manuscripts', 'serial-fiction:manuscripts'],
  },
  {
    id: 'feature:blog-posts',
    navKey: 'blog-posts',
    name: 'Blog Posts',
    description: 'Write articles for your blog — standalone pieces or posts that promote your books.',
    category: 'writing',
    defaultEnabled: false,
    legacyPluginIds: ['blog:posts'],
  },
  {
    id: 'feature:newsletter-issues',
    navKey: 'newsletter-issues',
    name: 'Newsletters',
    description: 'Plan and draft email newsletters as part of your author marketing strategy.',
    category: 'writing',
    defaultEnabled: false,
    legacyPluginIds: ['newsletter:issues'],
  },
  {
    id: 'feature:worldbuilding',
    navKey: 'worldbuilding',
    name: 'Locations',
    description: 'Places and settings for your story world.',
    category: 'story',
    defaultEnabled: true,
    legacyPluginIds: ['author-worldbuilder:worldbuilding'],
  },
  {
    id: 'feature:characters',
    navKey: 'characters',
    name: 'Characters',
    description: 'Character profiles, roles, and relationships.',
    category: 'story',
    defaultEnabled: true,
    legacyPluginIds: ['author-worldbuilder:characters', 'serial-fiction:characters'],
  },
  {
    id: 'feature:authors',
    navKey: 'authors',
    name: 'Authors',
    description: 'Author profiles, social links, and book attribution.',
    category: 'story',
    defaultEnabled: true,
    legacyPluginIds: ['author-worldbuilder:authors'],
  },
  {
    id: 'feature:timeline',
    navKey: 'timeline',
    name: 'Events',
    description: 'Ordered story events with free-text dates.',
    category: 'story',
    defaultEnabled: true,
    legacyPluginIds: ['author-worldbuilder:timeline', 'serial-fiction:timeline'],
  },
  {
    id: 'feature:research',
    navKey: 'research',
    name: 'Research',
    description: 'Reference material and source notes.',
    category: 'story',
    defaultEnabled: true,
    legacyPluginIds: ['author-worldbuilder:research'],
  },
  {
    id: 'feature:notes',
    navKey: 'notes',
    name: 'Notes',
    description: 'Free-form notes and ideas for your project.',
    category: 'workspace',
    defaultEnabled: true,
    legacyPluginIds: ['author-worldbuilder:notes', 'blog:notes', 'newsletter:notes'],
  },
];

/**
 * Onboarding offers the packs in this order, and the list built from its answers follows it as
 * well. Each sub-feature key, such as "serial-fiction:timeline", is also listed in legacyPluginIds
 * of the matching feature. A sub-feature added without that would not resolve to a feature, and
 * enabling the pack would not switch it on.
 */
export const pluginPacks: readonly PluginPack[] = [
  {
    id: 'author-worldbuilder',
    name: 'Author & Worldbuilder',
    description: 'Long-form fiction with manuscripts, worldbuilding, characters, timeline, and research.',
    defaultEnabled: true,
    status: 'available',
    workflowMode: 'novel',
    subFeatures: [
      {
        id: 'items',
        name: 'Items',
        description: 'Objects and artifacts in your story.',
        navKey: 'items',
        defaultEnabled: true,
      },
      {
        id: 'manuscripts',
        name: 'Books',
        description: 'Books, chapters, and the writing editor.',
        navKey: 'manuscripts',
        defaultEnabled: true,
      },
      {
        id: 'worldbuilding',
        name: 'Locations',
        description: 'Places and settings for your story world.',
        navKey: 'worldbuilding',
        defaultEnabled: true,
      },
      {
        id: 'characters',
        name: 'Characters',
        description: 'Character profiles, roles, and relationships.',
        navKey: 'characters',
        defaultEnabled: true,
      },
      {
        id: 'authors',
        name: 'Authors',
        description: 'Author profiles, social links, and book attribution.',
        navKey: 'authors',
        defaultEnabled: true,
      },
      {
        id: 'timeline',
        name: 'Events',
        description: 'Ordered story events with free-text dates (not auto-sorted by time).',
        navKey: 'timeline',
        defaultEnabled: true,
      },
      {
        id: 'research',
        name: 'Research',
        description: 'Reference material and source notes.',
        navKey: 'research',
        defaultEnabled: true,
      },
      {
        id: 'notes',
        name: 'Notes',
        description: 'Free-form notes and ideas for your project.',
        navKey: 'notes',
        defaultEnabled: true,
      },
    ],
  },
  {
    id: 'blog',
    name: 'Blog',
    description: 'Posts and series for personal blogs and long-form articles.',
    defaultEnabled: false,
    status: 'available',
    workflowMode: 'blog',
    subFeatures: [
      {
        id: 'posts',
        name: 'Posts',
        description: 'Write and manage blog posts and series.',
        navKey: 'blog-posts',
        defaultEnabled: true,
      },
      {
        id: 'notes',
        name: 'Notes',
        description: 'Draft ideas and outlines.',
        navKey: 'notes',
        defaultEnabled: true,
      },
    ],
  },
  {
    id: 'newsletter',
    name: 'Newsletter',
    description: 'Issues and publications for email newsletter writing.',
    defaultEnabled: false,
    status: 'available',
    workflowMode: 'newsletter',
    subFeatures: [
      {
        id: 'issues',
        name: 'Issues',
        description: 'Write and manage newsletter issues.',
        navKey: 'newsletter-issues',
        defaultEnabled: true,
      },
      {
        id: 'notes',
        name: 'Notes',
        description: 'Draft ideas and outlines.',
        navKey: 'notes',
        defaultEnabled: true,
      },
    ],
  },
  {
    id: 'serial-fiction',
    name: 'Serial Fiction',
    description: 'Episodic releases with series and episode labels.',
    defaultEnabled: false,
    status: 'available',
    workflowMode: 'serial',
    subFeatures: [
      {
        id: 'manuscripts',
        name: 'Series',
        description: 'Serials, chapters, and the writing editor.',
        navKey: 'manuscripts',
        defaultEnabled: true,
      },
      {
        id: 'characters',
        name: 'Characters',
        description: 'Character profiles and arcs.',
        navKey: 'characters',
        defaultEnabled: true,
      },
      {
        id: 'timeline',
        name: 'Events',
        description: 'Ordered episode and story events with free-text dates.',
        navKey: 'timeline',
        defaultEnabled: true,
      },
    ],
  },
];

/**
 * A plugin added here counts as a tool of the whole installation unless its id is also put into
 * WORKSPACE_SCOPED_STANDALONE_IDS. At present that makes writing-stats and graph-view tools, and
 * the other four belong to a workspace. Each navKey needs an entry in navIcons for its section to
 * appear.
 */
export const standalonePlugins: readonly StandalonePlugin[] = [
  {
    id: 'tags',
    name: 'Tags',
    description: 'Organize story elements with reusable workspace tags.',
    defaultEnabled: true,
    status: 'available',
    navKey: 'tags',
  },
  {
    id: 'reference-library',
    name: 'Reference Library',
    description: 'Reusable creative text across the workspace.',
    defaultEnabled: true,
    status: 'available',
    navKey: 'reference-library',
  },
  {
    id: 'library',
    name: 'Library',
    description: 'Imported Markdown, text files, and reference documents.',
    defaultEnabled: true,
    status: 'available',
    navKey: 'library',
  },
  {
    id: 'media',
    name: 'Media',
    description: 'Images, mood boards, and visual references.',
    defaultEnabled: false,
    status: 'available',
    navKey: 'media',
  },
  {
    id: 'writing-stats',
    name: 'Stats & Journey',
    description: 'Your writing history, your author journey, and the themes you earn along the way.',
    defaultEnabled: true,
    status: 'available',
    navKey: 'writing-stats',
  },
  {
    id: 'graph-view',
    name: 'Graph View',
    description: 'Visual map of links between books, characters, and notes.',
    defaultEnabled: false,
    status: 'available',
    navKey: 'graph',
  },
];

/**
 * These plugins have no navKey and add no section. The two lists of AI plugins below repeat some
 * of these ids as plain text, so they have to be kept in step with this table.
 */
export const extensionPlugins: readonly ExtensionPlugin[] = [
  {
    id: 'style-analyzer',
    name: 'Style Analyzer',
    description: 'Build a local writing style profile from your drafts.',
    category: 'Analysis',
    status: 'available',
    defaultEnabled: true,
  },
  {
    id: 'ollama-assistant',
    name: 'Local AI (Ollama)',
    description: 'Connect a local model for drafting and rewriting.',
    category: 'AI',
    status: 'available',
    defaultEnabled: true,
  },
  {
    id: 'entity-links',
    name: 'Entity Links',
    description: 'Connect books, chapters, characters, and notes.',
    category: 'Organization',
    status: 'available',
    defaultEnabled: true,
  },
  {
    id: 'export-html',
    name: 'HTML Export',
    description: 'Export a manuscript as a styled HTML file.',
    category: 'Publish',
    status: 'available',
    defaultEnabled: true,
  },
  {
    id: 'export-pdf',
    name: 'PDF Export',
    description: 'Export a fixed-layout PDF with custom trim sizes.',
    category: 'Publish',
    status: 'available',
    defaultEnabled: true,
  },
  {
    id: 'export-epub',
    name: 'ePUB Export',
    description: 'Beautiful ePUB packages for e-readers and stores.',
    category: 'Publish',
    status: 'available',
    defaultEnabled: true,
  },
  {
    id: 'manuscript-analysis',
    name: 'AI Manuscript Analysis',
    description: 'Deep editorial suggestions across your full manuscript.',
    category: 'AI',
    status: 'available',
    defaultEnabled: true,
  },
  {
    id: 'grammar-check',
    name: 'Grammar & Clarity',
    description: 'Rule-based grammar, clarity, and consistency checks on your draft.',
    category: 'Editing',
    status: 'available',
    defaultEnabled: true,
  },
];

/** Standalone plugins that are enabled for one workspace. The others are enabled for the whole installation. */
export const WORKSPACE_SCOPED_STANDALONE_IDS: ReadonlySet<string> = new Set([
  'library',
  'media',
  'reference-library',
  'tags',
]);

/** AI text generation is allowed if at least one of these plugins is enabled. */
export const AI_GENERATION_PLUGIN_IDS: readonly string[] = ['ollama-assistant', 'manuscript-analysis'];

/** The plugins that one switch turns on or off together. */
export const AI_EXTENSION_PLUGIN_IDS: readonly string[] = [
  'ollama-assistant',
  'manuscript-analysis',
  'grammar-check',
];

/**
 * Both maps are built once, when the module is loaded, from tables that do not change afterwards.
 */
const featureById = new Map(workspaceFeatures.map((feature) => [feature.id, feature]));
/**
 * Turns the lists of older ids around: "author-worldbuilder:notes", "blog:notes" and
 * "newsletter:notes" all lead to "feature:notes". The const assertion types each pair as a tuple,
 * which the Map constructor needs. If an id stood under two features, the later one would win.
 */
const legacyToFeatureId = new Map(
  workspaceFeatures.flatMap((feature) =>
    feature.legacyPluginIds.map((legacyId) => [legacyId, feature.id] as const),
  ),
);

/**
 * Knows current ids only. "blog:notes" gives undefined here, so applyWorkspaceFeatureToggle
 * returns the list unchanged for it; convert such an id with resolveFeatureIdFromPluginId first.
 */
export const getWorkspaceFeatureById = (featureId: string) => featureById.get(featureId);

/**
 * Returns a new array in table order on each call, so a caller may sort or change it without
 * touching the table.
 */
export const getWorkspaceFeatureIds = (): string[] => workspaceFeatures.map((feature) => feature.id);

/**
 * Gives 8 of the 10 features, as blog posts and newsletters come with their own packs.
 */
export const getDefaultWorkspaceFeatureIds = (): string[] =>
  workspaceFeatures.filter((feature) => feature.defaultEnabled).map((feature) => feature.id);

/** Returns the id of a feature for its current or an older id, and undefined for anything else. */
export const resolveFeatureIdFromPluginId = (pluginId: string): string | undefined =>
  pluginId.startsWith('feature:') ? featureById.get(pluginId)?.id : legacyToFeatureId.get(pluginId);

/**
 * Returns undefined for an id that is no pack. Migration relies on this when it passes the
 * function to some() to find out whether a list contains a pack.
 */
export const getPackById = (packId: string) => pluginPacks.find((pack) => pack.id === packId);

/**
 * Searches by plugin id and not by section key, so "graph-view" is found and "graph" is not.
 */
export const getStandaloneById = (pluginId: string) =>
  standalonePlugins.find((plugin) => plugin.id === pluginId);

/**
 * isAppLevelToolPluginId takes any match as proof of a tool, so an id used here must not also name
 * a plugin that belongs to a workspace.
 */
export const getExtensionById = (pluginId: string) =>
  extensionPlugins.find((plugin) => plugin.id === pluginId);

/**
 * Joins "blog" and "posts" to "blog:posts". The colon has to match the keys written out in
 * legacyPluginIds and the cut in parsePluginKey; with another separator the parts of packs would
 * no longer resolve to their features.
 */
export const subFeatureKey = (packId: string, subFeatureId: string): string => `${packId}:${subFeatureId}`;
