/*
 * Builds the lists and labels of book kinds that the interface shows, from the built-in kinds and
 * from what a workspace has stored. Built-in kinds get their texts from the translations, custom
 * ones bring their own. Lists leave out hidden kinds unless asked for them, but the lookup of a
 * single label ignores hiding.
 */
import {
  isBuiltInBookManuscriptKind,
  MANUSCRIPT_KINDS,
  NEWSLETTER_MANUSCRIPT_KIND,
} from '../../../shared/books/manuscriptKinds';
import type { Translator } from '../../i18n';
import {
  type ManuscriptKindOption,
  readCustomManuscriptKinds,
  readHiddenBuiltInManuscriptKinds,
} from './kindStore';

/**
 * The id 'short-fiction' leads to the keys `manuscriptKinds.shortFiction` and
 * `manuscriptKinds.shortFictionDesc`; other ids are used unchanged.
 */
const manuscriptKindTranslationKey = (kind: string): string =>
  kind === 'short-fiction' ? 'shortFiction' : kind;

export interface ManuscriptKindChoice {
  databasePath?: string | null;
  /** Kinds to offer although they are hidden: a book keeps showing the kind it has. */
  ensureIds?: readonly (string | null | undefined)[];
  includeHiddenBuiltIns?: boolean;
  includeCustom?: boolean;
}

export function getLocalizedManuscriptKinds(
  t: Translator,
  { databasePath, ensureIds = [], includeHiddenBuiltIns, includeCustom }: ManuscriptKindChoice = {},
): ManuscriptKindOption[] {
  const hiddenIds = readHiddenBuiltInManuscriptKinds(databasePath);
  const builtIns = MANUSCRIPT_KINDS.map(({ id }) => {
    const key = `manuscriptKinds.${manuscriptKindTranslationKey(id)}`;
    return { id, label: t(key), description: t(`${key}Desc`), custom: false, hidden: hiddenIds.includes(id) };
  }).filter(({ id, hidden }) => includeHiddenBuiltIns || !hidden || ensureIds.includes(id));
  // Only an explicit false leaves out the custom kinds; undefined includes them.
  if (includeCustom === false) return builtIns;
  return [...builtIns, ...readCustomManuscriptKinds(databasePath).map((kind) => ({ ...kind, custom: true }))];
}

export function getLocalizedManuscriptKindLabel(
  kind: string | null | undefined,
  t: Translator,
  databasePath?: string | null,
): string {
  if (kind === NEWSLETTER_MANUSCRIPT_KIND || isBuiltInBookManuscriptKind(kind)) {
    return t(`manuscriptKinds.${manuscriptKindTranslationKey(kind)}`);
  }
  const custom = kind && readCustomManuscriptKinds(databasePath).find(({ id }) => id === kind);
  // A deleted custom kind, null and an empty string all end at the general label.
  return custom ? custom.label : t('manuscriptKinds.book');
}
