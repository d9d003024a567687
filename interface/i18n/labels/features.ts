/** Names and descriptions of features and plugins. An id without a translation gets `fallback`. */
import type { Translator } from '../translate';

type Roots = Record<string, string>;
type Field = 'name' | 'description';

const workspaceFeatureTranslationRoot: Roots = {
  'feature:manuscripts': 'plugins.features.manuscripts',
  'feature:blog-posts': 'plugins.features.blogPosts',
  'feature:newsletter-issues': 'plugins.features.newsletters',
  'feature:worldbuilding': 'plugins.features.worldbuilding',
  'feature:characters': 'plugins.features.characters',
  'feature:items': 'plugins.features.items',
  'feature:authors': 'plugins.features.authors',
  'feature:timeline': 'plugins.features.timeline',
  'feature:research': 'plugins.features.research',
  'feature:notes': 'plugins.features.notes',
};

const packIdToTranslationRoot: Roots = {
  'author-worldbuilder': 'plugins.packs.authorWorldbuilder',
  blog: 'plugins.packs.blog',
  newsletter: 'plugins.packs.newsletter',
  'serial-fiction': 'plugins.packs.serialFiction',
};

const standaloneIdToRoot: Roots = {
  tags: 'plugins.standalone.tags',
  'reference-library': 'references',
  library: 'plugins.standalone.library',
  media: 'plugins.standalone.media',
  'graph-view': 'plugins.standalone.graph',
  graph: 'plugins.standalone.graph',
  'writing-stats': 'plugins.standalone.writingStats',
};

const extensionIdToRoot: Roots = {
  'style-analyzer': 'plugins.extensions.styleAnalyzer',
  'ollama-assistant': 'plugins.extensions.localAi',
  'entity-links': 'plugins.extensions.entityLinks',
  'export-html': 'plugins.extensions.htmlExport',
  'export-pdf': 'plugins.extensions.pdfExport',
  'export-epub': 'plugins.extensions.epubExport',
  'manuscript-analysis': 'plugins.extensions.aiAnalysis',
  'grammar-check': 'plugins.extensions.grammar',
};

const extensionCategories: Roots = {
  Analysis: 'plugins.categories.analysis',
  AI: 'plugins.categories.ai',
  Organization: 'plugins.categories.organization',
  Publish: 'plugins.categories.publish',
  Editing: 'plugins.categories.editing',
};

const translate = (roots: Roots, id: string, path: string, t: Translator, fallback: string): string =>
  Object.hasOwn(roots, id) ? t(`${roots[id]}.${path}`) : fallback;

export const translateWorkspaceFeatureName = (
  feature: { id: string },
  t: Translator,
  fallback: string,
): string => translate(workspaceFeatureTranslationRoot, feature.id, 'name', t, fallback);

export const translateWorkspaceFeatureDescription = (
  feature: { id: string },
  t: Translator,
  fallback: string,
): string => translate(workspaceFeatureTranslationRoot, feature.id, 'description', t, fallback);

export const translatePluginPackName = (packId: string, t: Translator, fallback: string): string =>
  translate(packIdToTranslationRoot, packId, 'name', t, fallback);

export const translatePluginPackDescription = (packId: string, t: Translator, fallback: string): string =>
  translate(packIdToTranslationRoot, packId, 'description', t, fallback);

/** With an empty `fallback`, the result is empty if the id is not that of a standalone plugin. */
export const translateStandalonePlugin = (
  pluginId: string,
  field: Field,
  t: Translator,
  fallback: string,
): string => translate(standaloneIdToRoot, pluginId, field, t, fallback);

export const translateStandaloneSubFeatureName = (
  standaloneId: string,
  subFeatureId: string,
  t: Translator,
  fallback: string,
): string => translate(standaloneIdToRoot, standaloneId, `${subFeatureId}.name`, t, fallback);

export const translateStandaloneSubFeatureDescription = (
  standaloneId: string,
  subFeatureId: string,
  t: Translator,
  fallback: string,
): string => translate(standaloneIdToRoot, standaloneId, `${subFeatureId}.description`, t, fallback);

export const translateExtensionPlugin = (
  pluginId: string,
  field: Field,
  t: Translator,
  fallback: string,
): string => translate(extensionIdToRoot, pluginId, field, t, fallback);

export const translateExtensionCategory = (category: string, t: Translator): string =>
  Object.hasOwn(extensionCategories, category) ? t(extensionCategories[category] ?? category) : category;
