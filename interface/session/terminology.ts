import { getActiveWorkflowMode, isPackEnabled, isSubFeatureEnabled } from '../../shared/features/sections';
import type { ProjectType, Terminology } from '../../shared/records';
import type { Translator } from '../i18n';
import { getLocalizedTerminology } from '../i18n/labels/navigation';

/** The words for books, chapters and the writing page in a project type: a blog has posts, not chapters. */
export const getTerminology = (projectType: string, t: Translator): Terminology =>
  getLocalizedTerminology(projectType, t);

const PACK_TYPES: readonly (readonly [pack: string, type: ProjectType])[] = [
  ['blog', 'blog'],
  ['newsletter', 'newsletter'],
  ['serial-fiction', 'serial'],
  ['author-worldbuilder', 'novel'],
];

const hasBooks = (enabledPluginIds: readonly string[]) =>
  isSubFeatureEnabled('author-worldbuilder', 'manuscripts', enabledPluginIds);

function chooseType(enabledPluginIds: readonly string[], projectType: string | null | undefined): string {
  if (hasBooks(enabledPluginIds)) return 'novel';
  if (projectType) return projectType;
  const packs = PACK_TYPES.filter(([pack]) => isPackEnabled(pack, enabledPluginIds));
  if (packs.length > 1) return getActiveWorkflowMode(enabledPluginIds);
  return packs[0]?.[1] ?? 'other';
}

/** A novel's words while books are enabled, else those of the project's type or, without one, of its features. */
export const getTerminologyFromPlugins = (
  enabledPluginIds: readonly string[],
  projectType: string | null | undefined,
  t: Translator,
): Terminology => getTerminology(chooseType(enabledPluginIds, projectType), t);

/** The words for a section's list page: "Blog posts" always has those of a blog. */
export function getTerminologyForSection(
  section: string,
  enabledPluginIds: readonly string[],
  t: Translator,
): Terminology {
  if (section === 'blog-posts') return getTerminology('blog', t);
  if (section === 'newsletter-issues') return getTerminology('newsletter', t);
  const isSerial = section === 'manuscripts' && isPackEnabled('serial-fiction', enabledPluginIds);
  if (isSerial && !hasBooks(enabledPluginIds)) return getTerminology('serial', t);
  return getTerminologyFromPlugins(enabledPluginIds, null, t);
}
