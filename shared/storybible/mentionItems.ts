import type {
  CharacterRecord,
  DocumentOutline,
  DocumentType,
  ItemRecord,
  LinkEntityType,
  LocationRecord,
  OrganizationRecord,
  SecretRecord,
  TimelineEventRecord,
} from '../records';
import { foldText } from '../text/fold';

/** A suggestion in the autocomplete menu for mentions. */
export interface StoryEntityMentionItem {
  id: string;
  label: string;
  /** The text to insert, if it differs from the label, which may add an alias or a date. */
  name?: string;
  entityType: LinkEntityType;
  color?: string;
  documentType?: DocumentType;
  manuscriptKind?: DocumentOutline['manuscriptKind'];
  /** Choosing the suggestion creates a new record with this name. */
  isCreate?: true;
}

interface StoryEntityMentionOptions {
  projectId?: string;
  manuscriptId?: string | null;
  items?: readonly ItemRecord[];
  timelineEvents?: readonly TimelineEventRecord[];
  organizations?: readonly OrganizationRecord[];
  secrets?: readonly SecretRecord[];
  documents?: readonly DocumentOutline[];
  /** The open document, which isn't suggested. */
  currentDocumentId?: string;
  linkedCharacterIds?: ReadonlySet<string>;
  linkedLocationIds?: ReadonlySet<string>;
  /** Also suggest creating a character or a location with the typed name. */
  allowCreate?: boolean;
}

export const mentionableDocumentTypes: readonly DocumentType[] = ['article', 'manuscript', 'note', 'chapter'];

const MOST_OF_A_KIND = 6;
const EVENT_COLOR = '#fbbf24';
const DOCUMENT_COLOR = '#38bdf8';

export const parseAliasList = (text: string): string[] =>
  text
    .split(',')
    .map((alias) => alias.trim())
    .filter(Boolean);

const matchesEntityQuery = (name: string, query: string): boolean =>
  foldText(name).includes(foldText(query.trim()));

export const characterMatchesQuery = (
  character: Pick<CharacterRecord, 'name' | 'aliases'>,
  query: string,
): boolean =>
  [character.name, ...parseAliasList(character.aliases)].some((name) => matchesEntityQuery(name, query));

/** Suggests up to six records of each type whose name or alias contains the query, whatever its accents and case. */
export function buildStoryEntityMentionItems(
  query: string,
  characters: readonly CharacterRecord[],
  locations: readonly LocationRecord[],
  options: StoryEntityMentionOptions = {},
): StoryEntityMentionItem[] {
  const typed = query.trim();
  const isTitled = (record: { title: string }) => matchesEntityQuery(record.title, typed);
  const isNamed = (record: { name: string }) => matchesEntityQuery(record.name, typed);
  const firstOf = <T extends Named>(records: readonly T[], matches: (record: T) => boolean) =>
    typedInFullFirst(records.filter(matches), typed).slice(0, MOST_OF_A_KIND);
  const { timelineEvents = [], items = [], organizations = [], secrets = [], documents = [] } = options;
  return [
    ...firstOf(byText(characters, 'name'), (character) => characterMatchesQuery(character, typed))
      .filter(({ id }) => !options.linkedCharacterIds?.has(id))
      .map((character) => ({
        id: character.id,
        label: characterLabel(character, typed),
        name: namedAs(character, typed),
        entityType: 'character' as const,
        color: character.color,
      })),
    ...firstOf(byText(locations, 'name'), isNamed)
      .filter(({ id }) => !options.linkedLocationIds?.has(id))
      .map(({ id, name, color }) => ({ id, label: name, entityType: 'location' as const, color })),
    ...firstOf(byText(timelineEvents, 'title'), isTitled).map(({ id, title, eventDate }) => ({
      id,
      label: eventDate ? `${title} (${eventDate})` : title,
      name: title,
      entityType: 'timeline_event' as const,
      color: EVENT_COLOR,
    })),
    ...firstOf(items, (item) => isInScope(item, options) && characterMatchesQuery(item, typed)).map(
      (item) => ({
        id: item.id,
        label: namedAs(item, typed),
        entityType: 'item' as const,
      }),
    ),
    ...firstOf(organizations, isNamed).map(({ id, name }) => ({
      id,
      label: name,
      entityType: 'organization' as const,
    })),
    ...firstOf(secrets, isTitled).map(({ id, title }) => ({
      id,
      label: title,
      entityType: 'secret' as const,
    })),
    ...firstOf(
      byText(documents, 'title'),
      (document) =>
        document.id !== options.currentDocumentId &&
        mentionableDocumentTypes.includes(document.type) &&
        isTitled(document),
    ).map(({ id, title, type, manuscriptKind }) => ({
      id,
      label: title,
      entityType: 'document' as const,
      color: DOCUMENT_COLOR,
      documentType: type,
      ...(type === 'manuscript' ? { manuscriptKind } : {}),
    })),
    ...(options.allowCreate && typed ? offerToCreate(typed, characters, locations) : []),
  ];
}

type Named = { name: string; aliases?: string } | { title: string };

/** Begins with the records whose whole name was typed: "Ian" is also in "Adrian", "Brian" and many others. */
function typedInFullFirst<T extends Named>(records: readonly T[], typed: string): T[] {
  const isTyped = (record: Named) =>
    ('title' in record ? [record.title] : [record.name, ...parseAliasList(record.aliases ?? '')]).some(
      (name) => isSameName(name, typed),
    );
  return [...records.filter(isTyped), ...records.filter((record) => !isTyped(record))];
}

const byText = <Key extends string, T extends Record<Key, string>>(records: readonly T[], key: Key): T[] =>
  [...records].sort((one, other) => one[key].localeCompare(other[key]));

/** Items are suggested only in their own book, and items without a book only outside of books. */
const isInScope = (item: ItemRecord, { projectId, manuscriptId }: StoryEntityMentionOptions): boolean =>
  item.projectId === projectId && item.manuscriptId === manuscriptId;

/** Adds the alias that matches the query, if there is one: "Anna (Annabelle)". */
function characterLabel({ name, aliases }: CharacterRecord, typed: string): string {
  const alias = typed && parseAliasList(aliases).find((other) => matchesEntityQuery(other, typed));
  return alias && !isSameName(alias, name) ? `${name} (${alias})` : name;
}

/** Returns the name or alias that the author has typed in full, or else the name. */
const namedAs = ({ name, aliases }: { name: string; aliases: string }, typed: string): string =>
  [name, ...parseAliasList(aliases)].find((one) => isSameName(one, typed)) ?? name;

const isSameName = (one: string, other: string): boolean => foldText(one.trim()) === foldText(other.trim());

function offerToCreate(
  typed: string,
  characters: readonly CharacterRecord[],
  locations: readonly LocationRecord[],
): StoryEntityMentionItem[] {
  const offers = [
    { entityType: 'character', existing: characters },
    { entityType: 'location', existing: locations },
  ] as const;
  return offers
    .filter(({ existing }) => !existing.some(({ name }) => isSameName(name, typed)))
    .map(({ entityType }) => ({
      id: `create-${entityType}:${typed}`,
      label: typed,
      entityType,
      isCreate: true as const,
    }));
}
