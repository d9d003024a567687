/**
 * The enumerations of stored records, each value exactly as it is stored. The parsers at the end of this file replace
 * unknown values, of another version or program, by a default.
 */
export const PROJECT_TYPES = ['novel', 'nonfiction', 'blog', 'newsletter', 'serial', 'other'] as const;
/**
 * Indexing the `as const` array by `number` gives the union of its values, so a value added to the
 * array widens the type too. Without `as const`, the type would be plain `string`. The other lists
 * here use the same pattern.
 */
export type ProjectType = (typeof PROJECT_TYPES)[number];

export const DOCUMENT_TYPES = [
  'manuscript',
  'chapter',
  'scene',
  'article',
  'note',
  'research',
  'part',
  'section',
] as const;
export type DocumentType = (typeof DOCUMENT_TYPES)[number];

export const DOCUMENT_STATUSES = ['draft', 'revision', 'final', 'archived'] as const;
export type DocumentStatus = (typeof DOCUMENT_STATUSES)[number];

export const SCENE_TYPES = [
  'scene',
  'dialogue',
  'reflection',
  'exposition',
  'transition',
  'interlude',
] as const;
export type SceneType = (typeof SCENE_TYPES)[number];

/**
 * Not exported: other modules get these values through the `SectionKind` type and the
 * `asSectionKind` parser.
 */
const SECTION_KINDS = [
  'title_page',
  'copyright',
  'copyright_simple',
  'copyright_fiction',
  'copyright_nonfiction',
  'copyright_public_domain',
  'copyright_ai_human',
  'blurb',
  'dedication',
  'epigraph',
  'foreword',
  'preface',
  'introduction',
  'prologue',
  'epilogue',
  'afterword',
  'acknowledgements',
  'about_author',
  'also_by',
  'full_page_image',
  'custom',
] as const;
export type SectionKind = (typeof SECTION_KINDS)[number];

const PARAGRAPH_STYLES = ['indented', 'spaced'] as const;
export type ParagraphStyle = (typeof PARAGRAPH_STYLES)[number];

const PUBLICATION_TARGETS = ['none', 'medium', 'personal_blog', 'guest_post'] as const;
export type PublicationTarget = (typeof PUBLICATION_TARGETS)[number];

export const MANUSCRIPT_STATUSES = ['idea', 'draft', 'writing', 'published'] as const;
export type ManuscriptStatus = (typeof MANUSCRIPT_STATUSES)[number];

export const NOTE_COLOR_IDS = [
  'default',
  'amber',
  'sage',
  'lavender',
  'rose',
  'sky',
  'sand',
  'slate',
] as const;
export type NoteColorId = (typeof NOTE_COLOR_IDS)[number];

/**
 * Decides both which records a link may join, through the type, and what `isLinkEntityType`
 * accepts. The graph's entity types build on it as well, so an entry added here reaches them too.
 */
export const LINK_ENTITY_TYPES = [
  'document',
  'character',
  'location',
  'timeline_event',
  'secret',
  'organization',
  'item',
] as const;
export type LinkEntityType = (typeof LINK_ENTITY_TYPES)[number];

export const LINK_RELATIONS = ['related', 'appears_in', 'references', 'about', 'part_of'] as const;
export type LinkRelation = (typeof LINK_RELATIONS)[number];

const ACTIVITY_KINDS = ['created', 'edited', 'deleted', 'imported', 'restored'] as const;
export type ActivityKind = (typeof ACTIVITY_KINDS)[number];

export const CHARACTER_ROLES = [
  'protagonist',
  'antagonist',
  'love_interest',
  'mentor',
  'supporting',
  'minor',
] as const;
export type CharacterRole = (typeof CHARACTER_ROLES)[number];

export const CHARACTER_STORY_STATUSES = ['alive', 'dead', 'missing', 'unknown', 'cut'] as const;
export type CharacterStoryStatus = (typeof CHARACTER_STORY_STATUSES)[number];

export const LOCATION_TYPES = [
  'galaxy',
  'star_system',
  'planet',
  'moon',
  'continent',
  'country',
  'region',
  'state_province',
  'city',
  'town',
  'village',
  'district',
  'neighborhood',
  'building',
  'landmark',
  'room',
  'custom',
  'other',
] as const;
export type LocationType = (typeof LOCATION_TYPES)[number];

export const PLACE_STATUSES = ['intact', 'ruined', 'occupied', 'renamed', 'destroyed', 'abandoned'] as const;
export type PlaceStatus = (typeof PLACE_STATUSES)[number];

export const CONTRIBUTOR_ROLES = [
  'author',
  'co_author',
  'editor',
  'publisher',
  'proofreader',
  'translator',
  'illustrator',
  'cover_designer',
  'agent',
  'imprint',
  'custom',
] as const;
export type ContributorRole = (typeof CONTRIBUTOR_ROLES)[number];

/**
 * Written out by hand rather than derived from an array. `normalizeContributorEntityKind` repeats
 * the two values, so a kind that is added only here would still be read as "person".
 */
export type ContributorEntityKind = 'person' | 'organization';

export const STORY_MEMORY_CATEGORIES = [
  'character',
  'location',
  'plot',
  'world',
  'style',
  'preference',
  'continuity',
  'other',
] as const;
export type StoryMemoryCategory = (typeof STORY_MEMORY_CATEGORIES)[number];

export type AIProviderType = 'local' | 'api';

/**
 * Not interchangeable with the note colors: the two lists share only "amber" and "rose".
 */
export const TAG_COLOR_KEYS = ['neutral', 'red', 'amber', 'green', 'teal', 'blue', 'violet', 'rose'] as const;
export type TagColorKey = (typeof TAG_COLOR_KEYS)[number];

export const REFERENCE_TYPES = ['word', 'phrase', 'dialogue', 'name', 'excerpt', 'general'] as const;
export type ReferenceType = (typeof REFERENCE_TYPES)[number];

/** Returns a parser for stored values: anything that isn't one of `values` becomes `fallback`. */
function reader<T extends string, F extends T | null>(values: readonly T[], fallback: F) {
  // The comparison is strict, so case and type matter: `asProjectType('blog')` gives "blog", but
  // "Blog", null and 3 all give "novel". `find` returns undefined if nothing matches, and only
  // then does `??` take the fallback, as no known value is null.
  return (value: unknown): T | F => values.find((known) => known === value) ?? fallback;
}

export const asProjectType = reader(PROJECT_TYPES, 'novel');
export const asDocumentType = reader(DOCUMENT_TYPES, 'chapter');
/**
 * Document and manuscript statuses overlap only in "draft", so each needs its own parser:
 * "published" passes `parseManuscriptStatus`, but becomes "draft" here.
 */
export const asDocumentStatus = reader(DOCUMENT_STATUSES, 'draft');
/**
 * With a null fallback the parser's return type includes null, so callers must handle it. An
 * unknown value then looks the same as one that was never set.
 */
export const asSceneType = reader(SCENE_TYPES, null);
export const asSectionKind = reader(SECTION_KINDS, null);
export const asParagraphStyle = reader(PARAGRAPH_STYLES, null);
/**
 * "none" is a known value and is kept as it is, while an unknown one becomes null. Code that looks
 * for a missing target has to allow for both.
 */
export const asPublicationTarget = reader(PUBLICATION_TARGETS, null);
export const parseManuscriptStatus = reader(MANUSCRIPT_STATUSES, 'draft');
/**
 * An unknown color becomes null, not "default", although "default" is in the list.
 */
export const parseNoteColorId = reader(NOTE_COLOR_IDS, null);
export const asLinkRelation = reader(LINK_RELATIONS, 'related');
export const asActivityKind = reader(ACTIVITY_KINDS, 'edited');
export const asCharacterRole = reader(CHARACTER_ROLES, 'supporting');
/**
 * A missing status is read as "alive". "unknown" results only if it was stored as such.
 */
export const asCharacterStoryStatus = reader(CHARACTER_STORY_STATUSES, 'alive');
export const asLocationType = reader(LOCATION_TYPES, 'other');
export const asLocationPlaceStatus = reader(PLACE_STATUSES, 'intact');
export const normalizeContributorRole = reader(CONTRIBUTOR_ROLES, 'author');
export const normalizeContributorEntityKind = reader(['person', 'organization'] as const, 'person');
export const parseAIMemoryCategory = reader(STORY_MEMORY_CATEGORIES, 'other');

/**
 * Unlike the parsers, this has no fallback, so the caller decides what to do with a value that
 * isn't linkable, such as "tag". The cast is needed because `includes` on the typed list would not
 * accept an `unknown` argument.
 */
export const isLinkEntityType = (value: unknown): value is LinkEntityType =>
  (LINK_ENTITY_TYPES as readonly unknown[]).includes(value);
