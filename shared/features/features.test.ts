/*
 * Checks the registry of switchable features and plugins, and the functions that read, convert and
 * split lists of enabled ids. The cases run on the real tables instead of fixtures, so editing a
 * table can change an expected list or count here. Lists are written as one string of ids
 * separated by spaces and compared with their order, because the order of a stored list is part of
 * what is checked. The first group ties the tables to each other, and the later ones cover
 * defaults, migration, toggling, scopes, sections and onboarding.
 */
import { describe, expect, test } from 'vitest';
import {
  applyWorkspaceFeatureToggle,
  getAllPluginIds,
  getDefaultAppToolPluginIds,
  getDefaultEnabledPluginIds,
  getPackDefaultFeatureIds,
  isAppLevelToolPluginId,
  migrateLegacyPluginIds,
  normalizeEnabledPluginIds,
  parsePluginKey,
  splitPluginIdsByScope,
} from './rules';
import {
  buildEnabledPluginIdsFromSelection,
  canUseStandalonePlugin,
  getActiveWorkflowMode,
  getEnabledNavItems,
  getOnboardingPluginItems,
  isNavSectionEnabled,
  isPackEnabled,
  isStandaloneSubFeatureEnabled,
  isSubFeatureEnabled,
  isWorkspaceFeatureEnabled,
  navIcons,
} from './sections';
import {
  getStandaloneById,
  getWorkspaceFeatureIds,
  pluginPacks,
  resolveFeatureIdFromPluginId,
  standalonePlugins,
  subFeatureKey,
  workspaceFeatures,
} from './tables';

/**
 * Dropping empty pieces lets an empty text stand for an empty list; split alone would give a list
 * with one empty id.
 */
const ids = (text: string) => text.split(' ').filter(Boolean);

/**
 * The order is that of workspaceFeatures and also that of the sub-features of the author pack.
 * Both are compared with this list, so the two tables have to be reordered together.
 */
const AUTHOR_FEATURES = ids(
  'feature:items feature:manuscripts feature:worldbuilding feature:characters feature:authors feature:timeline feature:research feature:notes',
);
/**
 * Packs come first, then features, standalone plugins and extensions, as
 * getDefaultEnabledPluginIds joins them.
 */
const DEFAULTS = [
  'author-worldbuilder',
  ...AUTHOR_FEATURES,
  ...ids('tags reference-library library writing-stats style-analyzer ollama-assistant entity-links'),
  ...ids('export-html export-pdf export-epub manuscript-analysis grammar-check'),
];

describe('the registry', () => {
  test('holds together: every pack sub-feature and every section leads to a feature or a plugin', () => {
    // The section that a pack names and the feature that its stored key converts to must agree.
    // For example, "blog:posts" names the section "blog-posts" and resolves to
    // "feature:blog-posts", whose navKey is the same.
    for (const pack of pluginPacks)
      for (const sub of pack.subFeatures)
        expect(workspaceFeatures.find(({ navKey }) => navKey === sub.navKey)?.id).toBe(
          resolveFeatureIdFromPluginId(subFeatureKey(pack.id, sub.id)),
        );
    // A current id must resolve to itself, or normalising a list a second time could change it.
    expect(getWorkspaceFeatureIds().map(resolveFeatureIdFromPluginId)).toEqual(getWorkspaceFeatureIds());
    // Cutting 8 characters removes "feature:", so this also requires a feature id to end in its
    // section key. Plugins give their navKey instead, since "graph-view" leads to "graph".
    const sections = [
      ...getWorkspaceFeatureIds().map((id) => id.slice(8)),
      ...standalonePlugins.map((p) => p.navKey),
    ];
    expect(sections.sort()).toEqual(Object.keys(navIcons).sort());
    // 10 features, 4 packs with 15 sub-feature keys, 6 standalone plugins and 8 extensions make
    // 43.
    expect(getAllPluginIds()).toHaveLength(43);
    // Features are not offered by themselves: 4 packs, 6 standalone plugins and 8 extensions make
    // 18.
    expect(getOnboardingPluginItems()).toHaveLength(18);
  });

  // An unknown id with the prefix and the bare id of a pack both give undefined, which lets
  // normalising keep them as they are.
  test.each([
    ['feature:notes', 'feature:notes'],
    ['newsletter:notes', 'feature:notes'],
    ['feature:nothing', undefined],
    ['blog', undefined],
  ])('reads %s as the feature %s', (id, feature) => expect(resolveFeatureIdFromPluginId(id)).toBe(feature));

  test('tells the graph section from its plugin', () => {
    expect(getStandaloneById('graph')).toBeUndefined();
    expect(getStandaloneById('graph-view')?.navKey).toBe('graph');
  });
});

test('the defaults are the stored ones, in their order', () => {
  expect(getDefaultEnabledPluginIds()).toEqual(DEFAULTS);
  // The first 12 defaults belong to the workspace: one pack, 8 features, and tags,
  // reference-library and library. The tools start at writing-stats.
  expect(getDefaultAppToolPluginIds()).toEqual(DEFAULTS.slice(12));
});

// Lists with a pack are only normalised, plus Notes where Research is on. Lists without one go
// through the oldest scheme, where unknown ids and "feature:" ids are dropped, and the defaults
// step in if nothing is left. That is why "foo" survives beside a pack but not alone. Tags and
// reference-library are put back at the end, so "notes tags graph-view" ends in tags.
test.each([
  ['an empty list', '', DEFAULTS],
  ['unknown ids only', 'foo bar', DEFAULTS],
  ['tags alone', 'tags', ids('tags')],
  ['both late additions', 'reference-library tags', ids('reference-library tags')],
  ['a feature without its pack', 'feature:notes', DEFAULTS],
  ['tags and a feature without its pack', 'tags feature:notes', DEFAULTS],
  [
    'research, which showed notes',
    'author-worldbuilder feature:research',
    ids('author-worldbuilder feature:research feature:notes'),
  ],
  [
    'the same as a pack key',
    'author-worldbuilder author-worldbuilder:research',
    ids('author-worldbuilder feature:research feature:notes'),
  ],
  ['a pack scheme', 'blog blog:posts', ids('blog feature:blog-posts')],
  ['an unknown id beside a pack', 'author-worldbuilder foo', ids('author-worldbuilder foo')],
  ['bare sections', 'manuscripts notes', ids('feature:manuscripts feature:notes author-worldbuilder')],
  ['a mode word', 'blog-mode', ids('blog feature:blog-posts feature:notes')],
  ['the non-fiction mode', 'nonfiction-mode', ids('author-worldbuilder')],
  [
    'a mode word with a tool',
    'serial-mode style-analyzer',
    ids('serial-fiction feature:manuscripts feature:characters feature:timeline style-analyzer'),
  ],
  ['a plugin without a pack', 'library', ['library', 'author-worldbuilder', ...AUTHOR_FEATURES]],
  ['sections around tags', 'notes tags graph-view', ids('feature:notes graph-view author-worldbuilder tags')],
])('migrates %s', (_, stored, expected) => expect(migrateLegacyPluginIds(ids(stored))).toEqual(expected));

// Three ids of Notes shrink to one at the place of the first, and the unknown feature stays.
test('normalising keeps the first of each and what it does not know', () => {
  const stored = ids('author-worldbuilder:notes feature:notes blog:notes tags tags feature:nothing');
  expect(normalizeEnabledPluginIds(stored)).toEqual(ids('feature:notes tags feature:nothing'));
});

// A known feature also normalises the list, so the older id "blog:notes" is removed when Notes
// goes off. An unknown one returns before that step, which leaves duplicates and older ids in
// place.
test.each([
  ['switches a feature off', 'blog:notes tags', 'feature:notes', false, 'tags'],
  ['moves an enabled feature to the end', 'feature:notes tags', 'feature:notes', true, 'tags feature:notes'],
  [
    'leaves the list alone for an unknown feature',
    'tags tags blog:notes',
    'feature:nothing',
    true,
    'tags tags blog:notes',
  ],
])('%s', (_, before, feature, on, after) =>
  expect(applyWorkspaceFeatureToggle(ids(before), feature, on)).toEqual(ids(after)),
);

test('ids are cut at the first colon and sorted by where they are kept', () => {
  expect(parsePluginKey('a:b:c')).toEqual({ packId: 'a', subFeatureId: 'b:c' });
  expect(parsePluginKey('feature:notes')).toEqual({ packId: 'feature:notes' });
  // "graph" is a section key and not a plugin id, so it is no tool. "tags" is a plugin, but one
  // that belongs to the workspace.
  expect(['graph-view', 'graph', 'tags', 'export-pdf'].map(isAppLevelToolPluginId)).toEqual([
    true,
    false,
    false,
    true,
  ]);
  // Splitting neither removes duplicates nor drops unknown ids; what is not a known tool goes to
  // the workspace.
  expect(splitPluginIdsByScope(ids('feature:notes style-analyzer foo style-analyzer'))).toEqual({
    tools: ids('style-analyzer style-analyzer'),
    workspace: ids('feature:notes foo'),
  });
});

describe('sections', () => {
  const keys = (enabled: string[]) => getEnabledNavItems(enabled).map((item) => item.key);

  test('follow the fixed order', () => {
    const first = ids(
      'manuscripts characters items worldbuilding timeline authors writing-stats notes research',
    );
    // The sections come in the order of navIcons, although the enabled ids are listed in a
    // different one.
    expect(keys(DEFAULTS)).toEqual([...first, ...ids('library reference-library tags')]);
    // The graph was added last but appears before the library, because its place comes from
    // navIcons.
    expect(keys([...DEFAULTS, 'graph-view'])).toEqual([
      ...first,
      ...ids('graph library reference-library tags'),
    ]);
    expect(keys(['graph'])).toEqual([]);
    expect(isNavSectionEnabled('graph', ['graph-view'])).toBe(true);
    // Having "graph" in the list is not enough, as no standalone plugin has that id.
    expect(canUseStandalonePlugin('graph', ['graph', 'graph-view'])).toBe(false);
  });

  // Sections and sub-features are looked up by their feature, so they work while the pack itself
  // is off. The list is converted from older ids, but the feature asked for is not, hence the last
  // expectation is false.
  test('of a pack do not depend on the pack', () => {
    expect(keys(['blog:posts'])).toEqual(['blog-posts']);
    expect(isPackEnabled('blog', ['blog:posts'])).toBe(false);
    expect(isSubFeatureEnabled('blog', 'notes', ['feature:notes'])).toBe(true);
    expect(isStandaloneSubFeatureEnabled('library', 'shelves', ['library', 'library:shelves'])).toBe(false);
    expect(isWorkspaceFeatureEnabled('blog:posts', ['feature:blog-posts'])).toBe(false);
  });

  // Ids that are no packs, such as tags, do not count towards the number of packs.
  test.each([
    ['', 'novel'],
    ['serial-fiction tags', 'serial'],
    ['blog newsletter', 'other'],
  ])('the packs "%s" make a %s workspace', (enabled, mode) =>
    expect(getActiveWorkflowMode(ids(enabled))).toBe(mode),
  );

  // The order of the selection is lost and "nothing" is dropped. Notes appears twice because both
  // packs bring it and this step does not remove duplicates.
  test('onboarding sends packs with their features, in the order of the tables', () => {
    expect(getPackDefaultFeatureIds('author-worldbuilder')).toEqual(AUTHOR_FEATURES);
    expect(buildEnabledPluginIdsFromSelection(ids('library newsletter nothing blog'))).toEqual(
      ids('blog feature:blog-posts feature:notes newsletter feature:newsletter-issues feature:notes library'),
    );
  });
});
