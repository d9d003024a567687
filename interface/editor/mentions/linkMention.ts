import type { CharacterRecord, LocationRecord } from '../../../shared/records';
import type { StoryEntityMentionItem } from '../../../shared/storybible/mentionItems';
import { blankCharacter } from '../../../shared/storybible/recordFields';
import { storyBibleColorAt } from '../../../shared/storybible/storyBibleColors';
import type { MentionedEntity } from '../schema/entityMention';

/** Where the mention is written: the document, which is linked to the record, and the book of a new record. */
interface MentionPlace {
  projectId: string;
  documentId: string;
  /** Null for the whole project. */
  manuscriptId: string | null;
}

interface NewRecord extends MentionPlace {
  name: string;
  /** Which of the story bible's colours it gets. */
  colorIndex?: number;
}

/** Two records that are linked already stay as they are. */
export const linkEntityToDocument = (
  { projectId, documentId }: Pick<MentionPlace, 'projectId' | 'documentId'>,
  { entityType, entityId }: Pick<MentionedEntity, 'entityType' | 'entityId'>,
) =>
  window.lorewick.links.create({
    projectId,
    sourceType: 'document',
    sourceId: documentId,
    targetType: entityType,
    targetId: entityId,
    relation: 'appears_in',
  });

/** A character that an earlier try has `created` without linking it is linked now, not made a second time. */
async function createCharacterAndLink({
  created,
  onCreated,
  ...input
}: NewRecord & {
  created?: CharacterRecord;
  onCreated?: (character: CharacterRecord) => void;
}): Promise<CharacterRecord> {
  const isInPlace = created?.manuscriptId === input.manuscriptId;
  const character = created && isInPlace ? created : await saveCharacter({ ...input, id: created?.id });
  onCreated?.(character);
  await linkEntityToDocument(input, { entityType: 'character', entityId: character.id });
  return character;
}

async function saveCharacter({
  id,
  projectId,
  manuscriptId,
  name,
  colorIndex = 0,
}: NewRecord & { id?: string }): Promise<CharacterRecord> {
  const { character } = await window.lorewick.characters.save({
    id,
    projectId,
    manuscriptId,
    ...blankCharacter,
    name: name.trim(),
    color: storyBibleColorAt(colorIndex),
  });
  return character;
}

/** The host links the document within the same save; a place of this name in the same book is taken instead. */
async function createLocationAndLink({
  projectId,
  documentId,
  manuscriptId,
  parentLocationId = null,
  name,
  colorIndex = 0,
}: NewRecord & { parentLocationId?: string | null }): Promise<LocationRecord> {
  const { location } = await window.lorewick.locations.save({
    projectId,
    linkDocumentId: documentId,
    manuscriptId,
    name: name.trim(),
    locationType: 'other',
    parentLocationId,
    description: '',
    atmosphere: '',
    rules: '',
    tags: '',
    color: storyBibleColorAt(colorIndex),
  });
  return location;
}

export interface MentionChoice extends MentionPlace {
  item: StoryEntityMentionItem;
  characterCount: number;
  locationCount: number;
  /** Of a new location. */
  parentLocationId?: string | null;
  created?: CharacterRecord;
  onCreated?: (character: CharacterRecord) => void;
}

/** How a record that exists stands in the text. */
export const mentionOf = ({
  entityType,
  id,
  name,
  label,
  documentType,
}: StoryEntityMentionItem): MentionedEntity => ({
  entityType,
  entityId: id,
  label: name ?? label,
  documentType,
});

/** Links the chosen record to the document, after making it where it is new. Null for what cannot be made here. */
export async function resolveStoryEntityMentionItem({
  item,
  characterCount,
  locationCount,
  ...place
}: MentionChoice): Promise<MentionedEntity | null> {
  const { entityType, label } = item;
  if (!item.isCreate) {
    const mention = mentionOf(item);
    await linkEntityToDocument(place, mention);
    return mention;
  }
  if (entityType === 'character') {
    const { id, name } = await createCharacterAndLink({ ...place, name: label, colorIndex: characterCount });
    return { entityType, entityId: id, label: name };
  }
  if (entityType === 'location') {
    const { id, name } = await createLocationAndLink({ ...place, name: label, colorIndex: locationCount });
    return { entityType, entityId: id, label: name };
  }
  return null;
}
